// An origin and two unit directions in the plane, which need not be perpendicular, with their normal first × second.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelMathLine;

class ZelMathPlane {
public:
    ZelMathPlane() = default;                                              // the plane of x and y
    ZelMathPlane(const ZelMathPoint& origin, const ZelMathVector& normal); // the same normal gives the same directions
    // Always a valid plane: of two parallel vectors the longer one is kept. SetVectors tells such a failure.
    ZelMathPlane(const ZelMathPoint& origin, const ZelMathVector& first, const ZelMathVector& second);

    void SetOrigin(const ZelMathPoint& origin) { m_origin = origin; }
    // E_FAIL for parallel or null vectors, which change nothing.
    HRESULT SetVectors(const ZelMathVector& first, const ZelMathVector& second);
    const ZelMathPoint& GetOrigin() const { return m_origin; }
    const ZelMathDirection& GetNormal() const { return m_normal; }
    void GetDirections(ZelMathDirection& first, ZelMathDirection& second) const;

    double DistanceTo(const ZelMathPoint& point) const;
    ZelMathPoint Project(const ZelMathPoint& point) const; // foot of the perpendicular
    // The foot is origin + u first + v second, with u and v in model units.
    void Project(const ZelMathPoint& point, double& u, double& v) const;

    // 1: one common point, at t of the line and (u, v) of the plane.
    // 2: the line's points at 0 and 1 both lie within the tolerance of the plane.
    // 0: parallel and apart.
    int Intersect(const ZelMathLine& line, double& t, double& u, double& v, double tolerance) const;
    int Intersect(const ZelMathPlane& other, ZelMathLine& common) const; // 0 for parallel planes, else 1

private:
    ZelMathPoint m_origin;
    ZelMathDirection m_first, m_second = ZelMathDirection::Raw(0, 1, 0), m_normal = ZelMathDirection::Raw(0, 0, 1);
};
