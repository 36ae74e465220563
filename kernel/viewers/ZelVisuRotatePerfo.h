#pragma once

#include "kernel/frames/ZelVizDuration.h"
#include "kernel/viewers/ZelVizViewer.h"

// Measures how fast a viewer draws: its scene turns by one step with each frame, and the times of the passes are added
// up.
class ZelVisuRotatePerfo : public ZelEventSubscriber {
public:
    ZEL_VIEWER_EVENT(ZelVisuRotatePerfo, END_ROTATE_PERFO)
    enum Axis : int { AroundX = 0, AroundUp = 1, AroundRight = 2, AroundSight = 3 }; // through the point looked at
    explicit ZelVisuRotatePerfo(ZelVizViewer* viewer);
    ~ZelVisuRotatePerfo() override;

    // The angle of a step is in degrees. animate 1: the viewer draws as while the user moves the view.
    void InitRotatePerfo(int frames, float angle, int axis, int animate);
    // Milliseconds of all frames, then of each pass. The array is the caller's: delete[] ends it.
    void GetValues(ZelVizDuration** records, int& count) const;

private:
    ZelVizViewer* GetViewer() const { return m_viewer ? *m_viewer : nullptr; }
    void OnSwap(const char*, void*, ZelNotification* event, void*, ZelCallback);
    void AddTimes(const ZelNotification& event);
    void Stop();

    const std::shared_ptr<ZelVizViewer*> m_viewer; // null inside once it has ended
    std::vector<ZelVizDuration> m_records;
    int m_frames = 0, m_frame = 0, m_axis = AroundX, m_animates = 0;
    float m_angle = 0;
    unsigned int m_lastTime = 0;
    ZelSubscription m_swapped;
    ZelRef<Zel3DViewpoint> m_viewpoint; // while it turns
};
