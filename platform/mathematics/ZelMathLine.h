// A start and a span. Through two points the span is their whole difference, so the parameter runs from 0 to 1 between
// them; along a direction it counts model units.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

class ZelMathLine {
public:
    ZelMathLine() = default;
    ZelMathLine(const ZelMathPoint& origin, const ZelMathDirection& direction);
    ZelMathLine(const ZelMathPoint& first, const ZelMathPoint& second);

    const ZelMathPoint& GetOrigin() const { return m_origin; }
    const ZelMathVector& GetDirection() const { return m_direction; }
    ZelMathPoint EvalPoint(double t) const { return m_origin + t * m_direction; }

    // t and tOther are the parameters of the nearest points on this and on the other line. Parallel lines have no such
    // pair: parallel is then 1 and t 0.
    double DistanceTo(const ZelMathLine& other, double& tOther, double& t, int& parallel) const;
    // 1 when the lines pass within the tolerance of each other at parameters inside the bounds; never for parallel
    // ones.
    int Intersect(const ZelMathLine& other, double& t, double& tOther, double tMin, double tMax, double tOtherMin,
                  double tOtherMax, double tolerance) const;

private:
    ZelMathPoint m_origin;
    ZelMathVector m_direction = ZelMathI;
};

// Foot of the perpendicular.
ZelMathPoint Projection(const ZelMathPoint& point, const ZelMathLine& line);
