#pragma once

#include "kernel/uv/ZelUVGeometry.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "platform/framework/ZelRef.h"

#include <memory>
#include <optional>

// A face that renders can refine for their view, since it knows the edges around it.
class ZelVizUV3DFace : public ZelViz3DFace {
    ZEL_VIZ_KIND(ZelVizUV3DFace, ZelVizMetaFace)
    using ZelViz3DFace::ZelViz3DFace;
    ZelVizUV3DFace() = default;
    explicit ZelVizUV3DFace(const ZelViz3DFace& plain) : ZelViz3DFace(plain) {}
    ZelVizUV3DFace(const ZelVizUV3DFace& other); // without the edges
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DFace(*this); }

    unsigned int GetId() override { return m_id; }
    void SetId(unsigned int id) { m_id = id; }
    // Edges that others own. Whoever sets their number fills the array that GetBorderEdges answers; 0 changes nothing.
    void SetNumberOfEdges(unsigned int count);
    HRESULT GetBorderEdges(unsigned int& count, ZelViz3DEdge**& edges) override;
    unsigned int GetRefinementLevel() const { return m_refinementLevel; } // 0 to 7
    void SetRefinementLevel(unsigned int level) { m_refinementLevel = level & 7; }

    void Draw(ZelRender& render) override;
    void Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport) override;
    void Empty() override;

private:
    std::unique_ptr<ZelViz3DEdge*[]> m_edges;
    unsigned int m_refinementLevel : 3 = 0;
    unsigned int m_edgeCount : 29 = 0;
    unsigned int m_id = 0;
};

// It also knows its exact surface.
class ZelVizUV3DCanonicalFace : public ZelVizUV3DFace {
    ZEL_VIZ_KIND(ZelVizUV3DCanonicalFace, ZelVizMetaFace)
    ZelVizUV3DCanonicalFace() = default;
    explicit ZelVizUV3DCanonicalFace(const ZelViz3DFace& plain) : ZelVizUV3DFace(plain) {}
    ZelVizUV3DCanonicalFace(const unsigned int* triangles, unsigned int triangleCount, const unsigned int* strips,
                            unsigned int stripCount, const unsigned int* stripSizes, const unsigned int* fans,
                            unsigned int fanCount, const unsigned int* fanSizes, const float* normal,
                            ZelUVGeometry* geometry);
    ZelVizUV3DCanonicalFace(const void* triangles, unsigned int triangleCount, const void* strips,
                            unsigned int stripCount, const unsigned int* stripSizes, const void* fans,
                            unsigned int fanCount, const unsigned int* fanSizes, unsigned int width,
                            const float* normal, unsigned char packed, ZelUVGeometry* geometry);
    ZelVizPrimitive* Duplicate() override { return new ZelVizUV3DCanonicalFace(*this); }

    // Shared. A face with one normal for all of it lies in a plane: it only keeps where, and takes no other surface.
    void SetGeometry(ZelUVGeometry* geometry);
    ZelUVGeometry* GetGeometry() override; // with a reference for the caller
    void Empty() override;

private:
    ZelRef<ZelUVGeometry> m_geometry;
    std::optional<float> m_planeOffset;
};
