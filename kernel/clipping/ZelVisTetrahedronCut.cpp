// How a section plane cuts a tetrahedron, and how neighbours come to share the cut points of an edge.
#include "kernel/clipping/ZelVisClippingGeom.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "platform/mathematics/ZelMathLine.h"

namespace {
// The first two are distances. The third is the square of 0.01, below which an edge is never cut,
// and the last is a fraction of the edge's length.
constexpr double onPlaneBand = 0.01, sideBand = 1.0, squaredUncutEdge = 1e-4, endOfEdge = 1e-13;

// The mark is put on the vertex itself, so all cells that share the corner see it.
void mark(const ZelVisPolyhedronVertex* vertex, int geometryNumber, int sectionNumber)
{
    const_cast<ZelVisPolyhedronVertex*>(vertex)->AddGeomAndSectionNum(geometryNumber, sectionNumber);
}

// Each corner must be more than 1 from the plane, and all on the same side: 2, 3, 1.5 and 0.5 fail
// because of the last.
bool isOnOneSide(const double (&distances)[4])
{
    int above = 0, below = 0;
    for (double distance : distances) above += distance > sideBand, below += distance < -sideBand;
    return above == 4 || below == 4;
}

// A corner ends three edges and may be reported by each, but counts once. A fourth corner isn't
// stored yet still raises the count, by which CutOtherEdges knows to fail.
void collect(int corner, int* onPlane, int& count)
{
    for (int i = 0; i < count; ++i)
        if (onPlane[i] == corner) return;
    if (count < 3) onPlane[count] = corner;
    ++count;
}
}

int ZelVisTetrahedron::IntersectWithPlane(const ZelVisClippingGeom* geometry, const ZelMathPlane& plane,
                                          int geometryNumber, int sectionNumber, ZelVisPolyhedronVertex** cutPoints,
                                          int* cutEdges, int* onPlane)
{
    if (!m_subdivision) return -1;
    // Edges count from 1 here, so 0 marks a free place; ComputeIntersectionPointWithEdge searches
    // all four.
    for (int i = 0; i < 4; ++i) cutPoints[i] = nullptr, cutEdges[i] = 0;

    if (geometry) {
        double d[4] = {};
        if (!geometry->IsTetrahedronIntersectingSection(sectionNumber, this, d[0], d[1], d[2], d[3]))
            return isOnOneSide(d) ? 0 : 6;
        MarkCorners(plane, geometryNumber, sectionNumber);
    }
    int marked = 0;
    for (const auto* corner : m_corners) marked += corner->IsInsideSection(geometryNumber, sectionNumber);
    // With all corners on the section there is nothing left to cut.
    if (marked == 4) return 5;

    // Cuts that neighbours have recorded come first, so a shared edge gets one vertex and not two
    // at the same place.
    int count = TakeRecordedCuts(cutPoints, cutEdges), onPlaneCount = 0;
    if (!CutOtherEdges(plane, geometryNumber, sectionNumber, count, cutPoints, cutEdges, onPlane, onPlaneCount))
        return -1;
    if (geometry && onPlaneCount == 0) {
        // Leaving here, before ShareCuts, keeps the points from the neighbours; those in cutPoints
        // still have to be released.
        const ZelVisPolyhedronVertex* points[] = {cutPoints[0], cutPoints[1], cutPoints[2], cutPoints[3]};
        if (!geometry->AreIntersectionPointsInsideSection(sectionNumber, points)) return 6;
    }
    ShareCuts(cutPoints, cutEdges);

    if (count == 0) return 0;
    // Three cuts part one corner from the other three, and four cuts part two from two. With a
    // corner on the plane two cuts are enough, and with two corners one cut. Any other mix is an
    // error.
    if (count == 3) return 1;
    if (count == 4) return 2;
    if (count == 2 && onPlaneCount == 1) return 3;
    return count == 1 && onPlaneCount == 2 ? 4 : -1;
}

