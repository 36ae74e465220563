/*
 * Splits the picture into triangles that carry the numbers of the sections seen there, and marks
 * those where the view starts in removed material. Section triangles are clipped to the viewport
 * in 3D, projected to pixels, joined by caps along the front plane and handed to the overlap step,
 * which yields the cells. Cells left without a section are looked up among the tetrahedra. Setters
 * run in the order geometries, tetrahedra, then zones and triangles, because the first two clear
 * what follows. Geometries are held by reference; tetrahedra and triangles are borrowed and must
 * stay alive meanwhile.
 */
#include "kernel/clipping/ZelVisClipGeomScreenPartitionGenerator.h"

#include "kernel/clipping/VisScreenProjection.h"
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisPolygon2D.h"
#include "kernel/clipping/ZelVisPolygon3DFromTriangle.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>
#include <array>
#include <limits>

using namespace zel;

namespace {
using Vertex = const ZelVisPolyhedronVertex;
using Pixel = const ZelVisTriangle2DVertex;
using View = VisScreenProjection;
using Segment = std::array<Vertex*, 2>;

// Real geometry numbers are positions from 0, so caps can be told apart and their numbers taken
// out of the cells at the end.
constexpr int frontCap = -1; // in place of a clipping geometry's number

// Cuts polygons by the planes of a view. What they share is cut once.
class Cutter {
public:
    explicit Cutter(const View& view) : m_view(view) {}
    Cutter(const Cutter&) = delete;
    Cutter& operator=(const Cutter&) = delete;
    ~Cutter()
    {
        for (auto& cuts : m_cuts) ZelVisReleaseAll(cuts);
    }

