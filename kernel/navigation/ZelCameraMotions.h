// Motions of a camera that several editors share. They change the value only.
#pragma once

#include "kernel/viewpoints/View3D.h"

class Zel3DViewpoint;

namespace zel {
// What lies under a pixel: from the near to the far clipping plane.
struct PointerRay {
    ZelMathPointf nearPoint, farPoint;
    ZelMathPointf GetPointAt(const View3D& view, float distance) const; // from the eye, measured along the sight
};
}
zel::PointerRay ZelGetPointerRay(const ZelMathPoint2Df& pixel, const zel::View3D& view, const zel::Screen& screen);

void ZelTransform(zel::View3D& view, const Zel4x4Matrix& matrix); // rounding errors of long drags don't add up
void ZelSetFocus(zel::View3D& view, float focus);                 // one that isn't positive is ignored
// What a step forwards does to a parallel view, where it would change nothing else: within the viewpoint's bounds.
void ZelZoomByStep(zel::View3D& view, float forwards, const Zel3DViewpoint& viewpoint);
// By a vector in eye coordinates. A view with gravity keeps its horizon, and may not turn over if that mode says so.
void ZelTurnAroundTarget(zel::View3D& view, const ZelMathVectorf& angles, const ZelMathDirectionf& vertical);
// The same in a view with gravity, by angles about the window's horizontal and about the vertical.
void ZelNodAndTurn(zel::View3D& view, float nod, float turn, const ZelMathDirectionf& vertical);
