#pragma once

#include "kernel/viewpoints/VisuViewpointAnimation.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel2DViewpoint;

// Carries the part of a drawing that a viewpoint shows to that of another one.
class ZelVisu2DViewpointAnimation : public zel::VisuViewpointAnimation {
public:
    ZelVisu2DViewpointAnimation(float duration, Zel2DViewpoint* viewpoint, const Zel2DViewpoint* target); // seconds
    void Place(ZelViewpoint& viewpoint, float part) const override;

private:
    struct View {
        ZelMathPoint2Df origin;
        float zoom = 1, horizontalRatio = 1;
    };
    static View GetView(const Zel2DViewpoint* viewpoint);

    const View m_start, m_target;
};
