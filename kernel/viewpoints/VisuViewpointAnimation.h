#pragma once

#include "kernel/viewpoints/ZelVisuAnimation.h"
#include "platform/framework/ZelRef.h"

class ZelViewpoint;
class ZelVizViewer;

namespace zel {
// The motion of a viewpoint to another view: a viewer draws faster while it runs, and its listeners hear of each step
// and of the end.
class VisuViewpointAnimation : public ZelVisuAnimation {
public:
    ~VisuViewpointAnimation() override;
    void GoToStep() override;

protected:
    VisuViewpointAnimation(float duration, ZelViewpoint* viewpoint, bool hasTarget);
    virtual void MoveTo(float part) = 0; // 0: the start, 1: the target

    const ZelRef<ZelViewpoint> m_viewpoint;

private:
    const bool m_hasTarget;
    const ZelVizViewer* m_movingViewer; // whose motion was started, and must be stopped
};
}