int ZelVisTetrahedron::IntersectWithPlaneForLimitrophTetrahedron(const ZelVisClippingGeom* geometry,
                                                                 const ZelMathPlane& plane, int geometryNumber,
                                                                 int sectionNumber, ZelVisPolyhedronVertex** cutPoints,
                                                                 int* cutEdges, int* onPlane, int& computed)
{
    computed = 0;
    if (!m_subdivision) return -1;
    for (int i = 0; i < 4; ++i) cutPoints[i] = nullptr, cutEdges[i] = 0;

    if (geometry) {
        double d[4] = {};
        // Unlike IntersectWithPlane, this goes on when the section misses a cell near the plane,
        // since a neighbour's cut may still have to be followed.
        if (!geometry->IsTetrahedronIntersectingSection(sectionNumber, this, d[0], d[1], d[2], d[3]) && isOnOneSide(d))
            return 0;
        MarkCorners(plane, geometryNumber, sectionNumber);
    }
    int marked = 0;
    for (const auto* corner : m_corners) marked += corner->IsInsideSection(geometryNumber, sectionNumber);
    if (marked == 4) return 5;

    int count = TakeRecordedCuts(cutPoints, cutEdges);
    // No neighbour has cut an edge of this cell, so it stays whole.
    if (count == 0) return 0;
    if (count > 4) return -1;

    // Cuts that close: the corners off all cut edges stand for the corners on the plane.
    int cutsAt[4] = {}, most = 0, onPlaneCount = 0;
    // Counts the cut edges that meet at each corner. Edges 1, 2, 3 give 3, 1, 1, 1 and part corner
    // 0 from the rest. Edges 1 and 2 give 2, 1, 1, 0, which leaves corner 3 on the plane. Edges 1
    // and 6 share no corner, so `most` stays 1 and the cut doesn't close.
    for (int i = 0; i < count; ++i)
        for (int end : EdgeEnds[cutEdges[i] - 1]) most = ++cutsAt[end] > most ? cutsAt[end] : most;
    if (count == 4) return 2;
    if (count == 3 && most == 3) return 1;
    if (count == 1 || (count == 2 && most == 2)) {
        for (int i = 0; i < 4; ++i)
            if (!cutsAt[i]) collect(i, onPlane, onPlaneCount);
        return count == 1 ? 4 : 3;
    }

    // The others don't: this cell crosses the plane itself, and its neighbours learn of it.
    computed = 1;
    if (!CutOtherEdges(plane, geometryNumber, sectionNumber, count, cutPoints, cutEdges, onPlane, onPlaneCount))
        return -1;
    ShareCuts(cutPoints, cutEdges);
    // Only full sets of three or four cuts pass here; the mixes with corners on the plane give -1,
    // though the cuts have been shared by then.
    return count == 3 ? 1 : count == 4 ? 2 : -1;
}

int ZelVisTetrahedron::ComputeIntersectionPointWithEdge(int& count, const ZelVisPolyhedronVertex* a,
                                                        const ZelVisPolyhedronVertex* b,
                                                        ZelVisPolyhedronVertex** cutPoints, const ZelMathPlane& plane,
                                                        int* cutEdges, int edge, int sectionNumber,
                                                        int geometryNumber) const
{
    // The edge was cut before, by a neighbour or in this call, and its vertex is already in
    // cutPoints.
    for (int i = 0; i < 4; ++i)
        if (cutEdges[i] == edge) return 5;
    if (!a || !b) return 0;

    // What the marks on the two ends say by themselves, in the codes that this function returns.
    const int aIsOn = a->IsInsideSection(geometryNumber, sectionNumber),
              bIsOn = b->IsInsideSection(geometryNumber, sectionNumber),
              known = aIsOn && bIsOn ? 4
                      : aIsOn        ? 2
                      : bIsOn        ? 3
                                     : 0;
    // Too short an edge gets no cut point, only the answer of its marks.
    if (known == 4 || a->point.SquareDistanceTo(b->point) < squaredUncutEdge) return known;

    double t = 0, u = 0, v = 0;
    const ZelMathLine line(a->point, b->point);
    const int met = plane.Intersect(line, t, u, v, ZelGetDefaultTolerance().small);
    // The whole edge lies in the plane, so both ends are on it.
    if (met == 2) {
        mark(a, geometryNumber, sectionNumber);
        mark(b, geometryNumber, sectionNumber);
        return 4;
    }
    if (met != 1) return known;
    // `t` runs from 0 at a to 1 at b. A crossing at an end marks that corner instead of making a
    // second vertex on top of it, and the cell's later edges find the mark.
    if (std::abs(t) < endOfEdge) {
        mark(a, geometryNumber, sectionNumber);
        return bIsOn ? 4 : 2;
    }
    if (std::abs(t - 1) < endOfEdge) {
        mark(b, geometryNumber, sectionNumber);
        return aIsOn ? 4 : 3;
    }
    // An end that is marked already counts as the crossing, even where the computed point falls a
    // little way inside the edge. Values outside 0 to 1 meet the line beyond the edge.
    if (known || t < 0 || t > 1) return known;

    // The places are full, and a plane cuts at most four edges of a tetrahedron.
    if (count >= 4) return -1;
    auto* cut = new ZelVisPolyhedronVertex(line.EvalPoint(t));
    cut->SetCommunGeomAndSectionNum(a, b);
    cut->AddGeomAndSectionNum(geometryNumber, sectionNumber);
    cutPoints[count] = cut;
    // Point and edge share an index, which ShareCuts relies on.
    cutEdges[count++] = edge;
    return 1;
}

