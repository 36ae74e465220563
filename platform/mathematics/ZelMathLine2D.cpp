/*
 * Measures points against a line in the plane and crosses two such lines, all by way of the 2D
 * cross product, which is the product of both lengths and the sine between them.
 */
#include "platform/mathematics/ZelMathLine2D.h"

namespace {
double cross(const ZelMathVector2D& a, const ZelMathVector2D& b) { return a.x * b.y - a.y * b.x; }
}

ZelMathLine2D::ZelMathLine2D(const ZelMathPoint2D& first, const ZelMathPoint2D& second)
    : m_origin(first), m_direction(second - first)
{
}

double ZelMathLine2D::DistanceTo(const ZelMathPoint2D& point) const
{
    const ZelMathVector2D toPoint = point - m_origin;
    const double length = GetScale();
    return length > 0 ? std::abs(cross(m_direction, toPoint)) / length : toPoint.Norm();
}

double ZelMathLine2D::GetParameter(const ZelMathPoint2D& point) const
{
    const double square = m_direction * m_direction;
    return square > 0 ? (point - m_origin) * m_direction / square : 0;
}

int ZelMathLine2D::Intersect(const ZelMathLine2D& other, double& t, double& tOther) const
{
    const double determinant = cross(m_direction, other.m_direction);
    // Dividing out the lengths leaves a bound on the sine, whatever the scale. A line without
    // extent or with a NaN fails too, and t and tOther stay untouched.
    if (!(std::abs(determinant) > ZelEpsilon * GetScale() * other.GetScale())) return 0;

    const ZelMathVector2D between = other.m_origin - m_origin;
    // The lines (0, 0) to (2, 0) and (1, -1) to (1, 3) have determinant 8, so t = 4 / 8 and tOther
    // = 2 / 8, both at (1, 0).
    t = cross(between, other.m_direction) / determinant;
    tOther = cross(between, m_direction) / determinant;
    return 1;
}
