#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DIndexedLineGPVBO.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/SurfacicRepGeometry.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelVizVertexBufferObjectTools.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <vector>

using namespace zel;

namespace {
// The vertices that an edge indexes: those of its first face. Null for an edge without a visible segment.
ZelVizVertexBuffer* GetVertexBuffer(const Zel3DEdgeGP& edge)
{
    Zel3DBoundingGP* face = edge.GetFirstFace();
    ZelVizVertexBuffer* buffer = face ? face->GetVertexBuffer() : nullptr;
    return buffer && buffer->GetVertices() && edge.GetVizEdge() && edge.GetSize() >= 2 ? buffer : nullptr;
}

unsigned int CountIndices(const Zel3DEdgeGP& edge)
{
    return GetVertexBuffer(edge) ? 2 * unsigned(edge.GetSize() - 1) : 0;
}
unsigned int CountIndices(const Zel3DLineGP& line)
{
    const auto count = unsigned(line.GetNumberOfPoints());
    if (count == 0 || !line.GetPoints()) return 0;
    if (line.GetLineType() == ZelLineSegments) return count & ~1u;
    return 2 * (line.GetLineType() == ZelLineOpen ? count - 1 : count);
}

// Separate segments, as pairs of indices.
class Segments {
public:
    explicit Segments(size_t indexCount) { m_indices.reserve(indexCount); }

    void Add(const Zel3DEdgeGP& edge, const ZelMathVectorf* outwards = nullptr) // of its points, in a solid
    {
        ZelVizVertexBuffer* buffer = GetVertexBuffer(edge);
        if (!buffer) return;
        const IndexList list = edge.GetVizEdge()->GetIndices();
        const auto add = [&](unsigned int i) {
            const float* const point = buffer->GetVertices() + 3 * size_t(list.Vertex(i));
            m_points.insert(m_points.end(), point, point + 3);
            if (outwards) m_outwards.push_back(MakeOutward(outwards[i]));
        };
        bool goesOn = false; // from the last point: dashes do, too
        for (unsigned int i = 0; i + 1 < list.count; ++i) {
            const bool isThere = std::max(list.Vertex(i), list.Vertex(i + 1)) < buffer->GetNumberOfVertices();
            if (isThere && !goesOn) add(i);
            goesOn = isThere;
            if (!isThere) continue;
            add(i + 1);
            const auto end = unsigned(m_points.size());
            m_indices.insert(m_indices.end(), {end - 6, end - 3});
        }
    }

    void Add(const std::vector<const Zel3DEdgeGP*>& edges, bool areOfSolid)
    {
        std::vector<ZelMathVectorf> outwards;
        if (areOfSolid) outwards = Zel3DEdgeGP::GetOutwards(edges);
        size_t point = 0;
        for (const Zel3DEdgeGP* edge : edges) {
            if (!edge) continue;
            Add(*edge, areOfSolid ? outwards.data() + point : nullptr);
            point += size_t(edge->GetSize());
        }
    }

    void Add(const Zel3DLineGP& line)
    {
        const unsigned int indexCount = CountIndices(line), pointCount = unsigned(line.GetNumberOfPoints());
        if (indexCount == 0) return;
        const auto first = unsigned(m_points.size());
        m_points.insert(m_points.end(), line.GetPoints(), line.GetPoints() + 3 * size_t(pointCount));
        for (unsigned int i = 0; i < indexCount; ++i) {
            const unsigned int point = line.GetLineType() == ZelLineSegments ? i : (i + 1) / 2 % pointCount;
            m_indices.push_back(first + 3 * point);
        }
    }

