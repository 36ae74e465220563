/*
 * Draws faces through the render's method for this kind, and lets a face carry the edges around it
 * and its exact surface. The surface is kept in one of two ways, as shared geometry or as a plane
 * offset, depending on whether the face has a single normal. That normal must therefore be in
 * place before SetGeometry runs.
 */
#include "kernel/uv/ZelVizUV3DFace.h"

#include "kernel/render/ZelRender.h"
#include "kernel/uv/ZelUVPlane.h"

// The copy starts at refinement level 0, whatever the level of the other face.
ZelVizUV3DFace::ZelVizUV3DFace(const ZelVizUV3DFace& other) : ZelViz3DFace(other), m_id(other.m_id) {}

void ZelVizUV3DFace::SetNumberOfEdges(unsigned int count)
{
    if (count == 0) return;
    // The entries are null until the caller fills them. An array that GetBorderEdges answered
    // earlier is freed here, so its pointer must not be kept.
    m_edges = std::make_unique<ZelViz3DEdge*[]>(count);
    m_edgeCount = count;
}

HRESULT ZelVizUV3DFace::GetBorderEdges(unsigned int& count, ZelViz3DEdge**& edges)
{
    count = m_edgeCount;
    edges = m_edges.get();
    return S_OK;
}

void ZelVizUV3DFace::Draw(ZelRender& render) { render.DrawZelVizUV3DFace(this); }
void ZelVizUV3DFace::Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    render.DrawZelVizUV3DFace(this, viewpoint, viewport);
}

void ZelVizUV3DFace::Empty()
{
    ZelViz3DFace::Empty();
    m_id = 0;
    m_edges.reset();
    m_edgeCount = 0;
}

// --- Exact surfaces ---

ZelVizUV3DCanonicalFace::ZelVizUV3DCanonicalFace(const unsigned int* triangles, unsigned int triangleCount,
                                                 const unsigned int* strips, unsigned int stripCount,
                                                 const unsigned int* stripSizes, const unsigned int* fans,
                                                 unsigned int fanCount, const unsigned int* fanSizes,
                                                 const float* normal, ZelUVGeometry* geometry)
    : ZelVizUV3DFace(triangles, triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes, normal)
{
    SetGeometry(geometry);
}

ZelVizUV3DCanonicalFace::ZelVizUV3DCanonicalFace(const void* triangles, unsigned int triangleCount, const void* strips,
                                                 unsigned int stripCount, const unsigned int* stripSizes,
                                                 const void* fans, unsigned int fanCount, const unsigned int* fanSizes,
                                                 unsigned int width, const float* normal, unsigned char packed,
                                                 ZelUVGeometry* geometry)
    : ZelVizUV3DFace(triangles, triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes, width, normal,
                     packed)
{
    SetGeometry(geometry);
}

void ZelVizUV3DCanonicalFace::SetGeometry(ZelUVGeometry* geometry)
{
    m_planeOffset.reset();
    if (!GetParts().normal) {
        m_geometry = ZelRef<ZelUVGeometry>::Share(geometry);
        return;
    }
    // With one normal, only the fourth number of the plane equation is stored. For normal (0, 0,
    // 1) and equation (0, 0, 1, -5) that is -5, and GetGeometry joins both into a new plane.
    // Without a plane to ask, no offset remains and GetGeometry answers null.
    m_geometry = {};
    if (const auto plane = ZelRef<ZelUVPlane>::Take(geometry ? geometry->GetPlane() : nullptr))
        m_planeOffset = plane->GetPlaneEquation()[3];
}

ZelUVGeometry* ZelVizUV3DCanonicalFace::GetGeometry()
{
    const float* const normal = GetParts().normal;
    // The copied ZelRef adds a reference and Detach hands it to the caller, so the face keeps its
    // own.
    if (!normal) return ZelRef<ZelUVGeometry>(m_geometry).Detach();
    if (!m_planeOffset) return nullptr;
    const float plane[] = {normal[0], normal[1], normal[2], *m_planeOffset};
    return new ZelUVPlane(plane);
}

void ZelVizUV3DCanonicalFace::Empty()
{
    m_geometry = {};
    m_planeOffset.reset();
    ZelVizUV3DFace::Empty();
}
