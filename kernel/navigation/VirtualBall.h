#pragma once

#include "kernel/navigation/ZelCameraMotions.h"

namespace zel {
// The ball that users turn in place of the camera, as if the scene were fixed to it: what they grab stays under the
// pointer. Only numbers live here.
struct VirtualBall {
    ZelMathPointf center;
    float radius = 1;
    int side = -1; // where rays hit it: -1 at the front, 1 at the back

    // The point of the ball under the pointer. 0: the ray passes beside it; then the point goes over the edge to the
    // other half, one radian for each radius of distance.
    int GetPoint(const PointerRay& ray, ZelMathPointf& point) const;

    // How the camera turns about the centre when the pointer goes from one ray to the other: an axis, as long as the
    // angle, for Zel4x4Matrix. At most a quarter turn; null when the motion is too small, and should be added to the
    // next one.
    ZelMathVectorf GetTurn(const PointerRay& from, const PointerRay& to) const;
    ZelMathVectorf GetTurnAbout(const ZelMathDirectionf& axis, const PointerRay& from, const PointerRay& to) const;
};
}
