#pragma once

#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelGraphicPrimitive;
class ZelMathPlane;

enum ZelVisMeasurableType : int {
    ZelMeasurableUnknown,
    ZelMeasurablePlane,
    ZelMeasurableCylinder,
    ZelMeasurableCone,
    ZelMeasurableSphere,
    ZelMeasurableLine,
    ZelMeasurableCircle,
    ZelMeasurableTorus
};

// The exact geometry that a primitive stands for, so that measuring works without the model. It is kept in the
// primitive's decoration and travels with it through files. Planes and lines say only that they are such.
class ZelVisMeasurableGP {
public:
    explicit ZelVisMeasurableGP(ZelGraphicPrimitive* gp); // shared
    virtual ~ZelVisMeasurableGP();

    HRESULT GetType(ZelVisMeasurableType& type) const; // E_FAIL without a decoration, or with one of another kind
    HRESULT SetUnknown();

    // Axes come back with unit length. A getter for another type answers E_FAIL.
    HRESULT SetPlane(const ZelMathPlane&) { return Set(ZelMeasurablePlane, {}, {}, 0, 0); }
    HRESULT SetLine(const ZelMathPoint&, const ZelMathPoint&) { return Set(ZelMeasurableLine, {}, {}, 0, 0); }
    HRESULT SetCylinder(const ZelMathPoint& point, const ZelMathVector& axis, const double& radius);
    HRESULT SetCone(const ZelMathPoint& point, const ZelMathVector& axis, const double& angle);
    HRESULT SetSphere(const ZelMathPoint& center, const double& radius);
    HRESULT SetTorus(const ZelMathPoint& center, const ZelMathVector& axis, const double& first, const double& second);
    HRESULT SetCircle(const ZelMathPoint& center, const ZelMathVector& normal, const double& radius);
    HRESULT GetPlane(ZelMathPlane&) const { return Is(ZelMeasurablePlane); } // S_OK says all there is
    HRESULT GetLine(ZelMathPoint&, ZelMathPoint&) const { return Is(ZelMeasurableLine); }
    HRESULT GetCylinder(ZelMathPoint& point, ZelMathVector& axis, double& radius) const;
    HRESULT GetCone(ZelMathPoint& point, ZelMathVector& axis, double& angle) const;
    HRESULT GetSphere(ZelMathPoint& center, double& radius) const;
    HRESULT GetTorus(ZelMathPoint& center, ZelMathVector& axis, double& first, double& second) const;
    HRESULT GetCircle(ZelMathPoint& center, ZelMathVector& normal, double& radius) const; // normal: from the points

    // For decorations from a file of the other byte order; others stay as they are.
    static void SwapBytes(char* decoration, int length);

private:
    struct Geometry {
        ZelMathPoint point;
        ZelMathVector axis;
        double first = 0, second = 0;
    };
    HRESULT Set(ZelVisMeasurableType type, const ZelMathPoint& point, const ZelMathVector& axis, double first,
                double second);
    HRESULT Is(ZelVisMeasurableType type) const;
    HRESULT Get(ZelVisMeasurableType type, Geometry& geometry) const;
    void ComputeNormal(const ZelMathPoint& center, ZelMathVector& normal) const;

    ZelRef<ZelGraphicPrimitive> m_gp;
};