    Zel3DIndexedLineGPVBO* MakeLine() const // null without any, or without memory
    {
        if (m_indices.empty()) return nullptr;
        const ShortMemoryWatch watch;
        auto line = ZelRef<Zel3DIndexedLineGPVBO>::Take(
            new Zel3DIndexedLineGPVBO(m_points.data(), unsigned(m_points.size() / 3), unsigned(m_indices.size()),
                                      m_indices.data(), 0, ZelLineSegments, 1));
        line->SetOutwards(m_outwards);
        return watch.HasSeenAny() ? nullptr : line.Detach();
    }

private:
    std::vector<Outward> m_outwards;
    std::vector<float> m_points;
    std::vector<unsigned int> m_indices; // float offsets
};

template<class GP> Zel3DIndexedLineGPVBO* MergeBackwards(GP** gps, unsigned int count, unsigned int indexCount)
{
    if (!gps) return nullptr;
    Segments segments(indexCount);
    while (count-- > 0)
        if (gps[count]) segments.Add(*gps[count]);
    return segments.MakeLine();
}

// Calls visit with the primitive by its class. False for other classes.
template<class Visit> bool VisitWire(const ZelGraphicPrimitive& gp, Visit visit)
{
    if (gp.IsAKindOf(Zel3DEdgeGP::MetaObject()))
        visit(static_cast<const Zel3DEdgeGP&>(gp));
    else if (gp.IsAKindOf(Zel3DLineGP::MetaObject()))
        visit(static_cast<const Zel3DLineGP&>(gp));
    else
        return false;
    return true;
}

bool AreEqual(const ZelGraphicAttributeSet* a, const ZelGraphicAttributeSet* b) { return a && b ? *a == *b : a == b; }
}

unsigned int ZelVizVertexBufferObjectTools::AllowEdgesToRegroup(ZelGeomGPSet* set, unsigned char checkAttributes)
{
    if (!set || !set->GetGP(0)) return 0;
    const bool areEdges = set->GetGP(0)->IsAKindOf(Zel3DEdgeGP::MetaObject());
    unsigned int total = 0;
    for (int i = 0; i < set->GetCount(); ++i) {
        if (checkAttributes && !AreEqual(set->GetGAS(i), set->GetGAS(0))) return 0;
        const ZelGraphicPrimitive* gp = set->GetGP(i);
        if (!gp) continue;
        if (gp->IsAKindOf(Zel3DEdgeGP::MetaObject()) != areEdges) return 0;
        if (!VisitWire(*gp, [&](const auto& wire) { total += CountIndices(wire); })) return 0;
    }
    return total;
}

Zel3DIndexedLineGPVBO* ZelVizVertexBufferObjectTools::RegroupLines(ZelGeomGPSet* set, unsigned int indexCount,
                                                                   bool areOfSolid)
{
    if (!set) return nullptr;
    Segments segments(indexCount);
    std::vector<const Zel3DEdgeGP*> edges; // a set has either these or lines
    for (int i = 0; i < set->GetCount(); ++i) {
        const ZelGraphicPrimitive* const gp = set->GetGP(i);
        if (const auto* const line = dynamic_cast<const Zel3DLineGP*>(gp))
            segments.Add(*line);
        else
            edges.push_back(dynamic_cast<const Zel3DEdgeGP*>(gp));
    }
    segments.Add(edges, areOfSolid);
    return segments.MakeLine();
}

Zel3DIndexedLineGPVBO* ZelVizVertexBufferObjectTools::RegroupLines(SurfacicRepGeometry* geometry)
{
    if (!geometry) return nullptr;
    unsigned int total = 0;
    for (const Zel3DEdgeGP* edge : geometry->edges) total += edge ? CountIndices(*edge) : 0;
    Segments segments(total);
    segments.Add({geometry->edges.rbegin(), geometry->edges.rend()}, geometry->IsSolid());
    return segments.MakeLine();
}

Zel3DIndexedLineGPVBO* ZelVizVertexBufferObjectTools::RegroupLines(Zel3DLineGP** lines, unsigned int count,
                                                                   unsigned int indexCount)
{
    return MergeBackwards(lines, count, indexCount);
}

Zel3DIndexedLineGPVBO* ZelVizVertexBufferObjectTools::RegroupEdges(Zel3DEdgeGP** edges, unsigned int count,
                                                                   unsigned int indexCount)
{
    return MergeBackwards(edges, count, indexCount);
}
