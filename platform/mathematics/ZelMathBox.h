// A box along the axes.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

class ZelMathPlane;

struct ZelMathBox {
    ZelMathPoint low, high;

    // 1 also when the plane only touches the box or holds a flat one.
    int IsIntersecting(const ZelMathPlane& plane) const;
};
