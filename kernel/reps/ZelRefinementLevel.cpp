#include "kernel/reps/ZelRefinementLevel.h"

#include "kernel/core/ZelGeomType.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <type_traits>

using namespace zel;

#define LEVEL(Result) template<class Primitive, class Face, class Edge> Result RefinementLevelOf<Primitive, Face, Edge>

template<class Primitive, class Face, class Edge>
RefinementLevelOf<Primitive, Face, Edge>::RefinementLevelOf() = default;
template<class Primitive, class Face, class Edge>
RefinementLevelOf<Primitive, Face, Edge>::~RefinementLevelOf() = default;

LEVEL(void)::SetVertexBuffer(ZelVizVertexBuffer* buffer) { m_buffer = ZelRef<ZelVizVertexBuffer>::Share(buffer); }

LEVEL(void)::AddFace(Face* face) { AddPrimitive(ZelGeomFaces, face); }
LEVEL(void)::AddEdge(Edge* edge) { AddPrimitive(ZelGeomRepEdges, edge); }
LEVEL(void)::AddPrimitive(ZelGeomType type, Primitive* primitive)
{
    if (!primitive || type < 0 || type >= TypeCount) return;
    if constexpr (std::is_same_v<Primitive, ZelGraphicPrimitive>) primitive->AddRef();
    m_primitives[type].push_back(primitive);
}

LEVEL(unsigned int)::GetNbFaces() const { return GetNbPrimitives(ZelGeomFaces); }
LEVEL(unsigned int)::GetNbEdges() const { return GetNbPrimitives(ZelGeomRepEdges); }
LEVEL(unsigned int)::GetNbPrimitives(ZelGeomType type) const
{
    return type >= 0 && type < TypeCount ? static_cast<unsigned int>(m_primitives[type].size()) : 0;
}
LEVEL(Primitive*)::GetPrimitive(ZelGeomType type, unsigned int index) const
{
    return index < GetNbPrimitives(type) ? m_primitives[type][index] : nullptr;
}
LEVEL(Face*)::GetFace(unsigned int index) const { return static_cast<Face*>(GetPrimitive(ZelGeomFaces, index)); }
LEVEL(Edge*)::GetEdge(unsigned int index) const { return static_cast<Edge*>(GetPrimitive(ZelGeomRepEdges, index)); }
#undef LEVEL

template class zel::RefinementLevelOf<ZelGraphicPrimitive, Zel3DFaceGP, Zel3DEdgeGP>;
template class zel::RefinementLevelOf<ZelVizPrimitive, ZelViz3DFace, ZelViz3DEdge>;

void ZelRefinementLevel::Clear()
{
    m_buffer = {};
    for (std::vector<ZelGraphicPrimitive*>& primitives : m_primitives) {
        for (ZelGraphicPrimitive* primitive : primitives) primitive->Release();
        primitives.clear();
    }
}

void ZelVizRefinementLevel::Clear(int destroy)
{
    m_buffer = {};
    for (const ZelGeomType type : {ZelGeomFaces, ZelGeomRepEdges}) {
        for (ZelVizPrimitive* primitive : m_primitives[type])
            if (destroy) primitive->Destroy();
        m_primitives[type].clear();
    }
}
