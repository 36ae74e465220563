#pragma once

#include "platform/framework/ZelRef.h"

#include <vector>

class Zel3DEdgeGP;
class Zel3DFaceGP;
class ZelGraphicPrimitive;
class ZelViz3DEdge;
class ZelViz3DFace;
class ZelVizPrimitive;
class ZelVizVertexBuffer;
enum ZelGeomType : int;

namespace zel {
// One tessellation of a rep on its way to or from a mesh refiner: a vertex buffer and the primitives that index it, by
// type. Null primitives are ignored; positions outside answer null.
template<class Primitive, class Face, class Edge> class RefinementLevelOf {
public:
    RefinementLevelOf();
    RefinementLevelOf(const RefinementLevelOf&) = delete;
    RefinementLevelOf& operator=(const RefinementLevelOf&) = delete;
    virtual ~RefinementLevelOf();

    void SetVertexBuffer(ZelVizVertexBuffer* buffer); // shared
    ZelVizVertexBuffer* GetVertexBuffer() const { return m_buffer.Get(); }

    void AddFace(Face* face);
    void AddEdge(Edge* edge);
    void AddPrimitive(ZelGeomType type, Primitive* primitive); // of faces and edges: as the two above
    unsigned int GetNbFaces() const;
    unsigned int GetNbEdges() const;
    unsigned int GetNbPrimitives(ZelGeomType type) const;
    Face* GetFace(unsigned int index) const;
    Edge* GetEdge(unsigned int index) const;
    Primitive* GetPrimitive(ZelGeomType type, unsigned int index) const;

protected:
    ZelRef<ZelVizVertexBuffer> m_buffer;
    static constexpr int TypeCount = 12;
    std::vector<Primitive*> m_primitives[TypeCount];
};
}
using ZelClassicLevel = zel::RefinementLevelOf<ZelGraphicPrimitive, Zel3DFaceGP, Zel3DEdgeGP>;
using ZelVizLevel = zel::RefinementLevelOf<ZelVizPrimitive, ZelViz3DFace, ZelViz3DEdge>;
extern template class zel::RefinementLevelOf<ZelGraphicPrimitive, Zel3DFaceGP, Zel3DEdgeGP>;
extern template class zel::RefinementLevelOf<ZelVizPrimitive, ZelViz3DFace, ZelViz3DEdge>;

// Of classic primitives, which it shares.
class ZelRefinementLevel : public ZelClassicLevel {
public:
    ~ZelRefinementLevel() override { Clear(); }
    void Clear();
};

// Of viz primitives, which stay with whoever owns them.
class ZelVizRefinementLevel : public ZelVizLevel {
public:
    void Clear(int destroy); // forgets buffer, faces and edges; 1: ends these two
};
