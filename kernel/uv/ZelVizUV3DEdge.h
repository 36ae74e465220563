#pragma once

#include "kernel/uv/ZelUVGeometry.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "platform/framework/ZelRef.h"

class ZelVizUV3DFace;

// The edge between two faces, who may have vertices of their own: it then has a second list, which names the same
// points for the second face. Both lists have one width and one form.
class ZelVizUV3DEdge : public ZelViz3DEdge {
    ZEL_VIZ_KIND(ZelVizUV3DEdge, ZelVizMetaEdge)
    ZelVizUV3DEdge() = default;
    explicit ZelVizUV3DEdge(const ZelViz3DEdge& plain) : ZelViz3DEdge(plain) {}
    ZelVizUV3DEdge(const ZelVizUV3DEdge& other); // its own list serves both faces
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DEdge(*this); }

    unsigned int GetId() override { return m_id; }
    void SetId(unsigned int id) { m_id = id; }
    HRESULT SetAdjacentFaces(ZelVizUV3DFace* face1, ZelVizUV3DFace* face2); // not owned
    HRESULT GetAdjacentFaces(ZelViz3DFace*& face1, ZelViz3DFace*& face2) override;
    ZelVizUV3DFace* GetFace1() const { return m_faces[0]; }
    ZelVizUV3DFace* GetFace2() const { return m_faces[1]; }
    unsigned int GetRefinementLevel() const; // that of a face

    // Nothing for a face that isn't one of its two.
    void GetIndicesInFace(ZelVizUV3DFace* face, const void*& indices, unsigned int& count, unsigned int& width) const;
    const void* GetIndicesInFace2() const;           // null while its own list serves both
    zel::IndexList GetIndicesOnSide(int side) const; // 0 or 1, for edges at which a face meets itself
    HRESULT ChangeIndicesInFace2(const void* indices, unsigned int width); // as many as it has; copied
    void FreeIndicesInFace2() { m_indicesInFace2.Clear(); }

    using ZelViz3DEdge::Allocate;
    unsigned int Allocate(unsigned int count, void*& indices, void*& indicesInFace2, unsigned int width,
                          unsigned char packed) override;
    // What the first face sees; the second one keeps what it saw. E_FAIL for another number of points.
    HRESULT ChangeIndices(const void* indices, unsigned int count, unsigned int width) override;
    HRESULT ConvertIndicesTo(unsigned int width, int check) override;
    void Unpack() override;
    unsigned int GetMaxIndex() const override;

    virtual int HasExplicitTangents() { return 0; }

    void Draw(ZelRender& render) override;
    void Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;
    void UnStream(ZelStreamer& streamer) override;
    void Empty() override;

private:
    zel::IndexArray m_indicesInFace2;
    ZelVizUV3DFace* m_faces[2] = {};
    unsigned int m_id = 0;
};

// An edge on an exact curve, which gives its tangents.
class ZelVizUV3DCanonicalEdge : public ZelVizUV3DEdge {
    ZEL_VIZ_KIND(ZelVizUV3DCanonicalEdge, ZelVizMetaEdge)
    using ZelVizUV3DEdge::ZelVizUV3DEdge;
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DCanonicalEdge(*this); }

    void SetGeometry(ZelUVGeometry* geometry); // shared
    ZelUVGeometry* GetGeometry() override;     // with a reference for the caller
    HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, ZelVizVertexBuffer* buffer,
                            int allocate) override;
    virtual int IsCanonical() { return 1; }
    void Empty() override;

private:
    ZelRef<ZelUVGeometry> m_geometry;
};

// A straight edge.
class ZelVizUV3DLinearEdge : public ZelVizUV3DEdge {
public:
    using ZelVizUV3DEdge::ZelVizUV3DEdge;
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DLinearEdge(*this); }
    ZelUVGeometry* GetGeometry() override; // a new line, which says only that much
};
