/*
 * Finds nearest points, crossings and feet of perpendiculars for endless lines. The span needn't
 * have unit length, so the formulas divide by a squared length to get a parameter, which EvalPoint
 * turns back into a point. Intersect rests on DistanceTo and adds the bounds and the tolerance.
 */
#include "platform/mathematics/ZelMathLine.h"

namespace {
// A line without extent is its start.
double parameterOfFoot(const ZelMathPoint& point, const ZelMathLine& line)
{
    const double square = line.GetDirection().SquareNorm();
    return square > 0 ? (point - line.GetOrigin()) * line.GetDirection() / square : 0;
}
}

ZelMathLine::ZelMathLine(const ZelMathPoint& origin, const ZelMathDirection& direction)
    : m_origin(origin), m_direction(direction)
{
}

ZelMathLine::ZelMathLine(const ZelMathPoint& first, const ZelMathPoint& second)
    : m_origin(first), m_direction(first, second)
{
}

double ZelMathLine::DistanceTo(const ZelMathLine& other, double& tOther, double& t, int& parallel) const
{
    parallel = m_direction.IsParallel(other.m_direction);
    if (parallel) {
        t = 0;
        tOther = parameterOfFoot(m_origin, other);
        const ZelMathPoint nearest = other.EvalPoint(tOther);
        // Measured from that point back to this line, because the start of an other line without
        // extent needn't lie opposite m_origin.
        return nearest.DistanceTo(Projection(nearest, *this));
    }

    const ZelMathVector between(m_origin, other.m_origin), normal = m_direction ^ other.m_direction;
    // For the x axis and a line from (3, -2, 5) along y, t is 3 and tOther 2; the points (3, 0, 0)
    // and (3, 0, 5) lie 5 apart.
    t = (between ^ other.m_direction) * normal / normal.SquareNorm();
    tOther = (between ^ m_direction) * normal / normal.SquareNorm();
    return EvalPoint(t).DistanceTo(other.EvalPoint(tOther));
}

int ZelMathLine::Intersect(const ZelMathLine& other, double& t, double& tOther, double tMin, double tMax,
                           double tOtherMin, double tOtherMax, double tolerance) const
{
    int parallel = 0;
    // Both parameters are written even when the result is 0.
    const double distance = DistanceTo(other, tOther, t, parallel);
    return !parallel && distance <= tolerance && t >= tMin && t <= tMax && tOther >= tOtherMin && tOther <= tOtherMax;
}

ZelMathPoint Projection(const ZelMathPoint& point, const ZelMathLine& line)
{
    return line.EvalPoint(parameterOfFoot(point, line));
}
