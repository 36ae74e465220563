// The endless line through two points of a plane; its parameter is 0 at the first and 1 at the second.
#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

class ZelMathLine2D {
public:
    ZelMathLine2D() = default; // without extent it meets nothing, as through two equal points
    ZelMathLine2D(const ZelMathPoint2D& first, const ZelMathPoint2D& second);

    double GetScale() const { return m_direction.Norm(); } // distance of the two points
    double DistanceTo(const ZelMathPoint2D& point) const;
    double GetParameter(const ZelMathPoint2D& point) const; // of the point's projection

    // 1 for one common point, 0 for parallel lines. No bounds are set on the parameters.
    int Intersect(const ZelMathLine2D& other, double& t, double& tOther) const;

private:
    ZelMathPoint2D m_origin;
    ZelMathVector2D m_direction;
};
