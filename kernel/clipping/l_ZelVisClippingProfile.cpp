#include "kernel/clipping/l_ZelVisClippingProfile.h"

#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <limits>

namespace {
constexpr double sideBand = 1.0, boundaryBand = 0.1, nullPointBeyond = 10.0, extentBand = 1e-6, extentShare = 1e-8;
constexpr double straightBand = 0.01, straightShare = 1e-4, singlePrecision = 2e-7, samePlane = 2e-6;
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

l_ZelVisClippingProfile::~l_ZelVisClippingProfile() { FreePolygon(); }

void l_ZelVisClippingProfile::FreePolygon()
{
    // Frames in flight may still read the points.
    if (m_polygon && !ZelVisualizationScheduler::DestroyMallocedFloat(m_polygon)) std::free(m_polygon);
    m_polygon = nullptr;
    m_count = 0;
}

void l_ZelVisClippingProfile::SetPolygon(const int count, const float* points)
{
    if (count >= 1 && points) {
        const size_t size = 3 * sizeof(float) * size_t(count);
        auto* copy = static_cast<float*>(std::malloc(size));
        if (copy) std::memcpy(copy, points, size);
        FreePolygon();
        m_polygon = copy;
        m_count = copy ? count : 0;
    }
    ComputeSectionInformations();
}

void l_ZelVisClippingProfile::GetPolygon(int* count, float** points) const
{
    if (count) *count = m_count;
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
    if (m_orientation == 0 || m_count < 2) return E_FAIL;

    m_sections.resize(m_count - 1);
    m_extentBand = std::max(extentBand, extentShare * GetBiggestCoordinate()); // far points are less exact
    FindRuns();
    const int last = m_count - 2;
    for (int i = 0; i <= last; ++i)
        if (HRESULT result = ComputeSectionPlane(i); result != S_OK) {
            m_sections.clear();
            return result;
        }
    for (int i = 0; i <= last; ++i) ComputeSectionParallelism(i);
    for (int i = 0; i <= last; ++i)
        if (HRESULT result = ComputeSectionBoundaries(i); result != S_OK) return result;
    return S_OK;
}

// Segments that go straight on, or have no extent across the direction, share one plane. Planes of their own would meet
// at an angle too small for the cells to tell them apart, and leave holes between the sections.
void l_ZelVisClippingProfile::FindRuns()
{
    ZelMathDirection first, second;
    ZelMathPlane({}, ZelMathVector(m_direction)).GetDirections(first, second);

    m_runs.assign(m_count - 1, {});
    // Across the direction, from one point to another.
    const auto from = [&](int i, int j) {
        const ZelMathVector way = ZelMathPoint(PointAt(j)) - ZelMathPoint(PointAt(i));
        return ZelMathVector2D(way * first, way * second);
    };
    double size = 0; // models may be in metres
    for (int i = 1; i < m_count; ++i) size = std::max(size, from(0, i).Norm());
    const double band =
        std::max(std::min(straightBand, straightShare * size), singlePrecision * GetBiggestCoordinate());
    for (int start = 0, end = 0; start < m_count - 1; start = end) {
        // The directions, as angles from the first point aside, that pass all points of the run within the band.
        ZelMathVector2D base;
        double least = -endless, most = endless;
        for (end = start + 1; end < m_count; ++end) {
            const ZelMathVector2D way = from(start, end);
            const double distance = way.Norm();
            const bool hasBase = base.x != 0 || base.y != 0;
            if (distance <= band) {
                if (hasBase) break;
                continue;
            }
            if (!hasBase) base = way;
            const double angle = base.AngleTo(way);
            if (angle < least || angle > most || from(end - 1, end) * way < -band * distance) break;
            const double width = std::asin(band / distance);
            least = std::max(least, angle - width);
            most = std::min(most, angle + width);
        }
        --end;

        // Two runs may lie in one plane too, as they do around a turning point of the curve.
        int whole = start;
        while (whole > 0) {
            const int before = m_runs[whole - 1].start;
            const ZelMathVector2D way = from(whole, end), wayBefore = from(before, whole);
            if (std::abs(wayBefore.AngleTo(way)) > samePlane) break;
            whole = before;
        }
        for (int i = whole; i < end; ++i) m_runs[i] = {whole, end};
    }
}

HRESULT l_ZelVisClippingProfile::ComputeSectionPlane(int i)
{
    if (!HasSection(i)) return E_FAIL;
    auto& section = m_sections[i];
    const auto& [start, end] = m_runs[i];
    const ZelMathVector direction(m_direction);
    section.plane.SetOrigin(PointAt(start));
    if (section.plane.SetVectors(direction, ZelMathPoint(PointAt(end)) - ZelMathPoint(PointAt(start))) != S_OK)
        return E_FAIL;
    section.plane.SetOrigin(section.plane.Project(PointAt(i)));
    section.clipVector = double(m_orientation) * (direction ^ Onwards(i));
    return S_OK;
}

ZelMathDirection l_ZelVisClippingProfile::Onwards(int section) const
{
    ZelMathDirection first, second;
    m_sections[section].plane.GetDirections(first, second);
    return second;
}

HRESULT l_ZelVisClippingProfile::ComputeSectionParallelism(int i)
{
    if (!HasSection(i)) return E_FAIL;
    m_sections[i].parallel = IsParallelTo(i, i - 1) || IsParallelTo(i, i + 1);
    return S_OK;
}

bool l_ZelVisClippingProfile::IsParallelTo(int i, int neighbour) const
{
    return HasSection(neighbour) && m_sections[i].plane.GetNormal().IsParallel(m_sections[neighbour].plane.GetNormal());
}

HRESULT l_ZelVisClippingProfile::ComputeSectionBoundaries(int i)
{
    if (!HasSection(i)) return E_FAIL;
    auto& section = m_sections[i];
    section.boundaryCount = 0;
    const auto add = [&](const ZelMathDirection& direction, int point) {
        section.directions[section.boundaryCount] = direction;
        section.points[section.boundaryCount++] = PointAt(point);
    };
    // The section ends on lines along the direction, also where the segment runs at a slant to it.
    const ZelMathVector segment = Onwards(i), direction(m_direction);
    const ZelMathDirection across(segment - segment * direction * direction);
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
    if (!HasSection(i)) return E_FAIL;
    plane = m_sections[i].plane;
    clipVector = m_sections[i].clipVector;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionParallelismToNeighSections(int i, int& parallel) const
{
    if (!HasSection(i)) return E_FAIL;
    parallel = m_sections[i].parallel;
    return S_OK;
}

HRESULT l_ZelVisClippingProfile::GetSectionPlaneBoundaries(int i, int& count, ZelMathDirection& direction1,
                                                           ZelMathPoint& point1, ZelMathDirection& direction2,
                                                           ZelMathPoint& point2) const
{
    if (!HasSection(i)) return E_FAIL;
    const auto& section = m_sections[i];
    count = section.boundaryCount;
    direction1 = section.directions[0], point1 = section.points[0];
    direction2 = section.directions[1], point2 = section.points[1];
    return S_OK;
}

// Questions of the clipping volume

bool l_ZelVisClippingProfile::ContinuesSectionBefore(int i) const { return HasSection(i) && m_runs[i].start < i; }

int l_ZelVisClippingProfile::GetSectionLimits(int i, Limit (&limits)[2]) const
{
    int count = 0;
    if (!HasSection(i)) return 0;
    const auto add = [&](int neighbour, const ZelMathVector& inwards) {
        if (!HasSection(neighbour) || IsParallelTo(i, neighbour)) return;
        const ZelMathPlane& plane = m_sections[neighbour].plane;
        const ZelMathVector normal = plane.GetNormal();
        limits[count++] = {plane.GetOrigin(), normal * inwards > 0 ? normal : -normal};
    };
    add(m_runs[i].start - 1, Onwards(i));
    add(m_runs[i].end, -Onwards(i));
    return count;
}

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
        const double d = *distances[k] = clipVector * (corners[k]->point - plane.GetOrigin());
        above += d > sideBand;
        below += d < -sideBand;
    }
    if (above == 4 || below == 4) return 0;

