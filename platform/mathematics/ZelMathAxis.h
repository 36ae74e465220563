// An origin and three vectors, stored as given: neither normalised nor tested.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

// Hands a frame from one piece of geometry to another as plain data. Its vectors go in and out
// together, and their order alone tells which of them stands for x, y or z when a transformation
// is built from two frames. Replacing them leaves the origin as it was.
class ZelMathAxis {
public:
    constexpr ZelMathAxis() = default; // the canonical one
    constexpr ZelMathAxis(const ZelMathPoint& origin, const ZelMathVector& first, const ZelMathVector& second,
                          const ZelMathVector& third)
        : m_origin(origin), m_first(first), m_second(second), m_third(third)
    {
    }

    const ZelMathPoint& GetOrigin() const { return m_origin; }
    void SetDirections(const ZelMathVector& first, const ZelMathVector& second, const ZelMathVector& third)
    {
        *this = {m_origin, first, second, third};
    }
    void GetDirections(ZelMathVector& first, ZelMathVector& second, ZelMathVector& third) const
    {
        first = m_first;
        second = m_second;
        third = m_third;
    }

private:
    ZelMathPoint m_origin;
    ZelMathVector m_first{1, 0, 0}, m_second{0, 1, 0}, m_third{0, 0, 1};
};

inline constexpr ZelMathAxis ZelMathOIJK;
