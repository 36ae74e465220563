#pragma once

#include "kernel/viewpoints/ZelVisuAnimation.h"
#include "platform/framework/ZelRef.h"

class ZelViewpoint;

namespace zel {
// The motion of a viewpoint to another view: a viewer draws faster while it runs, and its listeners hear of each step
// and of the end.
class VisuViewpointAnimation : public ZelVisuAnimation {
public:
    ~VisuViewpointAnimation() override;
    void GoToStep() override;
    virtual void Place(ZelViewpoint& viewpoint, float part) const = 0; // on the way; 0: the start, 1: the goal

    void TakeOver(); // the viewpoint, from whatever moved it before, which ends where it is
    void Arrive();   // at the goal, and end

protected:
    VisuViewpointAnimation(float duration, ZelViewpoint* viewpoint, bool hasTarget);

private:
    const ZelRef<ZelViewpoint> m_viewpoint;
    const bool m_hasTarget;
    bool m_isStepping = false, m_hasArrived = false;
};
}
