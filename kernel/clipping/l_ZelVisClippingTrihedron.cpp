/*
 * Derives three sections from an origin, three axes and an orientation, and tests tetrahedra,
 * triangles and points against them. The constructor and each setter rebuild all sections, first
 * the planes with their clip vectors, then the boundaries, which read the clip vectors of the
 * neighbours. The section getters read these stored results, while the point and triangle tests go
 * back to the origin and axes.
 */
#include "kernel/clipping/l_ZelVisClippingTrihedron.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"

namespace {
// sideBand is the slack across a section's plane, within which a corner counts as on neither side.
// extentBand is the much smaller slack at the edges of the quarter plane.
constexpr double sideBand = 1.0, extentBand = 1e-6;
// The axes that span the plane of each section, and the sections beside it.
constexpr int spans[3][2] = {{1, 2}, {2, 0}, {0, 1}}, neighbours[3][2] = {{1, 2}, {0, 2}, {0, 1}};
}

l_ZelVisClippingTrihedron* l_ZelVisClippingTrihedron::Create(const ZelMathPointf& origin,
                                                             const ZelMathDirectionf& axis1,
                                                             const ZelMathDirectionf& axis2,
                                                             const ZelMathDirectionf& axis3, const int orientation)
{
    return new l_ZelVisClippingTrihedron(origin, axis1, axis2, axis3, orientation);
}

l_ZelVisClippingTrihedron::l_ZelVisClippingTrihedron(const ZelMathPointf& origin, const ZelMathDirectionf& axis1,
                                                     const ZelMathDirectionf& axis2, const ZelMathDirectionf& axis3,
                                                     const int orientation)
    : m_origin(origin), m_axes{axis1, axis2, axis3}, m_orientation(orientation)
{
    ComputeSectionInformations();
}

HRESULT l_ZelVisClippingTrihedron::SetOrigin(const ZelMathPointf& origin)
{
    m_origin = origin;
    return ComputeSectionInformations();
}

void l_ZelVisClippingTrihedron::SetAxis(const ZelMathDirectionf& axis1, const ZelMathDirectionf& axis2,
                                        const ZelMathDirectionf& axis3)
{
    m_axes[0] = axis1, m_axes[1] = axis2, m_axes[2] = axis3;
    ComputeSectionInformations();
}

void l_ZelVisClippingTrihedron::GetAxis(ZelMathDirectionf& axis1, ZelMathDirectionf& axis2,
                                        ZelMathDirectionf& axis3) const
{
    axis1 = m_axes[0], axis2 = m_axes[1], axis3 = m_axes[2];
}

void l_ZelVisClippingTrihedron::SetClippingOrientation(int orientation)
{
    m_orientation = orientation;
    ComputeSectionInformations();
}

// The sections

HRESULT l_ZelVisClippingTrihedron::ComputeSectionInformations()
{
    // Emptied first, so that with orientation 0 HasSection refuses every index.
    m_sections.clear();
    if (m_orientation == 0) return E_FAIL;
    m_sections.resize(3);
    for (int k = 0; k < 3; ++k)
        if (HRESULT result = ComputeSectionPlane(k); result != S_OK) return result;
    // Needs a loop of its own: section 0 reads the clip vectors of sections 1 and 2, which the
    // first loop has only just finished.
    for (int k = 0; k < 3; ++k) ComputeSectionBoundaries(k);
    return S_OK;
}

HRESULT l_ZelVisClippingTrihedron::ComputeSectionPlane(int k)
{
    if (!HasSection(k)) return E_FAIL;
    auto& section = m_sections[k];
    section.plane.SetOrigin(m_origin);
    if (section.plane.SetVectors(m_axes[spans[k][0]], m_axes[spans[k][1]]) != S_OK) return E_FAIL;

    const ZelMathDirection& normal = section.plane.GetNormal();
    const bool alongAxis = normal * ZelMathVector(m_axes[k]) > 0;
    // Points to the side of axis k for a positive orientation and away from it otherwise,
    // whichever way the normal came out. With a normal against the axis and orientation 1, false
    // == true picks -normal, which runs along the axis again.
    section.clipVector = alongAxis == (m_orientation > 0) ? normal : -normal;
    return S_OK;
}

HRESULT l_ZelVisClippingTrihedron::ComputeSectionBoundaries(int k)
{
    if (!HasSection(k)) return S_OK;
    auto& section = m_sections[k];
    section.boundaryCount = 2;
    for (int b = 0; b < 2; ++b) {
        // The neighbours' planes bound the quarter plane, and as both pass through the origin, it
        // serves as the point for each. With a positive orientation the directions point into the
        // quarter, with a negative one out of it.
        section.directions[b] = ZelMathDirection(m_sections[neighbours[k][b]].clipVector);
        section.points[b] = m_origin;
    }
    return S_OK;
}