void ZelVisTetrahedron::UpdateNeighbourEdge(const ZelVisPolyhedronVertex** ends, ZelVisPolyhedronVertex* cut)
{
    // The cells around an edge form a ring, or a fan where the cube ends: both ways, until a cell knows the point.
    for (int face = 0; face < 4; ++face) {
        // Face i lacks only corner i, so the two faces across from the corners off the edge are
        // the ones that hold it; each starts a walk in its direction.
        if (m_corners[face] == ends[0] || m_corners[face] == ends[1]) continue;
        const ZelVisTetrahedron* from = this;
        ZelVisTetrahedron* cell = m_neighbours[face];
        // The edge may have another number in each cell, so it is looked up anew. The walk also
        // ends at a cell without a subdivision.
        for (int edge = 0; cell && cell->m_subdivision && cell->GetEdgeFromVertices(ends, edge) == S_OK;) {
            auto*& place = cell->m_subdivision->cuts[edge];
            // ShareCuts fills this cell's own place first, so a walk round a closed ring stops
            // when it comes back.
            if (place) break;
            // Each cell that records the point holds its own reference, given back by
            // Subdivision::Clear.
            cut->AddRef();
            place = cut;

            const auto& [p, q] = EdgeEnds[5 - edge]; // the opposite edge: the faces across from its ends hold this one
            // Goes out by the face it didn't come in by. For edge 0, corners 0 and 1, the opposite
            // edge is 5 - 0 = 5, corners 2 and 3, so the way leads through face 2 or 3.
            ZelVisTetrahedron* next = cell->m_neighbours[cell->m_neighbours[p] == from ? q : p];
            from = cell;
            cell = next;
        }
    }
}

ZelVisPolyhedronVertex* ZelVisTetrahedron::GetCutVertex(int edge) const
{
    // Numbered from 1, unlike the places; the caller gets no reference of its own.
    return m_subdivision && edge >= 1 && edge <= 6 ? m_subdivision->cuts[edge - 1] : nullptr;
}

// By the real distance: along a clip vector that isn't of unit length the band would be another.
void ZelVisTetrahedron::MarkCorners(const ZelMathPlane& plane, int geometryNumber, int sectionNumber)
{
    // Has to run before the edges are cut: a marked end keeps a cut point from being made right
    // beside the corner.
    for (auto* corner : m_corners)
        if (plane.DistanceTo(corner->point) < onPlaneBand) corner->AddGeomAndSectionNum(geometryNumber, sectionNumber);
}

// Answers 5 when there are more than the caller has room for.
int ZelVisTetrahedron::TakeRecordedCuts(ZelVisPolyhedronVertex** cutPoints, int* cutEdges) const
{
    int count = 0;
    for (int e = 0; e < 6; ++e) {
        auto* cut = m_subdivision->cuts[e];
        if (!cut) continue;
        // The four points taken so far stay in cutPoints with their references, for the caller to
        // release.
        if (count == 4) return 5;
        // This reference is the caller's, apart from the one that the subdivision keeps.
        cut->AddRef();
        cutPoints[count] = cut;
        cutEdges[count++] = e + 1;
    }
    return count;
}

bool ZelVisTetrahedron::CutOtherEdges(const ZelMathPlane& plane, int geometryNumber, int sectionNumber, int& count,
                                      ZelVisPolyhedronVertex** cutPoints, int* cutEdges, int* onPlane,
                                      int& onPlaneCount) const
{
    for (int e = 0; e < 6; ++e) {
        const auto& [a, b] = EdgeEnds[e];
        const int code = ComputeIntersectionPointWithEdge(count, m_corners[a], m_corners[b], cutPoints, plane, cutEdges,
                                                          e + 1, sectionNumber, geometryNumber);
        // Points made before the failure remain in cutPoints.
        if (code < 0) return false;
        if (code == 2 || code == 4) collect(a, onPlane, onPlaneCount);
        if (code == 3 || code == 4) collect(b, onPlane, onPlaneCount);
    }
    // Also catches the 5 that TakeRecordedCuts gives for too many cuts.
    return count <= 4 && onPlaneCount <= 3;
}

void ZelVisTetrahedron::ShareCuts(ZelVisPolyhedronVertex** cutPoints, const int* cutEdges)
{
    for (int i = 0; i < 4; ++i) {
        if (!cutEdges[i]) continue;
        auto*& place = m_subdivision->cuts[cutEdges[i] - 1];
        // A cut taken from the records is in its place already. It is still passed on, since cells
        // further round the edge may not have it.
        if (!place) {
            cutPoints[i]->AddRef();
            place = cutPoints[i];
        }
        const ZelVisPolyhedronVertex* ends[2];
        GetVerticesFromEdge(cutEdges[i] - 1, ends);
        UpdateNeighbourEdge(ends, place);
    }
}
