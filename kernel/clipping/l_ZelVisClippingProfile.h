// A polyline drawn out along a direction: one section a segment. The first runs on without end before the first point,
// the last one past the last point.
#pragma once

#include "kernel/clipping/l_ZelVisClippingGeom.h"

#include <vector>

class l_ZelVisClippingProfile : public l_ZelVisClippingGeom {
public:
    static l_ZelVisClippingProfile* Create(const ZelMathPointf& anchor, const ZelMathDirectionf& direction,
                                           const int orientation);
    l_ZelVisClippingProfile(const ZelMathPointf& anchor, const ZelMathDirectionf& direction, const int orientation);

    void SetPolygon(const int count, const float* points); // less than one point: the polygon stays
    void GetPolygon(int* count, float** points) const;
    // With a positive orientation, seen against the direction, the left side of each segment is cut away. 0 makes no
    // sections.
    HRESULT SetClippingOrientation(int orientation);
    int GetClippingOrientation() const { return m_orientation; }
    HRESULT SetAnchorPoint(const ZelMathPointf& anchor);
    void GetAnchorPoint(ZelMathPointf& anchor) const { anchor = m_anchor; }

    HRESULT GetSectionCount(int& count) const override; // -1 without a polygon
    HRESULT GetSectionPlane(int section, ZelMathPlane& plane, ZelMathVector& clipVector) const override;
    HRESULT GetSectionParallelismToNeighSections(int section, int& parallel) const;
    HRESULT GetSectionPlaneBoundaries(int section, int& count, ZelMathDirection& direction1, ZelMathPoint& point1,
                                      ZelMathDirection& direction2, ZelMathPoint& point2) const;
    bool ContinuesSectionBefore(int section) const override;
    int GetSectionLimits(int section, Limit (&limits)[2]) const override;
    int IsTetrahedronIntersectingSection(int section, const ZelVisTetrahedron* tetrahedron, double& d0, double& d1,
                                         double& d2, double& d3) const override;
    int AreIntersectionPointsInsideSection(int section, const ZelVisPolyhedronVertex** points) const override;
    int IsTriangleInsideSection(int geometry, int section, const ZelVisPolyhedronVertex* a,
                                const ZelVisPolyhedronVertex* b, const ZelVisPolyhedronVertex* c) const override;
    int IsPointInsideSection(int section, const ZelMathPointf& point) const;
    int IsTriangleInsideSection(int section, const ZelMathPointf& a, const ZelMathPointf& b,
                                const ZelMathPointf& c) const;
    unsigned int GetBiggestCoordinate() const override;

    HRESULT ComputeSectionInformations();
    HRESULT ComputeSectionPlane(int section);
    HRESULT ComputeSectionParallelism(int section);
    HRESULT ComputeSectionBoundaries(int section);

protected:
    ~l_ZelVisClippingProfile() override;

private:
    struct Extent { // along the segment
        double start, end, band;
        bool Holds(double v) const;
    };

    bool HasSection(int section) const { return section >= 0 && section < int(m_sections.size()); }
    ZelMathPointf PointAt(int i) const { return {m_polygon[3 * i], m_polygon[3 * i + 1], m_polygon[3 * i + 2]}; }
    void FindRuns();
    ZelMathDirection Onwards(int section) const; // along the segment
    bool IsParallelTo(int section, int neighbour) const;
    double AlongSegment(int section, const ZelMathPoint& point) const;
    Extent ExtentOf(int section) const;
    Extent ExtentOfRun(int section) const;
    void FreePolygon();

    ZelMathPointf m_anchor;
    ZelMathDirectionf m_direction;
    float* m_polygon = nullptr;
    int m_count = 0;
    int m_orientation;
    double m_extentBand = 0; // around the ends of a segment
    std::vector<Section> m_sections;
    struct Run {
        int start, end; // points
    };
    std::vector<Run> m_runs; // that each section belongs to
};
