// What the clipping volume asks of a clipping geometry: a few sections, which are bounded pieces of planes, numbered
// from 0. The side that a section's clip vector points to is cut away.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathPlane.h"

class ZelVisPolyhedronVertex;
class ZelVisTetrahedron;

class l_ZelVisClippingGeom {
public:
    // A boundary cuts off the part of the plane towards which its direction points.
    struct Section {
        ZelMathPlane plane;
        ZelMathVector clipVector;
        int parallel = 0; // to the section before or after it, and so in one plane with it
        int boundaryCount = 0;
        ZelMathDirection directions[2];
        ZelMathPoint points[2];
    };

    // A section ends where its neighbour's plane meets it.
    struct Limit {
        ZelMathPoint point;
        ZelMathVector inwards; // normal of that plane, towards the section
    };

    l_ZelVisClippingGeom() = default;
    l_ZelVisClippingGeom(const l_ZelVisClippingGeom&) = delete;
    l_ZelVisClippingGeom& operator=(const l_ZelVisClippingGeom&) = delete;

    virtual void AddRef() { ++m_references; }
    virtual void Release()
    {
        if (--m_references == 0) delete this;
    }
    virtual HRESULT GetSectionCount(int& count) const = 0;
    virtual HRESULT GetSectionPlane(int section, ZelMathPlane& plane, ZelMathVector& clipVector) const = 0;
    // Whether a section lies in one plane with the one before, which then stands for both.
    virtual bool ContinuesSectionBefore(int /*section*/) const { return false; }
    virtual int GetSectionLimits(int /*section*/, Limit (&)[2]) const { return 0; } // how many there are
    // Whether the section reaches the cell, with the distances of its corners along the clip vector.
    virtual int IsTetrahedronIntersectingSection(int section, const ZelVisTetrahedron* tetrahedron, double& d0,
                                                 double& d1, double& d2, double& d3) const = 0;
    // 0 when the four points, null ones included, all lie beyond one boundary.
    virtual int AreIntersectionPointsInsideSection(int section, const ZelVisPolyhedronVertex** points) const = 0;
    virtual int IsTriangleInsideSection(int geometry, int section, const ZelVisPolyhedronVertex* a,
                                        const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c) const = 0;
    virtual unsigned int GetBiggestCoordinate() const { return 0; }

protected:
    virtual ~l_ZelVisClippingGeom() = default;

private:
    int m_references = 1;
};
