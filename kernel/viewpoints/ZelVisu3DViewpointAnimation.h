#pragma once

#include "kernel/viewpoints/View3D.h"
#include "kernel/viewpoints/VisuViewpointAnimation.h"

class Zel3DViewpoint;

// Carries the camera of a viewpoint to that of another one.
class ZelVisu3DViewpointAnimation : public zel::VisuViewpointAnimation {
public:
    enum Mode : int {
        Linear = 0,   // eye and target move along straight lines
        NonLinear = 1 // the sight turns, and the eye keeps its distance to the target
    };
    static void SetAnimationMode(int mode) { Vis3DViewpointAnimationMode = mode; } // of those made from now on

    ZelVisu3DViewpointAnimation(float duration, Zel3DViewpoint* viewpoint, const Zel3DViewpoint* target); // seconds
    void Place(ZelViewpoint& viewpoint, float part) const override;

    // What the user chooses on the way holds for the rest of it.
    void SetType(ZelProjectionType type);
    void SetAngle(float degrees);

private:
    // One direction turned towards another one by a part of the angle between them.
    ZelMathDirectionf ComputeRotationTransformation(const ZelMathDirectionf& from, const ZelMathDirectionf& to,
                                                    float part) const;

    static int Vis3DViewpointAnimationMode;

    const int m_mode;
    zel::View3D m_start, m_target;
};
