// The handle of a clipping geometry, which sections filters and the clipping volume hold. A change to a geometry that
// is already in a filter shows only when the filter's list changes: take it out and add it again.
#pragma once

#include "kernel/clipping/l_ZelVisClippingGeom.h"

class ZelVisClippingGeom {
public:
    ZelVisClippingGeom(const ZelVisClippingGeom&) = delete;
    ZelVisClippingGeom& operator=(const ZelVisClippingGeom&) = delete;

    void AddRef() { ++m_references; }
    void Release()
    {
        if (--m_references == 0) delete this;
    }
    void SetLetter(l_ZelVisClippingGeom* letter);
    l_ZelVisClippingGeom* GetLetter() const { return m_letter; }

    // Answered by the letter. Without one there is no section: E_FAIL and 0.
    virtual HRESULT GetSectionCount(int& count) const;
    virtual HRESULT GetSectionPlane(int section, ZelMathPlane& plane, ZelMathVector& clipVector) const;
    virtual int IsTetrahedronIntersectingSection(int section, const ZelVisTetrahedron* tetrahedron, double& d0,
                                                 double& d1, double& d2, double& d3) const;
    virtual int AreIntersectionPointsInsideSection(int section, const ZelVisPolyhedronVertex** points) const;
    virtual int IsTriangleInsideSection(int geometry, int section, const ZelVisPolyhedronVertex* a,
                                        const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c) const;
    virtual unsigned int GetBiggestCoordinate() const;

protected:
    ZelVisClippingGeom() = default;
    virtual ~ZelVisClippingGeom();

private:
    l_ZelVisClippingGeom* m_letter = nullptr;
    int m_references = 1;
};
