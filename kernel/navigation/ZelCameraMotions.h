// Motions of a camera that several editors share. They change the value only.
#pragma once

#include "kernel/viewpoints/ZelView3D.h"

class Zel3DViewpoint;

// What lies under a pixel: from the near to the far clipping plane.
struct ZelPointerRay {
    ZelMathPointf nearPoint, farPoint;
    ZelMathPointf GetPointAt(const ZelView3D& view, float distance) const; // from the eye, measured along the sight
};
ZelPointerRay ZelGetPointerRay(const ZelMathPoint2Df& pixel, const ZelView3D& view, const ZelScreen& screen);

void ZelTransform(ZelView3D& view, const Zel4x4Matrix& matrix); // rounding errors of long drags don't add up
void ZelSetFocus(ZelView3D& view, float focus);                 // one that isn't positive is ignored
// What a step forwards does to a parallel view, where it would change nothing else: within the viewpoint's bounds.
void ZelZoomByStep(ZelView3D& view, float forwards, const Zel3DViewpoint& viewpoint);
// By a vector in eye coordinates. A view with gravity keeps its horizon, and may not turn over if that mode says so.
void ZelTurnAroundTarget(ZelView3D& view, const ZelMathVectorf& angles, const ZelMathDirectionf& vertical);
// The same in a view with gravity, by angles about the window's horizontal and about the vertical.
void ZelNodAndTurn(ZelView3D& view, float nod, float turn, const ZelMathDirectionf& vertical);
