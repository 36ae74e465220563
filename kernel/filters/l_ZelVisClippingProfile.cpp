/*
 * Turns a polyline, swept along a direction, into a row of plane sections that clip, and answers
 * which section a point, a triangle or a tetrahedron touches. Section i runs from point i to point
 * i + 1. SetPolygon, SetClippingOrientation and SetAnchorPoint rebuild the sections in three
 * passes: the planes, then the parallelism, which compares neighbouring planes, then the
 * boundaries. The first and the last section go on without end on their outer sides. The questions
 * read the stored points and sections and change neither.
 */
#include "kernel/filters/l_ZelVisClippingProfile.h"

#include "kernel/filters/ZelVisPolyhedronVertex.h"
#include "kernel/filters/ZelVisTetrahedron.h"
#include "kernel/frames/ZelVisualizationScheduler.h"

#include <cstdlib>
#include <cstring>
#include <limits>

namespace {
// The first two make the tests lenient close to a plane or a border. nullPointBeyond just has to
// exceed boundaryBand, so that a null point counts as beyond.
constexpr double sideBand = 1.0, boundaryBand = 0.1, nullPointBeyond = 10.0, extentBand = 1e-6;
constexpr double endless = std::numeric_limits<double>::infinity();
}

l_ZelVisClippingProfile* l_ZelVisClippingProfile::Create(const ZelMathPointf& anchor,
                                                         const ZelMathDirectionf& direction, const int orientation)
{
    return new l_ZelVisClippingProfile(anchor, direction, orientation);
}

l_ZelVisClippingProfile::l_ZelVisClippingProfile(const ZelMathPointf& anchor, const ZelMathDirectionf& direction,
                                                 const int orientation)
    : m_anchor(anchor), m_direction(direction), m_orientation(orientation)
{
}

l_ZelVisClippingProfile::~l_ZelVisClippingProfile() { freePolygon(); }

void l_ZelVisClippingProfile::freePolygon()
{
    // Frames in flight may still read the points.
    if (m_polygon && !ZelVisualizationScheduler::DestroyMallocedFloat(m_polygon)) std::free(m_polygon);
    m_polygon = nullptr;
    m_count = 0;
}

void l_ZelVisClippingProfile::SetPolygon(const int count, const float* points)
{
    // A count below 1 or null points leave the old polygon in place; the sections are built anew
    // all the same.
    if (count >= 1 && points) {
        const size_t size = 3 * sizeof(float) * size_t(count);
        // Memory from malloc, since freePolygon gives it back with std::free. The copy is made
        // before the old polygon goes, so points may be the very array that GetPolygon hands out.
        // If memory is short, the profile ends up without points.
        auto* copy = static_cast<float*>(std::malloc(size));
        if (copy) std::memcpy(copy, points, size);
        freePolygon();
        m_polygon = copy;
        m_count = copy ? count : 0;
    }
    ComputeSectionInformations();
}

void l_ZelVisClippingProfile::GetPolygon(int* count, float** points) const
{
    if (count) *count = m_count;
    // This is the profile's own array and not a copy: the next SetPolygon that takes points gives
    // it up.
    if (points) *points = m_polygon;
}

HRESULT l_ZelVisClippingProfile::SetClippingOrientation(int orientation)
{
    m_orientation = orientation;
    return ComputeSectionInformations();
}

HRESULT l_ZelVisClippingProfile::SetAnchorPoint(const ZelMathPointf& anchor)
{
    m_anchor = anchor;
    return ComputeSectionInformations();
}

// The sections