    // Both entries stay null when the viewport lacks the plane. The plane's list goes into each
    // cut, so that triangles with a common edge get one common vertex there; joining the segments
    // by address depends on it. The entries are bare pointers, to be used while the Cutter lives.
    Segment Cut(ZelVisPolygon3D& polygon, int plane) // where they met
    {
        Segment met{};
        if (!m_view.HasPlane(plane)) return met;
        ZelMathPlane geometry = m_view.ComputePlane(plane);
        const ZelMathVectorf n = m_view.GetViewport().GetNormal(plane);
        int status = 0;
        polygon.CutAccordingToPlane(geometry, n.x, n.y, n.z, m_view.GetViewport().GetConstant(plane), m_cuts[plane],
                                    status, met.data());
        return met;
    }

private:
    const View& m_view;
    list<Vertex> m_cuts[View::PlaneCount];
};

// Takes the chain that the last segment belongs to out of the list.
std::vector<Vertex*> ComputePolygon3DOnFrustrum(std::vector<Segment>& segments)
{
    // Needs at least one segment. From (A, B), (C, D), (B, C) the chain starts as B, C, grows to
    // B, C, D, is reversed to D, C, B and ends as D, C, B, A. Ends are matched by address.
    std::vector<Vertex*> chain(segments.back().begin(), segments.back().end());
    segments.pop_back();
    for (const bool forwards : {true, false}) {
        for (size_t i = 0; i < segments.size();) {
            const auto [a, b] = segments[i];
            Vertex* const end = chain.back();
            // A chain whose ends have met is a closed loop and takes no more segments.
            if ((a != end && b != end) || (chain.size() > 2 && end == chain.front())) {
                ++i;
                continue;
            }
            chain.push_back(a == end ? b : a);
            segments.erase(segments.begin() + i);
            // The end has moved, so segments passed over before may fit now.
            i = 0;
        }
        if (forwards) std::ranges::reverse(chain);
    }
    return chain;
}

// Leads a polyline on to the border of the picture, straight from its last point.
void extendToBorder(std::vector<ZelRef<Pixel>>& outline, const View& view)
{
    // Refers into the vertex and not to the vector's slot, so it survives the push_back below.
    const ZelMathPoint2D& end = outline.back()->point;
    const ZelMathVector2D way = end - outline[outline.size() - 2]->point;
    // How many times the last step fits before the border. In an 800 x 600 picture, (300, 300) to
    // (400, 350) gives 4 in x and 5 in y; the smaller wins, and the new point is (800, 550).
    double reach = std::numeric_limits<double>::max();
    if (way.x != 0) reach = std::min(reach, (view.GetCorner(way.x > 0 ? 3 : 0)->point.x - end.x) / way.x);
    if (way.y != 0) reach = std::min(reach, (view.GetCorner(way.y > 0 ? 3 : 0)->point.y - end.y) / way.y);
    if (reach > 0 && reach < std::numeric_limits<double>::max())
        outline.push_back(
            ZelRef<Pixel>::Take(new ZelVisTriangle2DVertex(end.x + reach * way.x, end.y + reach * way.y)));
}

// Closes an outline that ends on the border of the picture along the border.
void AddFrustrumToPolygon3DOnFrustrum(std::vector<ZelRef<Pixel>>& outline, const View& view)
{
    enum Side { Left = 1, Right = 2, Top = 4, Bottom = 8 };
    const auto sidesOf = [&](const ZelMathPoint2D& p) {
        const ZelMathPoint2D &low = view.GetCorner(0)->point, &high = view.GetCorner(3)->point;
        const auto isNear = [](double a, double b) { return std::abs(a - b) <= 0.1; };
        return isNear(p.x, low.x) * Left | isNear(p.x, high.x) * Right | isNear(p.y, low.y) * Top |
               isNear(p.y, high.y) * Bottom;
    };
    const int first = sidesOf(outline.front()->point), last = sidesOf(outline.back()->point);
    // With both ends on one side the closing edge runs along the border already; with an end
    // inside the picture there is no border to follow.
    if (!first || !last || (first & last)) return;

    const auto add = [&](int side, int otherSide) {
        for (int i = 0; i < 4; ++i) {
            const int sides = sidesOf(view.GetCorner(i)->point);
            if (!(sides & side) || !(sides & otherSide)) continue;
            outline.push_back(ZelRef<Pixel>::Share(view.GetCorner(i)));
            return true;
        }
        return false;
    };
    if (add(last, first)) return; // neighbouring sides
    // Opposite sides need two corners. From the right side back to the left, the path is (width,
    // height), then (0, height); from top to bottom or back it goes along the left side.
    const int between = last & (Left | Right) ? Bottom : Left;
    add(last, between);
    add(first, between);
}

// A section seen from the side covers nothing, and yet the view begins in kept material on one side of it only. So the
// screen is split where the front plane cuts it.
void addFrontCaps(View& view, std::vector<Segment>& onFront, list<ZelVisTriangle2D>& triangles)
{
    ZelVisPolygon2D polygon(nullptr, 0);
    // Each chain has its own number in place of a section's, which keeps the caps of different
    // chains distinct.
    for (int ordinal = 1; !onFront.empty(); ++ordinal) {
        std::vector<ZelRef<Pixel>> outline;
        for (Vertex* vertex : ComputePolygon3DOnFrustrum(onFront))
            if (Pixel* const pixel = view.ProjectVertex3DOnViewpoint(vertex))
                outline.push_back(ZelRef<Pixel>::Share(pixel));
        if (outline.size() < 2) continue;
        // A closed loop begins and ends with the same 2D vertex. An open one is led to the border
        // at both ends, the reversal bringing its front to the back.
        if (outline.front().Get() != outline.back().Get()) {
            extendToBorder(outline, view);
            std::ranges::reverse(outline);
            extendToBorder(outline, view);
            AddFrustrumToPolygon3DOnFrustrum(outline, view);
        }

        std::vector<Pixel*> corners;
        for (const auto& pixel : outline) corners.push_back(pixel.Get());
        list<ZelVisTriangle2D> pieces;
        polygon.Set(corners.data(), int(corners.size()));
        polygon.GetTriangle2DList(pieces);
        for (int i = 0; i < pieces.Count(); ++i) {
            if (!pieces[i]->IsValid()) continue;
            pieces[i]->SetGeomAndSectionNum(frontCap, ordinal, 0);
            triangles.Append(pieces[i]);
            // The list's own reference, as the polygon is set anew for the next chain.
            pieces[i]->AddRef();
        }
    }
}
}

// Inputs

void ZelVisClipGeomScreenPartitionGenerator::EmptyClippingGeomList() { ZelVisReleaseAll(m_geometries); }

// No release here: the list was copied without taking references.
void ZelVisClipGeomScreenPartitionGenerator::EmptyTriangle3DFullZonesSurface() { m_triangles.Empty(); }

HRESULT ZelVisClipGeomScreenPartitionGenerator::SetClippingGeomList(const list<ZelVisClippingGeom>& geometries)
{
    ZelVisHoldAll(m_geometries, geometries);
    EmptyFullZones();
    return SetTetrahedronList({});
}

