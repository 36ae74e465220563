#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <array>
#include <cmath>
#include <cstdint>

namespace zel {
// From an edge away from its solid; null where that isn't known. Where an edge lies in a cut, this tells whether its
// solid is gone.
using Outward = std::array<int8_t, 3>;

inline Outward MakeOutward(const ZelMathVectorf& v)
{
    const float length = v.Norm(), scale = length > 0 ? 127 / length : 0;
    return {int8_t(std::lround(scale * v.x)), int8_t(std::lround(scale * v.y)), int8_t(std::lround(scale * v.z))};
}
inline ZelMathVectorf ToVector(const Outward& o) { return {float(o[0]), float(o[1]), float(o[2])}; }
}
