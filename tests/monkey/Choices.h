// The choices of the monkey: the same seed makes the same ones.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

#include <random>

inline std::mt19937 choices;
inline int OneOf(int count) { return count <= 1 ? 0 : int(choices() % unsigned(count)); }
inline float Between(float low, float high) { return low + (high - low) * float(choices() % 10001u) / 10000; }
inline bool Maybe(int percent) { return OneOf(100) < percent; }
inline ZelMathPointf Point(float r = 60)
{
    const float x = Between(-r, r), y = Between(-r, r), z = Between(-r, r);
    return {x, y, z};
}
inline ZelMathVectorf Vector(float r = 20)
{
    for (;;) {
        const float x = Between(-r, r), y = Between(-r, r), z = Between(-r, r);
        if (x * x + y * y + z * z > 0.01f) return {x, y, z};
    }
}
inline ZelMathDirectionf Direction()
{
    const auto v = Vector(1);
    const float n = v.Norm();
    return {v.x / n, v.y / n, v.z / n};
}