HRESULT ZelVisClipGeomScreenPartitionGenerator::SetTetrahedronList(const list<ZelVisTetrahedron>& tetrahedra)
{
    // Triangles and zones belong to the old cells, so they have to be set after this call.
    EmptyTriangle3DFullZonesSurface();
    EmptyFullZones();
    m_tetrahedra = tetrahedra;
    return S_OK;
}

HRESULT ZelVisClipGeomScreenPartitionGenerator::SetFullZones(const ZelRawCollint& fullZones)
{
    m_fullZones = fullZones;
    return S_OK;
}

HRESULT ZelVisClipGeomScreenPartitionGenerator::SetTriangle3DListForFullZones(const list<ZelVisTriangle3D>& triangles,
                                                                              const ZelRawCollint&)
{
    m_triangles = triangles;
    return S_OK;
}

// The road from sections to the screen

HRESULT ZelVisClipGeomScreenPartitionGenerator::GetScreenPartitioningTriangle2D(
    Zel3DViewpoint* viewpoint, Zel3DViewport* viewport, const Zel4x4Matrix& matrix, float width, float height,
    float density, float aspect, list<ZelVisTriangle2D>& partition)
{
    // Written as !(x > 0) so that a NaN size is refused too.
    if (!viewpoint || !viewport || !(width > 0) || !(height > 0) || !m_triangles.Count()) return E_FAIL;
    View view(*viewpoint, *viewport, matrix, width, height, density, aspect);
    if (!view.IsPlaced()) return E_FAIL;

    list<ZelVisTriangle3D> clipped;
    ComputeClippedTriangle3DListForFullZones(view, clipped);
    list<ZelVisTriangle2D> projected, cells;
    ComputeTriangle2DFromClippedTriangle3D(view, clipped, projected);
    ZelVisReleaseAll(clipped);

    // These are the corner objects that Project hands out, so a triangle reaching a corner of the
    // picture shares its vertex.
    const HRESULT result = ComputeTriangles2DOverlapping(projected, width, height, view.GetCorner(0), view.GetCorner(1),
                                                         view.GetCorner(2), view.GetCorner(3), cells);
    if (result < 0) return result;
    ComputeFrontClippingAttributForTriangle2DWithoutSection(view, cells);
    for (int i = 0; i < cells.Count(); ++i) partition.Append(cells[i]);
    return S_OK;
}

void ZelVisClipGeomScreenPartitionGenerator::ComputeClippedTriangle3DListForFullZones(
    const View& view, list<ZelVisTriangle3D>& triangles) const
{
    const Zel3DViewport& viewport = view.GetViewport();
    Cutter cutter(view);
    ZelVisPolygon3DFromTriangle polygon;
    const auto clip = [&](ZelVisTriangle3D& triangle) {
        ZelMathPointf corners[3];
        for (int i = 0; i < 3; ++i) {
            if (!triangle.GetVertex(i)) return;
            corners[i] = ZelMathPointf(triangle.GetVertex(i)->point);
        }
        if (std::ranges::all_of(corners, [&](const auto& p) { return viewport.IsInside(p.Data()); })) {
            triangles.Append(&triangle);
            triangle.AddRef();
            return;
        }
        // A positive distance is outside. Corners that are outside different planes don't settle
        // it; such a triangle goes on to the cutter, which may leave no pieces.
        for (int plane = 0; plane < viewport.GetPlaneCount(); ++plane)
            if (std::ranges::all_of(corners, [&](const auto& p) { return viewport.DistanceTo(plane, p.Data()) > 0; }))
                return;

        int added = 0;
        polygon.Init();
        polygon.AddTriangle(&triangle, added);
        // Front and back are left out, so a triangle that crosses the front plane stays whole
        // there.
        for (int plane = View::Left; plane < View::PlaneCount; ++plane) cutter.Cut(polygon, plane);
        list<ZelVisTriangle3D> pieces;
        polygon.GetTriangle3DList(pieces);
        ZelVisShareAll(pieces);
        for (int i = 0; i < pieces.Count(); ++i) {
            pieces[i]->SetGeomAndSectionNum(&triangle);
            triangles.Append(pieces[i]);
        }
    };

    for (int i = 0; i < m_triangles.Count(); ++i)
        if (m_triangles[i]) clip(*m_triangles[i]);
}

