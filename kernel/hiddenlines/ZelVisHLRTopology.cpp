/*
 * Keeps the links between points, tessel edges and edges consistent while pieces that coincide are
 * united and chains are joined. Points list the tessel edges that end at them, and each tessel
 * edge names the edge it belongs to; the walk from one edge to the next goes through these two
 * links. Neighbours are recognised by pointer, so pieces that touch must share the same point
 * object. MergeInternalEdges works on a whole body and deletes the edges that were absorbed only
 * after the faces have let go of them.
 */
#include "kernel/hiddenlines/ZelVisHLRTopology.h"

// --- Points and tessel edges ---

void ZelVisHLRPoint::AddTesselEdge(ZelVisHLRTesselEdge* edge)
{
    m_tesselEdges.Append(edge);
    IncRef();
}

int ZelVisHLRPoint::GetNumberOfEdges() const
{
    // Tessel edges are counted, not edges: one edge that runs through the point counts twice,
    // while one that ends there counts once.
    int count = 0;
    for (int i = 0; i < m_tesselEdges.Count(); ++i) count += m_tesselEdges[i]->GetEdge() != nullptr;
    return count;
}

void ZelVisHLRTesselEdge::ReplacePoint(ZelVisHLRPoint* old, ZelVisHLRPoint* point)
{
    for (ZelVisHLRPoint*& end : m_points) {
        if (!end || end != old) continue;
        // Only the old point's count is changed here. The caller enters this tessel edge at the
        // new point with AddTesselEdge, which adds the reference.
        old->DecreaseRef();
        end = point;
    }
}

bool ZelVisHLRTesselEdge::HasSameCoordinates(const ZelVisHLRTesselEdge& other) const
{
    const auto same = [](const ZelVisHLRPoint* a, const ZelVisHLRPoint* b) {
        return a && b && static_cast<const ZelMathPointf&>(*a) == *b;
    };
    return (same(m_points[0], other.m_points[0]) && same(m_points[1], other.m_points[1])) ||
           (same(m_points[0], other.m_points[1]) && same(m_points[1], other.m_points[0]));
}

void ZelVisHLRTriangle::ReplaceTesselEdge(unsigned int slot, ZelVisHLRTesselEdge* edge)
{
    if (slot < 1 || slot > 3 || !edge || !m_edges[slot - 1]) return;
    ZelVisHLRTesselEdge& old = *m_edges[slot - 1];
    ZelVisHLRPoint *const first = old.GetPoint1(), *const second = old.GetPoint2();
    // The two tessel edges may run in opposite directions, so the coordinates of the first point
    // decide which ends belong together.
    const bool isAligned = first && edge->GetPoint1() && static_cast<ZelMathPointf&>(*edge->GetPoint1()) == *first;
    const auto move = [&old](ZelVisHLRPoint* from, ZelVisHLRPoint* to) {
        if (!from || !to || from == to) return;
        // The old tessel edge leaves the list first, so that the loop doesn't move it along; it
        // keeps its own points. All others that end at `from` are redirected to `to`, which unites
        // the two points for the neighbours as well.
        from->GetTesselEdges()->Remove(&old);
        while (const int count = from->GetTesselEdges()->Count()) {
            ZelVisHLRTesselEdge* const other = from->GetTesselEdges()->RemoveAt(count - 1);
            other->ReplacePoint(from, to);
            to->AddTesselEdge(other);
        }
    };
    move(first, isAligned ? edge->GetPoint1() : edge->GetPoint2());
    move(second, isAligned ? edge->GetPoint2() : edge->GetPoint1());
    m_edges[slot - 1] = edge;
}

// --- Edges ---

ZelVisHLRPoint* ZelVisHLREdge::GetEnd(int last, int before) const
{
    // The free end of a chain is the point that its outermost tessel edge doesn't share with the
    // neighbour. For the segments 1-2 and 3-2 the ends are 1 and 3, whichever way each segment
    // runs.
    const ZelVisHLRTesselEdge* const end = m_tesselEdges[last];
    if (!end) return nullptr;
    const ZelVisHLRTesselEdge* const neighbour = m_tesselEdges[before];
    // A single tessel edge has no neighbour. GetPoint1 asks with (0, 1) and gets its first point,
    // GetPoint2 with (0, -1) and gets its second.
    if (!neighbour) return last == 0 && before == 1 ? end->GetPoint1() : end->GetPoint2();
    const bool isInside = end->GetPoint1() == neighbour->GetPoint1() || end->GetPoint1() == neighbour->GetPoint2();
    return isInside ? end->GetPoint2() : end->GetPoint1();
}