    for (int b = 0; HasSection(i) && b < m_sections[i].boundaryCount; ++b) {
        int beyond = 0;
        for (int k = 0; k < 4; ++k)
            beyond += m_sections[i].directions[b] * (corners[k]->point - m_sections[i].points[b]) > boundaryBand;
        if (beyond == 4) return 0;
    }
    return 1;
}

int l_ZelVisClippingProfile::AreIntersectionPointsInsideSection(int i, const ZelVisPolyhedronVertex** points) const
{
    for (int b = 0; HasSection(i) && b < m_sections[i].boundaryCount; ++b) {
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

double l_ZelVisClippingProfile::AlongSegment(int i, const ZelMathPoint& point) const
{
    ZelMathPlane plane;
    ZelMathVector clipVector;
    GetSectionPlane(i, plane, clipVector);
    double u = 0, v = 0;
    plane.Project(point, u, v);
    return v;
}

l_ZelVisClippingProfile::Extent l_ZelVisClippingProfile::ExtentOf(int i) const
{
    return {i == 0 ? -endless : 0, i == m_count - 2 ? endless : PointAt(i + 1).DistanceTo(PointAt(i)), m_extentBand};
}

// Between the sections of a run there is no cut, so a triangle may lie on several: they count as one.
l_ZelVisClippingProfile::Extent l_ZelVisClippingProfile::ExtentOfRun(int i) const
{
    const auto& [start, end] = m_runs[i];
    return {start == 0 ? -endless : AlongSegment(i, PointAt(start)),
            end == m_count - 1 ? endless : AlongSegment(i, PointAt(end)), m_extentBand};
}

bool l_ZelVisClippingProfile::Extent::Holds(double v) const { return v >= start - band && v <= end + band; }

int l_ZelVisClippingProfile::IsPointInsideSection(int i, const ZelMathPointf& point) const
{
    if (i < 0 || i > m_count - 2) return 0;
    return m_count == 2 || ExtentOf(i).Holds(AlongSegment(i, point));
}

int l_ZelVisClippingProfile::IsTriangleInsideSection(int i, const ZelMathPointf& a, const ZelMathPointf& b,
                                                     const ZelMathPointf& c) const
{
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

    // A corner on the section before or after the run is on the border, wherever rounding puts it; unless that section
    // turns back into the same plane.
    if (!HasSection(i)) return 0;
    const Extent extent = ExtentOfRun(i);
    const int start = m_runs[i].start, before = start > 0 ? m_runs[start - 1].start : -1, after = m_runs[i].end;
    const bool meetsBefore = HasSection(before) && !IsParallelTo(i, before),
               meetsAfter = HasSection(after) && !IsParallelTo(i, after);
    for (const auto* corner : corners) {
        const bool onBorder = (meetsBefore && corner->IsInsideSection(geometry, before)) ||
                              (meetsAfter && corner->IsInsideSection(geometry, after));
        if (!onBorder && !extent.Holds(AlongSegment(i, corner->point))) return 0;
    }
    return 1;
}

unsigned int l_ZelVisClippingProfile::GetBiggestCoordinate() const
{
    float biggest = 0;
    for (int i = 0; i < 3 * m_count; ++i)
        if (std::abs(m_polygon[i]) > biggest) biggest = std::abs(m_polygon[i]);
    constexpr unsigned int most = std::numeric_limits<unsigned int>::max();
    return biggest < float(most) ? static_cast<unsigned int>(biggest) : most;
}