HRESULT l_ZelVisClippingProfile::ComputeSectionInformations()
{
    m_sections.clear();
    // Orientation 0 would make every clip vector zero, and fewer than two points make no segment.
    // The sections stay empty then.
    if (m_orientation == 0 || m_count < 2) return E_FAIL;

    m_sections.resize(m_count - 1);
    const int last = m_count - 2;
    for (int i = 0; i <= last; ++i)
        if (HRESULT result = ComputeSectionPlane(i); result != S_OK) {
            // This happens at section 0, when no segment spans a plane with the direction. Later
            // sections can borrow from the one before.
            m_sections.clear();
            return result;
        }
    for (int i = 0; i <= last; ++i) ComputeSectionParallelism(i);
    for (int i = 0; i <= last; ++i)
        if (HRESULT result = ComputeSectionBoundaries(i); result != S_OK) return result;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::ComputeSectionPlane(int i)
{
    if (!hasSection(i)) return E_FAIL;
    auto& section = m_sections[i];
    const ZelMathVector direction(m_direction);
    const auto span = [&](int segment) {
        return section.plane.SetVectors(direction, ZelMathPoint(pointAt(segment + 1)) - ZelMathPoint(pointAt(segment)));
    };

    // Repeated points, and segments along the direction, span no plane: their sections go on in the plane of the one
    // before, or of the first that has one.
    HRESULT result = span(i);
    // Sections are built in ascending order, so the one before already has its plane, its own or a
    // borrowed one. Section 0 has none before it and looks ahead: with the points A, A, B it takes
    // the plane of A to B.
    if (result != S_OK && i > 0) {
        section.plane = m_sections[i - 1].plane;
        result = S_OK;
    }
    for (int next = i + 1; result != S_OK && next < m_count - 1; ++next) result = span(next);
    if (result != S_OK) return result;

    // A borrowed plane comes with the origin of another section. alongSegment measures from the
    // origin, so it has to be this section's first point.
    section.plane.SetOrigin(pointAt(i));
    // The sign of the orientation chooses the side: a direction along z and a segment along x give
    // a vector along +y for 1 and along -y for -1.
    section.clipVector = double(m_orientation) * (direction ^ onwards(i));
    return S_OK;
}

ZelMathDirection l_ZelVisClippingProfile::onwards(int section) const
{
    ZelMathDirection first, second;
    // The second direction comes from the segment that was given to SetVectors, which for a
    // borrowed plane is that of another section.
    m_sections[section].plane.GetDirections(first, second);
    return second;
}

HRESULT l_ZelVisClippingProfile::ComputeSectionParallelism(int i)
{
    if (!hasSection(i)) return E_FAIL;
    m_sections[i].parallel = isParallelTo(i, i - 1) || isParallelTo(i, i + 1);
    return S_OK;
}

bool l_ZelVisClippingProfile::isParallelTo(int i, int neighbour) const
{
    return hasSection(neighbour) && m_sections[i].plane.GetNormal().IsParallel(m_sections[neighbour].plane.GetNormal());
}

HRESULT l_ZelVisClippingProfile::ComputeSectionBoundaries(int i)
{
    if (!hasSection(i)) return E_FAIL;
    auto& section = m_sections[i];
    section.boundaryCount = 0;
    const auto add = [&](const ZelMathDirection& direction, int point) {
        // The directions point out of the section, so a positive distance from the point means
        // beyond it.
        section.directions[section.boundaryCount] = direction;
        section.points[section.boundaryCount++] = pointAt(point);
    };
    // The section ends on lines along the direction, also where the segment runs at a slant to it.
    const ZelMathVector segment = onwards(i), direction(m_direction);
    // Takes away the part of the segment that runs along the direction. With the direction (0, 0,
    // 1) and the segment (0.6, 0, 0.8) the product is 0.8, and (0.6, 0, 0) is left, which points
    // along x.
    const ZelMathDirection across(segment - segment * direction * direction);
    // The first section gets no boundary at its start and the last none at its end. With 4 points,
    // section 1 has two boundaries and sections 0 and 2 have one; a single segment has none.
    if (i > 0) add(-across, i);
    if (i < m_count - 2) add(across, i + 1);
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionCount(int& count) const
{
    count = m_count - 1;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionPlane(int i, ZelMathPlane& plane, ZelMathVector& clipVector) const
{
    if (!hasSection(i)) return E_FAIL;
    plane = m_sections[i].plane;
    clipVector = m_sections[i].clipVector;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionParallelismToNeighSections(int i, int& parallel) const
{
    if (!hasSection(i)) return E_FAIL;
    parallel = m_sections[i].parallel;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionPlaneBoundaries(int i, int& count, ZelMathDirection& direction1,
                                                           ZelMathPoint& point1, ZelMathDirection& direction2,
                                                           ZelMathPoint& point2) const
{
    if (!hasSection(i)) return E_FAIL;
    const auto& section = m_sections[i];
    // The count tells how many of the pairs hold. A lone boundary is in the first pair, whether it
    // is the end of the first section or the start of the last.
    count = section.boundaryCount;
    direction1 = section.directions[0], point1 = section.points[0];
    direction2 = section.directions[1], point2 = section.points[1];
    return S_OK;
}

// Questions of the clipping volume

int l_ZelVisClippingProfile::IsTetrahedronIntersectingSection(int i, const ZelVisTetrahedron* tetrahedron, double& d0,
                                                              double& d1, double& d2, double& d3) const
{
    if (!tetrahedron) return 0;
    ZelMathPlane plane;
    ZelMathVector clipVector;
    GetSectionPlane(i, plane, clipVector);

    auto* const* corners = tetrahedron->GetVertices();
    double* const distances[] = {&d0, &d1, &d2, &d3};
    int above = 0, below = 0;
    for (int k = 0; k < 4; ++k) {
        // The distances are written before the tests, so the caller gets them also when the answer
        // is 0.
        const double d = *distances[k] = clipVector * (corners[k]->point - plane.GetOrigin());
        above += d > sideBand;
        below += d < -sideBand;
    }
    // Corners within the band count for neither side: distances of 3, 2, 1.5 and 0.9 give above =
    // 3, and the tests go on.
    if (above == 4 || below == 4) return 0;

    for (int b = 0; hasSection(i) && b < m_sections[i].boundaryCount; ++b) {
        int beyond = 0;
        for (int k = 0; k < 4; ++k)
            beyond += m_sections[i].directions[b] * (corners[k]->point - m_sections[i].points[b]) > boundaryBand;
        if (beyond == 4) return 0;
    }
    // The tests rule sections out and don't prove a cut, so a tetrahedron that narrowly misses the
    // section may get 1 too.
    return 1;
}

int l_ZelVisClippingProfile::AreIntersectionPointsInsideSection(int i, const ZelVisPolyhedronVertex** points) const
{
    // The array has four entries, of which some may be null. A null one counts as beyond, so it
    // can't keep the section in by itself.
    for (int b = 0; hasSection(i) && b < m_sections[i].boundaryCount; ++b) {
        int beyond = 0;
        for (int k = 0; k < 4; ++k) {
            const double value = points[k] ? m_sections[i].directions[b] * (points[k]->point - m_sections[i].points[b])
                                           : nullPointBeyond;
            beyond += value > boundaryBand;
        }
        if (beyond == 4) return 0;
    }
    return 1;
}

double l_ZelVisClippingProfile::alongSegment(int i, const ZelMathPoint& point) const
{
    ZelMathPlane plane;
    ZelMathVector clipVector;
    GetSectionPlane(i, plane, clipVector);
    double u = 0, v = 0;
    // v runs along the segment and is 0 at point i, the origin of the plane; extentOf and
    // extentOfRun use the same scale.
    plane.Project(point, u, v);
    return v;
}

l_ZelVisClippingProfile::Extent l_ZelVisClippingProfile::extentOf(int i) const
{
    // An inner section reaches from 0 to the length of its segment. The outer sides of the first
    // and the last are open.
    return {i == 0 ? -endless : 0, i == m_count - 2 ? endless : pointAt(i + 1).DistanceTo(pointAt(i))};
}

// Segments that follow each other in one plane have no cut between them, so a triangle may lie on several. Those that
// run the same way count as one.
l_ZelVisClippingProfile::Extent l_ZelVisClippingProfile::extentOfRun(int i) const
{
    // Widens the extent over parallel neighbours, measured on the scale of section i. With points
    // at 0, 10, 25 and 40 on a line and bends before and after, the section from 10 to 25 goes
    // from {0, 15} to {-10, 30}. A segment that turns back, say from 25 to 20, ends at 10, which
    // is less than 15, and stops the run.
    Extent run = extentOf(i);
    for (int j = i; j > 0 && isParallelTo(j, j - 1); --j) {
        const double start = alongSegment(i, pointAt(j - 1));
        if (start > run.start) break;
        run.start = j == 1 ? -endless : start;
    }
    for (int j = i; j < m_count - 2 && isParallelTo(j, j + 1); ++j) {
        const double end = alongSegment(i, pointAt(j + 2));
        if (end < run.end) break;
        run.end = j == m_count - 3 ? endless : end;
    }
    return run;
}

bool l_ZelVisClippingProfile::Extent::Holds(double v) const { return v >= start - extentBand && v <= end + extentBand; }

int l_ZelVisClippingProfile::IsPointInsideSection(int i, const ZelMathPointf& point) const
{
    if (i < 0 || i > m_count - 2) return 0;
    // A single segment is endless both ways, so any point is inside and nothing needs measuring.
    return m_count == 2 || extentOf(i).Holds(alongSegment(i, point));
}

int l_ZelVisClippingProfile::IsTriangleInsideSection(int i, const ZelMathPointf& a, const ZelMathPointf& b,
                                                     const ZelMathPointf& c) const
{
    // An extent is one unbroken interval along the segment, so three corners inside it keep the
    // whole triangle inside.
    return IsPointInsideSection(i, a) && IsPointInsideSection(i, b) && IsPointInsideSection(i, c);
}

int l_ZelVisClippingProfile::IsTriangleInsideSection(int geometry, int i, const ZelVisPolyhedronVertex* a,
                                                     const ZelVisPolyhedronVertex* b,
                                                     const ZelVisPolyhedronVertex* c) const
{
    if (!a || !b || !c || i < 0 || i > m_count - 2) return 0;
    const ZelVisPolyhedronVertex* const corners[] = {a, b, c};
    for (const auto* corner : corners)
        if (!corner->IsInsideSection(geometry, i)) return 0;
    if (m_count == 2) return 1;

    // A corner on the section next to this one is on the border, wherever rounding puts it.
    const bool inRun = hasSection(i) && m_sections[i].parallel;
    // Between sections of one run a corner may belong to both and lie far from their border, so
    // belonging to the neighbour excuses a corner from measuring just outside a run.
    const Extent extent = inRun ? extentOfRun(i) : extentOf(i);
    for (const auto* corner : corners) {
        const bool onBorder = !inRun && ((i > 0 && corner->IsInsideSection(geometry, i - 1)) ||
                                         (i < m_count - 2 && corner->IsInsideSection(geometry, i + 1)));
        if (!onBorder && !extent.Holds(alongSegment(i, corner->point))) return 0;
    }
    return 1;
}

unsigned int l_ZelVisClippingProfile::GetBiggestCoordinate() const
{
    float biggest = 0;
    for (int i = 0; i < 3 * m_count; ++i)
        if (std::abs(m_polygon[i]) > biggest) biggest = std::abs(m_polygon[i]);
    constexpr unsigned int most = std::numeric_limits<unsigned int>::max();
    // The fraction is cut off: -30.5 gives 30. Converting a float that doesn't fit is undefined,
    // so larger values and infinity give the highest number instead. Without points the result is
    // 0.
    return biggest < float(most) ? static_cast<unsigned int>(biggest) : most;
}
