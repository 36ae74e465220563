#pragma once

#include "kernel/core/ZelScreen.h"
#include "kernel/viewpoints/ZelView3D.h"

// What a view turns about and zooms on: a place of the picture, and the point of the model behind it at the distance of
// the focus.
struct ZelRotationCenter {
    float x = 0.5f, y = 0.5f; // parts of the width and the height

    bool IsMiddle() const { return x == 0.5f && y == 0.5f; }
    ZelMathPoint2Df GetPixel(const ZelScreen& screen) const;
    ZelMathPointf GetPoint(const ZelView3D& view, const ZelScreen& screen) const;
};
