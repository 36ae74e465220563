// A corner of three quarter planes. Section k lies in the plane of the other two axes, where both aren't negative.
#pragma once

#include "kernel/clipping/l_ZelVisClippingGeom.h"

#include <vector>

// The sections are derived from origin, axes and orientation, so whatever changes one of these
// must call ComputeSectionInformations afterwards, as the setters do.
class l_ZelVisClippingTrihedron : public l_ZelVisClippingGeom {
public:
    // The caller gets a plain pointer to a new object, which the protected destructor keeps it
    // from deleting directly.
    static l_ZelVisClippingTrihedron* Create(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                                             const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3,
                                             const int orientation);
    l_ZelVisClippingTrihedron(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                              const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3, const int orientation);

    // The origin is stored even when the result is E_FAIL, as it is with orientation 0.
    HRESULT SetOrigin(const ZelMathPointf& origin);
    void GetOrigin(ZelMathPointf& origin) const { origin = m_origin; }
    // The axes are taken as given and needn't be perpendicular to each other.
    void SetAxis(const ZelMathDirectionf& axis1, const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3);
    void GetAxis(ZelMathDirectionf& axis1, ZelMathDirectionf& axis2, ZelMathDirectionf& axis3) const;
    // Above 0 the corner is cut away, below 0 everything else. 0 makes no sections.
    void SetClippingOrientation(int orientation);
    int GetClippingOrientation() const { return m_orientation; }

    HRESULT GetSectionCount(int& count) const override;
    HRESULT GetSectionPlane(int section, ZelMathPlane& plane, ZelMathVector& clipVector) const override;
    // Gives two boundaries, both through the origin. On E_FAIL the outputs stay as they were.
    HRESULT GetSectionPlaneBoundaries(int section, int& count, ZelMathDirection& direction1, ZelMathPoint& point1,
                                      ZelMathDirection& direction2, ZelMathPoint& point2) const;
    int IsTetrahedronIntersectingSection(int section, const ZelVisTetrahedron* tetrahedron, double& d0, double& d1,
                                         double& d2, double& d3) const override;
    int AreIntersectionPointsInsideSection(int section, const ZelVisPolyhedronVertex** points) const override;
    // The geometry number is passed on to the corners, which tell by it and the section number
    // whether they lie on a section.
    int IsTriangleInsideSection(int geometry, int section, const ZelVisPolyhedronVertex* a,
                                const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c) const override;
    int IsPointInsideSection(int section, const ZelMathPointf& point) const;

    HRESULT ComputeSectionInformations();
    HRESULT ComputeSectionPlane(int section);
    // Reads the clip vectors of the two other sections, so ComputeSectionPlane must have run for
    // those first.
    HRESULT ComputeSectionBoundaries(int section);

protected:
    ~l_ZelVisClippingTrihedron() override = default;

private:
    bool HasSection(int section) const { return section >= 0 && section < int(m_sections.size()); }

    ZelMathPointf m_origin;
    // Axis k is the one that doesn't span section k.
    ZelMathDirectionf m_axes[3];
    int m_orientation;
    // Either empty or all three, so when one section exists, its neighbours do too.
    std::vector<Section> m_sections;
};
