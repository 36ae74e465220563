#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <algorithm>
#include <cmath>

// Three times the way from an end of a side to the next control point of the cubic curve over it. `along` is the part
// of the side that runs in the direction in which the curve leaves; its length alone would flatten arcs, by a pixel and
// more on coarse solids that fill a window. With this one they are true.
inline ZelMathVectorf ZelCurveHandle(const ZelMathVectorf& side, const ZelMathVectorf& along)
{
    const float square = side * side;
    if (!(square > 0)) return along;
    const float cosine = std::max(std::sqrt((along * along) / square), 0.5f); // steeper curves are no arcs
    return 2 / (cosine * (1 + cosine)) * along;
}
