#pragma once

#include "kernel/viewpoints/VisuViewpointAnimation.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel2DViewpoint;

// Carries the origin and the zoom of a drawing's view to those of another one.
class ZelVisu2DViewpointAnimation : public zel::VisuViewpointAnimation {
public:
    ZelVisu2DViewpointAnimation(float duration, Zel2DViewpoint* viewpoint, const Zel2DViewpoint* target); // seconds

protected:
    void MoveTo(float part) override;

private:
    struct View {
        ZelMathPoint2Df origin;
        float zoom = 1;
    };
    static View GetView(const Zel2DViewpoint* viewpoint);

    const View m_start, m_target;
};
