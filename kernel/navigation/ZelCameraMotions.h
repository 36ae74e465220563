// Motions of a camera that several editors share. They change the value only.
#pragma once

#include "kernel/viewpoints/ZelView3D.h"

// What lies under a pixel: from the near to the far clipping plane.
struct ZelPointerRay {
    ZelMathPointf nearPoint, farPoint;
    ZelMathPointf GetPointAt(const ZelView3D& view, float distance) const; // from the eye, measured along the sight
};
ZelPointerRay ZelGetPointerRay(const ZelMathPoint2Df& pixel, const ZelView3D& view, const ZelScreen& screen);

void ZelTransform(ZelView3D& view, const Zel4x4Matrix& matrix); // rounding errors of long drags don't add up
void ZelSetFocus(ZelView3D& view, float focus);                 // one that isn't positive is ignored
// By a vector in eye coordinates. A view with gravity keeps its horizon, and may not turn over if that mode says so.
void ZelTurnAroundTarget(ZelView3D& view, const ZelMathVectorf& angles, const ZelMathDirectionf& vertical);