ZelVisHLREdge* ZelVisHLREdge::GetNextEdge(ZelVisHLRPoint* point) const
{
    ZelVisHLREdge* next = nullptr;
    for (int i = 0; point && i < point->GetTesselEdges()->Count(); ++i) {
        ZelVisHLREdge* const edge = (*point->GetTesselEdges())[i]->GetEdge();
        if (!edge || edge == this) continue;
        // A second find makes the way on ambiguous, even if it is the same edge again, which
        // happens when that edge has two tessel edges here.
        if (next) return nullptr;
        next = edge;
    }
    return next;
}

int ZelVisHLREdge::MergeNextEdge(ZelVisHLRPoint*& point)
{
    while (point) {
        // The end that stays put is remembered before anything is appended, because the ends are
        // worked out anew from the tessel edges.
        ZelVisHLRPoint* const far = GetPoint1() == point ? GetPoint2() : GetPoint1();
        ZelVisHLREdge* const next = GetNextEdge(point);
        if (!next || next->IsGeometryEdge()) return 0;
        // It is only marked: the body and its faces still hold pointers to it, and
        // MergeInternalEdges deletes it later.
        next->SetMerged();
        for (int i = 0; i < next->m_tesselEdges.Count(); ++i) {
            AddTesselEdge(next->m_tesselEdges[i]);
            // Once its tessel edges name this edge, GetNextEdge no longer finds the absorbed one,
            // and the walk can go on.
            next->m_tesselEdges[i]->SetEdge(this);
        }
        point = GetPoint1() == far ? GetPoint2() : GetPoint1();
    }
    return -1;
}

// --- Faces and bodies ---

void ZelVisHLRFace::AddEdge(ZelVisHLREdge* edge)
{
    if (edge && m_edges.Locate(edge) < 0) m_edges.Append(edge);
}

void ZelVisHLRBody::MergeInternalEdges()
{
    constexpr int passing = 2; // that many edges at a point go on
    for (int i = 0; i < m_edges.Count(); ++i) {
        ZelVisHLREdge& edge = *m_edges[i];
        if (edge.IsMerged() || edge.IsGeometryEdge()) continue;
        ZelVisHLRPoint *first = edge.GetPoint1(), *second = edge.GetPoint2();
        if (!first || !second) continue;
        const int atFirst = first->GetNumberOfEdges(), atSecond = second->GetNumberOfEdges();
        // Joining starts only at an edge with a branching point at one end and a plain passage at
        // the other. Of three edges in a row between two branching points, the first takes both
        // others, which are then skipped as merged. A closed ring without a branching point stays
        // as it is.
        if (atFirst > passing && atSecond == passing)
            edge.MergeNextEdge(second);
        else if (atSecond > passing && atFirst == passing)
            edge.MergeNextEdge(first);
    }

    const auto getOthers = [](const list<ZelVisHLREdge>& edges) {
        list<ZelVisHLREdge> others;
        for (int i = 0; i < edges.Count(); ++i)
            if (!edges[i]->IsMerged()) others.Append(edges[i]);
        return others;
    };
    // The faces don't own their edges, so they must drop the merged ones before these are deleted.
    for (int i = 0; i < m_faces.Count(); ++i) m_faces[i]->SetEdges(getOthers(*m_faces[i]->GetEdges()));
    const list<ZelVisHLREdge> kept = getOthers(m_edges);
    for (int i = 0; i < m_edges.Count(); ++i)
        if (m_edges[i]->IsMerged()) delete m_edges[i];
    // Assigning through the base class swaps the pointers without deleting anything; OwningList
    // itself forbids copying.
    static_cast<list<ZelVisHLREdge>&>(m_edges) = kept;
}
