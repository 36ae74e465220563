#include "kernel/uv/ZelVizUV3DEdge.h"

#include "kernel/render/ZelRender.h"
#include "kernel/uv/ZelUVLine.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>

using namespace zel;

ZelVizUV3DEdge::ZelVizUV3DEdge(const ZelVizUV3DEdge& other)
    : ZelViz3DEdge(other), m_faces{other.m_faces[0], other.m_faces[1]}, m_id(other.m_id)
{
}

// --- Faces ---

HRESULT ZelVizUV3DEdge::SetAdjacentFaces(ZelVizUV3DFace* face1, ZelVizUV3DFace* face2)
{
    m_faces[0] = face1;
    m_faces[1] = face2;
    return S_OK;
}

HRESULT ZelVizUV3DEdge::GetAdjacentFaces(ZelViz3DFace*& face1, ZelViz3DFace*& face2)
{
    face1 = m_faces[0];
    face2 = m_faces[1];
    return S_OK;
}

unsigned int ZelVizUV3DEdge::GetRefinementLevel() const
{
    const ZelVizUV3DFace* const face = m_faces[0] ? m_faces[0] : m_faces[1];
    return face ? face->GetRefinementLevel() : 0;
}

IndexList ZelVizUV3DEdge::GetIndicesOnSide(int side) const
{
    return side == 1 && m_indicesInFace2.GetCount() ? m_indicesInFace2.Get() : GetIndices();
}

void ZelVizUV3DEdge::GetIndicesInFace(ZelVizUV3DFace* face, const void*& indices, unsigned int& count,
                                      unsigned int& width) const
{
    IndexList list{nullptr, 0, 0};
    if (face && (face == m_faces[0] || face == m_faces[1])) list = GetIndicesOnSide(face == m_faces[0] ? 0 : 1);
    indices = list.indices;
    count = list.count;
    width = list.width;
}

const void* ZelVizUV3DEdge::GetIndicesInFace2() const
{
    return m_indicesInFace2.GetCount() ? m_indicesInFace2.Get().indices : nullptr;
}

// --- Indices ---

unsigned int ZelVizUV3DEdge::Allocate(unsigned int count, void*& indices, void*& indicesInFace2, unsigned int width,
                                      unsigned char packed)
{
    const unsigned int size = ZelViz3DEdge::Allocate(count, indices, width, packed);
    indicesInFace2 = m_indicesInFace2.Allocate(count, width, packed & 1);
    return size + m_indicesInFace2.GetAllocatedSize();
}

HRESULT ZelVizUV3DEdge::ChangeIndicesInFace2(const void* indices, unsigned int width)
{
    const unsigned int count = GetIndices().count;
    if (!indices || count == 0) return E_FAIL;
    IndexArray changed(indices, count, width, IsPacked());
    const unsigned int widest = std::max(GetIndices().width, ZelIndexWidthFor(changed.GetMax()));
    if (!changed.ConvertTo(widest) || ZelViz3DEdge::ConvertIndicesTo(widest, 0) != S_OK) return E_FAIL;
    m_indicesInFace2 = std::move(changed);
    return S_OK;
}

HRESULT ZelVizUV3DEdge::ChangeIndices(const void* indices, unsigned int count, unsigned int width)
{
    const IndexList own = GetIndices();
    if (m_faces[1] && own.count > 0 && m_indicesInFace2.GetCount() == 0) {
        if (count != own.count) return E_FAIL;
        m_indicesInFace2 = IndexArray(own.indices, own.count, own.width, IsPacked());
    }
    if (m_indicesInFace2.GetCount() == 0) return ZelViz3DEdge::ChangeIndices(indices, count, width);
    if (!indices || count != m_indicesInFace2.GetCount()) return E_FAIL;

    const unsigned int widest = std::max(width, ZelIndexWidthFor(m_indicesInFace2.GetMax()));
    const HRESULT result = ZelViz3DEdge::ChangeIndices(indices, count, width);
    return result == S_OK ? ConvertIndicesTo(widest, 0) : result;
}

unsigned int ZelVizUV3DEdge::GetMaxIndex() const
{
    return std::max(ZelViz3DEdge::GetMaxIndex(), m_indicesInFace2.GetMax());
}

HRESULT ZelVizUV3DEdge::ConvertIndicesTo(unsigned int width, int check)
{
    const HRESULT result = ZelViz3DEdge::ConvertIndicesTo(width, check); // asks for the largest index of both
    return result == S_OK && !m_indicesInFace2.ConvertTo(width) ? E_FAIL : result;
}

void ZelVizUV3DEdge::Unpack()
{
    if (!IsPacked()) return;
    const unsigned int width = std::max(GetIndices().width, ZelIndexWidthFor(3 * GetMaxIndex()));
    if (ConvertIndicesTo(width, 0) != S_OK) return;
    ZelViz3DEdge::Unpack();
    m_indicesInFace2.Unpack();
}

void ZelVizUV3DEdge::UnStream(ZelStreamer& streamer)
{
    FreeIndicesInFace2();
    ZelViz3DEdge::UnStream(streamer);
}

void ZelVizUV3DEdge::Empty()
{
    FreeIndicesInFace2();
    ZelViz3DEdge::Empty();
    SetAdjacentFaces(nullptr, nullptr);
}

void ZelVizUV3DEdge::Draw(ZelRender& render) { render.DrawZelVizUV3DEdge(this); }
void ZelVizUV3DEdge::Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    render.DrawZelVizUV3DEdge(this, viewpoint, viewport);
}

// --- Exact edges ---

void ZelVizUV3DCanonicalEdge::SetGeometry(ZelUVGeometry* geometry)
{
    m_geometry = ZelRef<ZelUVGeometry>::Share(geometry);
}

ZelUVGeometry* ZelVizUV3DCanonicalEdge::GetGeometry() { return ZelRef<ZelUVGeometry>(m_geometry).Detach(); }

HRESULT ZelVizUV3DCanonicalEdge::ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated,
                                                 ZelVizVertexBuffer* buffer, int allocate)
{
    const float* const points = buffer ? buffer->GetVertices() : nullptr;
    if (!m_geometry || !points) return E_FAIL;
    const IndexList list = GetIndices();
    for (unsigned int i = 0; i < list.count; ++i)
        if (list.Vertex(i) >= buffer->GetNumberOfVertices()) return E_FAIL;

    count = list.count;
    if (allocate) {
        tangents = new float[3 * size_t(count)];
        allocated = 1;
    }
    return m_geometry->ComputeTangents(list.width, IsPacked(), const_cast<void*>(list.indices), points, count,
                                       tangents);
}

void ZelVizUV3DCanonicalEdge::Empty()
{
    ZelVizUV3DEdge::Empty();
    m_geometry = {};
}

ZelUVGeometry* ZelVizUV3DLinearEdge::GetGeometry() { return new ZelUVLine; }
