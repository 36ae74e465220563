#include "kernel/vertexbuffers/ZelViz3DEdge.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <new>

using namespace zel;

ZelViz3DEdge::ZelViz3DEdge(const unsigned int* indices, unsigned int count, unsigned int width,
                           unsigned int allocationMode)
{
    if (allocationMode == 0 && width == ZelIntIndices) {
        m_indices = IndexArray::Adopt(const_cast<unsigned int*>(indices), count);
        return;
    }
    void* room = m_indices.Allocate(indices ? count : 0, width, false);
    for (unsigned int i = 0; i < m_indices.GetCount(); ++i) ZelStoreIndex(room, i, width, indices[i]);
}

ZelViz3DEdge::ZelViz3DEdge(const void* indices, unsigned int count, unsigned int width, unsigned char packed,
                           unsigned int allocationMode, unsigned char, unsigned char)
    : m_indices(indices, count, width, packed & 1)
{
    if (allocationMode == 0) ::operator delete(const_cast<void*>(indices));
}

unsigned int* ZelViz3DEdge::GetOffsets() const
{
    const IndexList list = GetIndices();
    if (list.count == 0) return nullptr;
    return m_offsets.Get(list.count, [&](unsigned int* to) {
        for (unsigned int i = 0; i < list.count; ++i) to[i] = list.Offset(i);
    });
}

void ZelViz3DEdge::Empty()
{
    m_offsets.Clear();
    m_indices.Clear();
    ResetDLs();
}

unsigned int ZelViz3DEdge::Allocate(unsigned int count, void*& indices, unsigned int width, unsigned char packed)
{
    m_offsets.Clear();
    indices = m_indices.Allocate(count, width, packed & 1);
    return m_indices.GetAllocatedSize();
}

unsigned int ZelViz3DEdge::Allocate(unsigned int count, void*& indices, void*& indicesInFace2, unsigned int width,
                                    unsigned char packed)
{
    indicesInFace2 = nullptr;
    return Allocate(count, indices, width, packed);
}

HRESULT ZelViz3DEdge::ChangeIndices(const void* indices, unsigned int count, unsigned int width)
{
    m_offsets.Clear();
    m_indices = IndexArray(indices, count, width, IsPacked());
    return m_indices.GetCount() ? S_OK : E_FAIL;
}

// --- Width and form ---

unsigned int ZelViz3DEdge::GetMaxIndex() const { return m_indices.GetMax(); }

HRESULT ZelViz3DEdge::ConvertIndicesTo(unsigned int width, int check)
{
    if (check && width < m_indices.GetWidth() && ZelIndexWidthFor(GetMaxIndex()) > width) return E_FAIL;
    return m_indices.ConvertTo(width) ? S_OK : E_FAIL;
}

unsigned int ZelViz3DEdge::CompressIndices()
{
    ConvertIndicesTo(ZelIndexWidthFor(GetMaxIndex()), 0);
    return m_indices.GetWidth();
}

void ZelViz3DEdge::Unpack() { m_indices.Unpack(); }

HRESULT ZelViz3DEdge::ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated,
                                      ZelVizVertexBuffer*, int)
{
    tangents = nullptr;
    count = allocated = 0;
    return E_NOTIMPL;
}

void ZelViz3DEdge::Draw(ZelRender& render) { render.DrawZelViz3DEdge(this); }

int ZelViz3DEdge::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    ZelVizVertexBuffer* buffer = box->GetCurrentVertexBuffer();
    if (!buffer) return 0;
    const float* vertices = buffer->GetVertices();
    if (!vertices) return 1; // only the GPU has them

    const IndexList list = GetIndices();
    for (unsigned int i = 0; i < list.count; ++i) {
        if (list.Vertex(i) >= buffer->GetNumberOfVertices()) return 1; // damaged: whoever draws it looks closer
        const float* vertex = vertices + list.Offset(i);
        if (box->IsDrawable(vertex[0], vertex[1], vertex[2])) return 1;
    }
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    const float tolerance = 0.01f * (way ? std::min(way->scaling, 1.f) : 1); // in the finer unit, of vertices or scene
    return box->CheckPolylineVersusBox(vertices, int(list.count), 1, list.indices, int(list.width), int(list.factor),
                                       way, tolerance);
}

// --- Streaming: indices travel as vertex numbers, in the width of the streamer's vertex count ---

void ZelViz3DEdge::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagEdge);
    StreamIndices(streamer, GetIndices());
}

void ZelViz3DEdge::StreamIndices(ZelStreamer& streamer, const IndexList& list)
{
    streamer.WriteUInt(list.count);
    for (unsigned int i = 0; i < list.count; ++i) streamer.packc(int(list.Vertex(i)));
}

void ZelViz3DEdge::UnStream(ZelStreamer& streamer)
{
    unsigned int stored = 0;
    m_offsets.Clear();
    streamer.ReadUInt(stored);
    const int count = streamer.CheckIndexCount(stored);
    const bool packed = streamer.GetNarrowIndices();
    const unsigned int width = packed ? ComputePackedUnStreamIndexType(streamer) : unsigned(ZelIntIndices);
    void* room = m_indices.Allocate(unsigned(count), width, packed);
    if (room)
        ReadIndices(streamer, room, count, width, packed ? 1 : 3);
    else if (count > 0)
        streamer.SetCorrupted();       // what follows can't be found any more
    if (count == 1) m_indices.Clear(); // one point makes no edge
}