HRESULT l_ZelVisClippingTrihedron::GetSectionCount(int& count) const
{
    count = 3;
    return S_OK;
}

HRESULT l_ZelVisClippingTrihedron::GetSectionPlane(int k, ZelMathPlane& plane, ZelMathVector& clipVector) const
{
    if (!HasSection(k)) return E_FAIL;
    plane = m_sections[k].plane;
    clipVector = m_sections[k].clipVector;
    return S_OK;
}

HRESULT l_ZelVisClippingTrihedron::GetSectionPlaneBoundaries(int k, int& count, ZelMathDirection& direction1,
                                                             ZelMathPoint& point1, ZelMathDirection& direction2,
                                                             ZelMathPoint& point2) const
{
    if (!HasSection(k)) return E_FAIL;
    const auto& section = m_sections[k];
    count = section.boundaryCount;
    direction1 = section.directions[0], point1 = section.points[0];
    direction2 = section.directions[1], point2 = section.points[1];
    return S_OK;
}

// Questions of the clipping volume

int l_ZelVisClippingTrihedron::IsTetrahedronIntersectingSection(int k, const ZelVisTetrahedron* tetrahedron, double& d0,
                                                                double& d1, double& d2, double& d3) const
{
    if (!tetrahedron) return 0;
    ZelMathPlane plane;
    ZelMathVector clipVector;
    GetSectionPlane(k, plane, clipVector);

    double* const distances[] = {&d0, &d1, &d2, &d3};
    int above = 0, below = 0;
    for (int i = 0; i < 4; ++i) {
        // Positive on the side the clip vector points to. All four distances are written before
        // the verdict, so the caller has them for a miss too, but not for a null tetrahedron.
        const double d = *distances[i] = clipVector * (tetrahedron->GetVertices()[i]->point - ZelMathPoint(m_origin));
        above += d > sideBand;
        below += d < -sideBand;
    }
    // A miss needs all four corners beyond the band on the same side. Distances 3, 2, 0.5 and 4
    // give above = 3 and so a hit; with 1.5 in place of 0.5 it is a miss. This tests the whole
    // plane, not just the quarter.
    return above < 4 && below < 4;
}

int l_ZelVisClippingTrihedron::AreIntersectionPointsInsideSection(int, const ZelVisPolyhedronVertex**) const
{
    // Turns nothing away: the edges of the quarter plane are tested for triangles and points
    // instead.
    return 1;
}

int l_ZelVisClippingTrihedron::IsPointInsideSection(int k, const ZelMathPointf& point) const
{
    // Checks the range itself instead of calling HasSection, because the axes are enough for an
    // answer even when there are no sections.
    if (k < 0 || k > 2) return 0;
    const ZelMathVector d = ZelMathPoint(point) - ZelMathPoint(m_origin);
    // Only the position along the two spanning axes counts, not the distance from the plane. With
    // axes X, Y, Z and k = 0, an offset of (5, 2, 3) is inside, while (0, 2, -0.1) is outside.
    for (int axis : spans[k])
        if (ZelMathVector(m_axes[axis]) * d < -extentBand) return 0;
    return 1;
}

int l_ZelVisClippingTrihedron::IsTriangleInsideSection(int geometry, int k, const ZelVisPolyhedronVertex* a,
                                                       const ZelVisPolyhedronVertex* b,
                                                       const ZelVisPolyhedronVertex* c) const
{
    if (!a || !b || !c || k < 0 || k > 2) return 0;
    const ZelVisPolyhedronVertex* const corners[] = {a, b, c};
    for (const auto* corner : corners)
        if (!corner->IsInsideSection(geometry, k)) return 0;

    // A corner on a neighbouring section is on the border. The others must lie where that section's axis points, which
    // its normal tells in crooked frames too.
    for (int side : neighbours[k]) {
        // Take axis 0 = (1, 0, 0), axis 1 = (-0.7, 0.7, 0), axis 2 = (0, 0, 1) and k = 2. A corner
        // at the tip of axis 1 gives -0.7 along axis 0, but 0 along the normal of section 0, which
        // runs along (1, 1, 0), so it rightly stays on the border.
        const ZelMathVector first(m_axes[spans[side][0]]), second(m_axes[spans[side][1]]), normal = first ^ second;
        // In a left-handed frame the cross product points against the axis, and this turns it
        // round.
        const double sense = normal * ZelMathVector(m_axes[side]) < 0 ? -1 : 1;
        for (const auto* corner : corners)
            if (!corner->IsInsideSection(geometry, side) &&
                sense * (normal * (corner->point - ZelMathPoint(m_origin))) < -extentBand)
                return 0;
    }
    return 1;
}
