#include "kernel/vertexbuffers/ZelViz3DEdge.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <cstring>
#include <new>

// --- Storage ---

void* ZelViz3DEdge::MakeRoom(unsigned int count, unsigned int width)
{
    if (!FitsInline(count, width)) {
        m_array = count ? ::operator new(size_t(count) * ZelIndexSize(width), std::nothrow) : nullptr;
        if (!m_array) count = 0;
    }
    m_count = count;
    m_width = static_cast<unsigned char>(width);
    return count ? const_cast<void*>(GetData()) : nullptr;
}

void ZelViz3DEdge::FreeIndices()
{
    if (!IsInline()) ::operator delete(m_array);
    m_array = nullptr;
    m_count = 0;
}

ZelViz3DEdge::ZelViz3DEdge(const unsigned int* indices, unsigned int count, unsigned int width,
                           unsigned int allocationMode)
{
    if (allocationMode == 0 && width == ZelIntIndices) {
        m_array = const_cast<unsigned int*>(indices);
        m_count = indices ? count : 0;
        return;
    }
    void* room = MakeRoom(indices ? count : 0, width);
    for (unsigned int i = 0; i < m_count; ++i) ZelStoreIndex(room, i, width, indices[i]);
}

ZelViz3DEdge::ZelViz3DEdge(const void* indices, unsigned int count, unsigned int width, unsigned char packed,
                           unsigned int allocationMode, unsigned char, unsigned char)
{
    ZelViz3DEdge::ChangeIndices(indices, count, width);
    m_packed = packed & 1;
    if (allocationMode == 0) ::operator delete(const_cast<void*>(indices));
}

ZelViz3DEdge::ZelViz3DEdge(const ZelViz3DEdge& other) : ZelVizPrimitive(other), m_packed(other.m_packed)
{
    ZelViz3DEdge::ChangeIndices(other.GetData(), other.m_count, other.m_width);
}

ZelViz3DEdge::~ZelViz3DEdge() { FreeIndices(); }

void ZelViz3DEdge::Empty()
{
    FreeIndices();
    ResetDLs();
}

unsigned int ZelViz3DEdge::Allocate(unsigned int count, void*& indices, unsigned int width, unsigned char packed)
{
    FreeIndices();
    indices = MakeRoom(count, width);
    m_packed = packed & 1;
    return IsInline() ? 0 : m_count * ZelIndexSize(width);
}

unsigned int ZelViz3DEdge::Allocate(unsigned int count, void*& indices, void*& indicesInFace2, unsigned int width,
                                    unsigned char packed)
{
    indicesInFace2 = nullptr;
    return Allocate(count, indices, width, packed);
}

HRESULT ZelViz3DEdge::ChangeIndices(const void* indices, unsigned int count, unsigned int width)
{
    FreeIndices();
    if (!indices || count == 0) return E_FAIL;
    void* room = MakeRoom(count, width);
    if (!room) return E_FAIL;
    std::memcpy(room, indices, size_t(count) * ZelIndexSize(width));
    return S_OK;
}

// --- Width and form ---

unsigned int ZelViz3DEdge::GetMaxIndex() const
{
    unsigned int largest = 0;
    for (unsigned int i = 0; i < m_count; ++i) largest = std::max(largest, ZelLoadIndex(GetData(), i, m_width));
    return largest;
}

HRESULT ZelViz3DEdge::ConvertIndicesTo(unsigned int width, int check)
{
    if (width == m_width) return S_OK;
    if (check && width < m_width && ZelIndexWidthFor(GetMaxIndex()) > width) return E_FAIL;

    ZelViz3DEdge converted;
    void* room = converted.MakeRoom(m_count, width);
    if (m_count > 0 && !room) return E_FAIL;
    for (unsigned int i = 0; i < m_count; ++i) ZelStoreIndex(room, i, width, ZelLoadIndex(GetData(), i, m_width));
    std::swap(m_array, converted.m_array); // and with it the indices that lie inside
    std::swap(m_width, converted.m_width);
    std::swap(m_count, converted.m_count);
    return S_OK;
}

unsigned int ZelViz3DEdge::CompressIndices()
{
    ConvertIndicesTo(ZelIndexWidthFor(GetMaxIndex()), 0);
    return m_width;
}

void ZelViz3DEdge::Unpack()
{
    if (!m_packed) return;
    const unsigned int width = ZelIndexWidthFor(3 * GetMaxIndex());
    if (width > m_width && ConvertIndicesTo(width, 0) != S_OK) return;
    const ZelIndexList list = GetIndices();
    for (unsigned int i = 0; i < m_count; ++i)
        ZelStoreIndex(const_cast<void*>(list.indices), i, m_width, list.Offset(i));
    m_packed = false;
}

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

    const ZelIndexList list = GetIndices();
    for (unsigned int i = 0; i < list.count; ++i) {
        if (list.Vertex(i) >= buffer->GetNumberOfVertices()) return 1; // damaged: whoever draws it looks closer
        const float* vertex = vertices + list.Offset(i);
        if (box->IsDrawable(vertex[0], vertex[1], vertex[2])) return 1;
    }
    return box->CheckPolylineVersusBox(vertices, int(list.count), 1, list.indices, int(list.width), int(list.factor),
                                       nullptr, 0.01f);
}

// --- Streaming: indices travel as vertex numbers, in the width of the streamer's vertex count ---

void ZelViz3DEdge::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagEdge);
    const ZelIndexList list = GetIndices();
    streamer.WriteUInt(list.count);
    for (unsigned int i = 0; i < list.count; ++i) streamer.packc(int(list.Vertex(i)));
}

void ZelViz3DEdge::UnStream(ZelStreamer& streamer)
{
    FreeIndices();
    unsigned int stored = 0;
    streamer.ReadUInt(stored);
    const int count = streamer.CheckIndexCount(stored);
    m_packed = streamer.GetNarrowIndices();
    const unsigned int width = m_packed ? ComputePackedUnStreamIndexType(streamer) : unsigned(ZelIntIndices);
    void* room = MakeRoom(unsigned(count), width);
    if (room)
        ReadIndices(streamer, room, count, width, m_packed ? 1 : 3);
    else if (count > 0)
        streamer.SetCorrupted();     // what follows can't be found any more
    if (m_count == 1) FreeIndices(); // one point makes no edge
}
