// An origin and two vectors of a plane, stored as given.
#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

class ZelMathAxis2D {
public:
    constexpr ZelMathAxis2D() = default; // the canonical one
    constexpr ZelMathAxis2D(const ZelMathPoint2D& origin, const ZelMathVector2D& first, const ZelMathVector2D& second)
        : m_origin(origin), m_first(first), m_second(second)
    {
    }

    const ZelMathPoint2D& GetOrigin() const { return m_origin; }
    void GetDirections(ZelMathVector2D& first, ZelMathVector2D& second) const
    {
        first = m_first;
        second = m_second;
    }

private:
    ZelMathPoint2D m_origin;
    ZelMathVector2D m_first{1, 0}, m_second{0, 1};
};
