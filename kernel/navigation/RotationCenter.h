#pragma once

#include "kernel/core/Screen.h"
#include "kernel/viewpoints/View3D.h"

namespace zel {
// What a view turns about and zooms on: a place of the picture, and the point of the model behind it at the distance of
// the focus.
struct RotationCenter {
    float x = 0.5f, y = 0.5f; // parts of the width and the height

    bool IsMiddle() const { return x == 0.5f && y == 0.5f; }
    ZelMathPoint2Df GetPixel(const Screen& screen) const;
    ZelMathPointf GetPoint(const View3D& view, const Screen& screen) const;
};
}
