#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

#include <span>
#include <utility>
#include <vector>

class Zel3DBoundingGP;
class ZelViz3DEdge;

// An edge between two faces, or of one. It owns a viz edge, whose indices go into the vertices of the first face. Edges
// of solids should name both faces: a section along the one that is missing would leave the edge behind.
class Zel3DEdgeGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DEdgeGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel3DEdgeGP, ZelVizMetaEdge)
    Zel3DEdgeGP();
    Zel3DEdgeGP(Zel3DBoundingGP* first, Zel3DBoundingGP* second, const int* offsets, int count); // copied
    ~Zel3DEdgeGP() override;

    // With indices of its own, between other faces that have the same vertices.
    virtual Zel3DEdgeGP* Clone(Zel3DBoundingGP* first, Zel3DBoundingGP* second) const;

    void Draw(ZelRender& render) override;
    virtual void DrawM(ZelRender& render, Zel3DEdgeGP** edges, int count, int first); // all of them, not itself
    int DetailCulling(ZelRender* render) override;

    // Frames read an edge through these.
    Zel3DBoundingGP* GetFirstFace() const { return m_first.Get(); }
    Zel3DBoundingGP* GetSecondFace() const { return m_second.Get(); }
    ZelViz3DEdge* GetVizEdge() const { return m_edge; }

    // For callers that take float offsets of four bytes.
    void Get(Zel3DBoundingGP** first, Zel3DBoundingGP** second, float** vertices, int** offsets, int* count);
    int GetSize() const; // points
    // Of each point of these edges, one edge after another: away from their solid, between all normals that their faces
    // have there; null where these aren't known. Each face is read once, however many of the edges it has.
    static std::vector<ZelMathVectorf> GetOutwards(std::span<const Zel3DEdgeGP* const> edges);

    // Streams don't carry the faces: whoever reads a rep joins them again. E_FAIL, and nothing changes, when the first
    // face doesn't have all the vertices.
    HRESULT SetFaces(Zel3DBoundingGP* first, Zel3DBoundingGP* second);
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override;
    void SetVizPrimitive(ZelVizPrimitive* edge, int copy) override;
    void ExchangeIndices(Zel3DEdgeGP& other) { std::swap(m_edge, other.m_edge); }

    virtual HRESULT GetCrvParams(float** parameters);
    virtual HRESULT GetTangents(float** tangents);
    virtual HRESULT SetTangents(float*, int /*copy*/) { return E_NOTIMPL; }

    void Empty() override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    static void Skip(ZelStreamer& streamer);

protected:
    void StreamRecord(ZelStreamer& streamer);                                                 // without a tag
    void CopyEdge(const Zel3DEdgeGP& other, Zel3DBoundingGP* first, Zel3DBoundingGP* second); // into a new one

private:
    void UnStreamOld(ZelStreamer& streamer);

    ZelRef<Zel3DBoundingGP> m_first, m_second;
    ZelViz3DEdge* m_edge = nullptr; // owned
};
