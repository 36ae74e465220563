#pragma once

#include "kernel/interaction/Zel3DIndicator.h"
#include "kernel/navigation/NavigationMarker.h"

#include <deque>

class ZelMouseEvent;
namespace zel {
struct Screen;
}

// Defines a new view with one drag. The press chooses what it looks at; dragging away from there makes the part that it
// shows larger. Whoever slows down and then goes aside, or presses a second button, turns it. The view is shown as a
// symbol meanwhile, and the viewer goes there at the end.
class Zel3DViewpointBuilder : public Zel3DIndicator {
public:
    Zel3DViewpointBuilder(ZelCommand* father, const ZelString& name, Zel3DViewpoint& viewpoint);
    ~Zel3DViewpointBuilder() override;

    int Preactivate(ZelNotification* event, ZelManipulator*) override;
    int Move(ZelNotification* event, ZelManipulator*) override;
    int EndPreactivate(ZelNotification* event, ZelManipulator* manipulator) override;
    int BeginManipulate(ZelNotification* event, ZelManipulator*) override;
    int Manipulate(ZelNotification* event, ZelManipulator*) override;
    int EndManipulate(ZelNotification* event, ZelManipulator*) override;
    const zel::View3D& GetView() const { return m_view; } // as far as it is defined

private:
    enum State { Idle, Ready, Pressed, Sizing, Slow, Turning, SizingAgain };
    struct Moment {
        ZelMathPoint2Df position;
        unsigned int time;
    };

    void ChooseTarget(ZelVizViewer& viewer, const ZelMathPoint2Df& pixel);
    void Drag(ZelVizViewer& viewer, const ZelMouseEvent& event);
    void ChangeChord(const ZelMouseEvent& event);
    void Resize(const ZelVizViewer& viewer, const ZelMathPoint2Df& pixel);
    void Turn(const ZelMathPoint2Df& pixel);
    bool HasSlowedDown(const ZelMouseEvent& event);
    bool IsAside(const ZelVizViewer& viewer, const ZelMathPoint2Df& pixel) const;
    void ShowCamera(const ZelVizViewer& viewer);

    Zel3DViewpoint& m_viewpoint; // the one that goes to the new view
    zel::View3D m_view;
    State m_state = Idle;
    int m_flags = 0;
    bool m_hasTarget = false;
    ZelMathPointf m_target;
    ZelMathPoint2Df m_press, m_slow, m_last; // where the pointer was at the press, when it slowed down, and last
    std::deque<Moment> m_moments;            // the last ones, oldest first
    float m_topSpeed = 0;                    // pixels a second
    zel::NavigationMarker m_symbol;
};