void ZelVisClipGeomScreenPartitionGenerator::ComputeTriangle2DFromClippedTriangle3D(
    View& view, const list<ZelVisTriangle3D>& clipped, list<ZelVisTriangle2D>& triangles) const
{
    Cutter cutter(view);
    ZelVisPolygon3DFromTriangle polygon;
    std::vector<Segment> onFront;
    for (int i = 0; i < clipped.Count(); ++i) {
        ZelRawCollint geometries, sections;
        clipped[i]->GetGeomAndSectionNum(geometries, sections);
        ZelVisTriangle2D* const triangle = view.ProjectTriangle3DOnViewpoint(*clipped[i]);
        // Only the first pair of numbers is passed on. The last argument is true when the section
        // is seen from behind or edge-on.
        if (geometries.Size()) triangle->SetGeomAndSectionNum(geometries[1], sections[1], !view.FacesEye(*clipped[i]));
        if (triangle->IsValid()) {
            triangles.Append(triangle);
            continue;
        }
        // Without a valid projection the triangle covers no pixels, but the line where it meets
        // the front plane can still divide kept from removed material, so that line is collected
        // for the caps.
        triangle->Release();
        int added = 0;
        polygon.Init();
        polygon.AddTriangle(clipped[i], added);
        const Segment met = cutter.Cut(polygon, View::Front);
        if (met[0] && met[1]) onFront.push_back(met);
    }
    addFrontCaps(view, onFront, triangles);
}

void ZelVisClipGeomScreenPartitionGenerator::ComputeFrontClippingAttributForTriangle2DWithoutSection(
    const View& view, const list<ZelVisTriangle2D>& partition) const
{
    struct Bare {
        ZelVisTriangle2D* cell;
        ZelMathPoint onFront;
    };
    std::vector<Bare> bare;
    for (int i = 0; i < partition.Count(); ++i) {
        ZelVisTriangle2D& cell = *partition[i];
        ZelRawCollint geometries, sections, facings;
        cell.GetGeomAndSectionNum(geometries, sections, facings);
        // Backwards, so that a removal doesn't shift the positions still to come: -1, 0, -1 loses
        // position 3, then position 1, and 0 remains.
        for (int k = geometries.Size(); k > 0; --k)
            if (geometries[k] == frontCap)
                for (ZelRawCollint* numbers : {&geometries, &sections, &facings}) numbers->RemovePosition(k);
        cell.SetGeomAndSectionNum(geometries, sections, facings);
        if (geometries.Size()) continue;
        const ZelMathPoint2D &a = cell.GetVertex(0)->point, &b = cell.GetVertex(1)->point,
                             &c = cell.GetVertex(2)->point;
        // One point speaks for the whole cell, which relies on the caps having split the screen
        // where an edge-on section meets the front plane.
        bare.push_back({&cell, view.LiftToFront({(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3})});
    }

    ZelMathPoint low, high;
    if (!bare.empty()) low = high = bare[0].onFront;
    for (const Bare& cell : bare)
        for (double ZelMathPoint::*axis : {&ZelMathPoint::x, &ZelMathPoint::y, &ZelMathPoint::z}) {
            low.*axis = std::min(low.*axis, cell.onFront.*axis);
            high.*axis = std::max(high.*axis, cell.onFront.*axis);
        }
    // A cheap rejection against the box around the points. The box isn't narrowed as points are
    // answered, so it still encloses those that remain.
    const auto misses = [&](const ZelVisTetrahedron& t) {
        const auto* const corners = t.GetVertices();
        for (double ZelMathPoint::*axis : {&ZelMathPoint::x, &ZelMathPoint::y, &ZelMathPoint::z})
            if (std::all_of(corners, corners + 4, [&](Vertex* v) { return v->point.*axis < low.*axis; }) ||
                std::all_of(corners, corners + 4, [&](Vertex* v) { return v->point.*axis > high.*axis; }))
                return true;
        return false;
    };
    for (int i = 0; i < m_tetrahedra.Count() && !bare.empty(); ++i) {
        const ZelVisTetrahedron* const t = m_tetrahedra[i];
        if (!t || misses(*t) || IsFlat(*t)) continue;
        // Answered cells leave the list, so the first tetrahedron that holds the point decides,
        // and the search ends once none is left.
        std::erase_if(bare, [&](const Bare& cell) {
            // IsFullTetrahedron leaves full at 1 when it fails, so a cell of unknown zone gets a
            // false attribute. A point in no tetrahedron leaves the attribute as it was.
            int inside = 0, full = 1;
            ComputeVertexInsideTetrahedra(cell.onFront, t, inside);
            if (!inside) return false;
            IsFullTetrahedron(t, full);
            cell.cell->SetFrontClippingAtt(!full);
            return true;
        });
    }
}
