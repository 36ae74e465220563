#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

class ZelMath2x2Matrix {
public:
    ZelMath2x2Matrix() = default; // all zero
    // The two vectors are the columns: the images of x and y. Callers pass a flag that means nothing here.
    ZelMath2x2Matrix(const ZelMathVector2D& first, const ZelMathVector2D& second, int = 0)
        : m_first(first), m_second(second)
    {
    }

    double Determinant() const { return m_first.x * m_second.y - m_first.y * m_second.x; }
    friend ZelMathVector2D operator*(const ZelMath2x2Matrix& matrix, const ZelMathVector2D& v)
    {
        return matrix.m_first * v.x + matrix.m_second * v.y;
    }

private:
    ZelMathVector2D m_first, m_second;
};
