#include "kernel/vertexbuffers/ZelViz3DFace.h"

#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelError.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

using namespace zel;

namespace {
unsigned int SumSizes(const unsigned int* sizes, unsigned int count)
{
    unsigned int sum = 0;
    for (unsigned int i = 0; i < count; ++i) sum += sizes[i];
    return sum;
}

// Calls visit(array, count) for the triangle, strip and fan indices.
template<class Visit> void ForEachArray(const ZelViz3DFace::Parts& parts, Visit visit)
{
    visit(parts.triangles, 3 * size_t(parts.triangleCount));
    visit(parts.strips, size_t(SumSizes(parts.stripSizes, parts.stripCount)));
    visit(parts.fans, size_t(SumSizes(parts.fanSizes, parts.fanCount)));
}
}

// --- The block ---

uint32_t* ZelViz3DFace::NewBlock(const Counts& counts, bool hasNormal, unsigned int width, bool packed, Places& places)
{
    const size_t indexSize = ZelIndexSize(width);
    size_t words = 1 + (hasNormal ? 3 : 0);
    if (counts.triangles) words += 1;
    if (counts.strips) words += 1 + size_t(counts.strips);
    if (counts.fans) words += 1 + size_t(counts.fans);
    places.blockSize = words * sizeof(uint32_t) + counts.Indices() * indexSize;
    auto* block = static_cast<uint32_t*>(std::malloc(places.blockSize));
    if (!block) ZelResourceError().Throw(__FILE__, __LINE__);

    uint32_t* word = block + 1;
    uint32_t flags = width == ZelByteIndices ? ByteWidth : width == ZelShortIndices ? ShortWidth : IntWidth;
    if (packed) flags |= Packed;
    if (hasNormal) flags |= HasNormal, places.normal = reinterpret_cast<float*>(word), word += 3;
    if (counts.triangles) flags |= HasTriangles, *word++ = counts.triangles;
    if (counts.strips) flags |= HasStrips, *word++ = counts.strips;
    if (counts.fans) flags |= HasFans, *word++ = counts.fans;
    if (counts.strips) places.stripSizes = word, word += counts.strips;
    if (counts.fans) places.fanSizes = word, word += counts.fans;
    *block = flags;

    char* indices = reinterpret_cast<char*>(word);
    if (counts.triangles) places.triangles = indices, indices += 3 * size_t(counts.triangles) * indexSize;
    if (counts.strips) places.strips = indices, indices += counts.stripIndices * indexSize;
    if (counts.fans) places.fans = indices;
    return block;
}

ZelViz3DFace::Parts ZelViz3DFace::GetParts() const
{
    Parts parts;
    if (!m_block) return parts;
    const uint32_t* word = m_block;
    const uint32_t flags = *word++;
    if (flags & HasNormal) parts.normal = reinterpret_cast<const float*>(word), word += 3;
    if (flags & HasTriangles) parts.triangleCount = *word++;
    if (flags & HasStrips) parts.stripCount = *word++;
    if (flags & HasFans) parts.fanCount = *word++;
    if (flags & HasStrips) parts.stripSizes = word, word += parts.stripCount;
    if (flags & HasFans) parts.fanSizes = word, word += parts.fanCount;

    parts.width = flags & ByteWidth ? ZelByteIndices : flags & ShortWidth ? ZelShortIndices : ZelIntIndices;
    parts.factor = flags & Packed ? 3 : 1;
    const size_t size = ZelIndexSize(parts.width);
    const char* indices = reinterpret_cast<const char*>(word);
    if (flags & HasTriangles) parts.triangles = indices, indices += 3 * size_t(parts.triangleCount) * size;
    if (flags & HasStrips) parts.strips = indices;
    if (flags & HasFans) parts.fans = indices + SumSizes(parts.stripSizes, parts.stripCount) * size;
    return parts;
}

ZelViz3DFace::Parts ZelViz3DFace::GetPlainParts() const
{
    Parts parts = GetParts();
    if (!m_block || (parts.width == ZelIntIndices && parts.factor == 1)) return parts;
    const Counts counts = CountParts(parts);
    const unsigned int* offsets = m_offsets.Get(counts.Indices(), [&](unsigned int* to) {
        ForEachArray(parts, [&](const void* indices, size_t count) {
            for (size_t i = 0; i < count; ++i) *to++ = parts.Offset(indices, i);
        });
    });
    if (parts.triangles) parts.triangles = offsets;
    if (parts.strips) parts.strips = offsets + 3 * size_t(counts.triangles);
    if (parts.fans) parts.fans = offsets + 3 * size_t(counts.triangles) + counts.stripIndices;
    parts.width = ZelIntIndices;
    parts.factor = 1;
    return parts;
}

std::shared_ptr<const BoxPyramid> ZelViz3DFace::GetRuns(ZelVizVertexBuffer& buffer) const
{
    return CountTriangles() >= TriangleRuns::Worthwhile ? m_runs.Get(*this, buffer) : nullptr;
}

ZelViz3DFace::Counts ZelViz3DFace::CountParts(const Parts& parts)
{
    return {parts.triangleCount, parts.stripCount, parts.fanCount, SumSizes(parts.stripSizes, parts.stripCount),
            SumSizes(parts.fanSizes, parts.fanCount)};
}

void ZelViz3DFace::Build(const void* triangles, const void* strips, const unsigned int* stripSizes, const void* fans,
                         const unsigned int* fanSizes, const float* normal, const Counts& counts, unsigned int width,
                         bool packed)
{
    Places to;
    m_block = NewBlock(counts, normal != nullptr, width, packed, to);
    const size_t size = ZelIndexSize(width);
    auto copy = [](void* target, const void* source, size_t bytes) {
        if (target && bytes) std::memcpy(target, source, bytes);
    };
    copy(to.normal, normal, 3 * sizeof(float));
    copy(to.stripSizes, stripSizes, counts.strips * sizeof(uint32_t));
    copy(to.fanSizes, fanSizes, counts.fans * sizeof(uint32_t));
    copy(to.triangles, triangles, 3 * size_t(counts.triangles) * size);
    copy(to.strips, strips, counts.stripIndices * size);
    copy(to.fans, fans, counts.fanIndices * size);
}

unsigned int ZelViz3DFace::Allocate(unsigned int triangleCount, void*& triangles, unsigned int stripCount,
                                    unsigned int stripIndexCount, unsigned int*& stripSizes, void*& strips,
                                    unsigned int fanCount, unsigned int fanIndexCount, unsigned int*& fanSizes,
                                    void*& fans, unsigned char hasNormal, float*& normal, unsigned int width,
                                    unsigned char packed, unsigned char)
{
    Empty();
    Places places;
    const Counts counts{triangleCount, stripCount, fanCount, stripIndexCount, fanIndexCount};
    m_block = NewBlock(counts, hasNormal, width, packed, places);
    triangles = places.triangles;
    stripSizes = places.stripSizes;
    strips = places.strips;
    fanSizes = places.fanSizes;
    fans = places.fans;
    normal = places.normal;
    return unsigned(places.blockSize);
}

// --- Life ---

ZelViz3DFace::ZelViz3DFace(const unsigned int* triangles, unsigned int triangleCount, const unsigned int* strips,
                           unsigned int stripCount, const unsigned int* stripSizes, const unsigned int* fans,
                           unsigned int fanCount, const unsigned int* fanSizes, const float* normal)
    : ZelViz3DFace(triangles, triangleCount, strips, stripCount, stripSizes, fans, fanCount, fanSizes, ZelIntIndices,
                   normal, 0)
{
}

ZelViz3DFace::ZelViz3DFace(const void* triangles, unsigned int triangleCount, const void* strips,
                           unsigned int stripCount, const unsigned int* stripSizes, const void* fans,
                           unsigned int fanCount, const unsigned int* fanSizes, unsigned int width, const float* normal,
                           unsigned char packed)
{
    const Counts counts{triangleCount, stripCount, fanCount, SumSizes(stripSizes, stripCount),
                        SumSizes(fanSizes, fanCount)};
    Build(triangles, strips, stripSizes, fans, fanSizes, normal, counts, width, packed);
}

ZelViz3DFace::ZelViz3DFace(const ZelViz3DFace& other) : ZelVizPrimitive(other)
{
    if (!other.m_block) return;
    const Parts parts = other.GetParts();
    Build(parts.triangles, parts.strips, parts.stripSizes, parts.fans, parts.fanSizes, parts.normal, CountParts(parts),
          parts.width, other.IsPacked());
}

ZelViz3DFace::~ZelViz3DFace() { std::free(m_block); }

void ZelViz3DFace::Empty()
{
    m_offsets.Clear();
    VerticesChanged();
    std::free(m_block);
    m_block = nullptr;
}

void ZelViz3DFace::Draw(ZelRender& render) { render.DrawZelViz3DFace(this); }

int ZelViz3DFace::DetailCulling(ZelRender* render)
{
    ZelRepRender* box = ZelRepRender::GetBoxRender(render);
    if (!box) return render != nullptr;
    ZelVizVertexBuffer* buffer = box->GetCurrentVertexBuffer();
    if (!buffer) return 0;
    const float* vertices = buffer->GetVertices();
    if (!vertices) return 1; // only the GPU has them

    const unsigned int floats = 3 * buffer->GetNumberOfVertices();
    Zel4x4Matrix* const way = box->GetWayIntoBox();
    bool isInBox = false;
    ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        if (isInBox || std::max({a, b, c}) >= floats) return; // triangles of damaged faces aren't drawn
        float triangle[9];
        int corner = 0;
        for (const unsigned int offset : {a, b, c}) {
            const float* vertex = vertices + offset;
            isInBox = isInBox || box->IsDrawable(vertex[0], vertex[1], vertex[2]);
            std::copy_n(vertex, 3, triangle + 3 * corner++);
        }
        isInBox = isInBox || box->CheckTriangleVersusBox(triangle, way, 0);
    });
    return isInBox;
}

// --- Indices ---

void ZelViz3DFace::Get(void*& triangles, unsigned int& triangleCount, void*& strips, unsigned int& stripCount,
                       unsigned int*& stripSizes, void*& fans, unsigned int& fanCount, unsigned int*& fanSizes,
                       unsigned int& width, int unpack)
{
    if (unpack) Unpack();
    IndicesChanged();
    const Parts parts = GetParts();
    triangles = const_cast<void*>(parts.triangles);
    triangleCount = parts.triangleCount;
    strips = const_cast<void*>(parts.strips);
    stripCount = parts.stripCount;
    stripSizes = const_cast<unsigned int*>(parts.stripSizes);
    fans = const_cast<void*>(parts.fans);
    fanCount = parts.fanCount;
    fanSizes = const_cast<unsigned int*>(parts.fanSizes);
    width = parts.width;
}

size_t ZelViz3DFace::CountTriangles() const
{
    const Parts parts = GetParts();
    size_t count = parts.triangleCount;
    for (unsigned int s = 0; s < parts.stripCount; ++s) count += std::max(parts.stripSizes[s], 2u) - 2;
    for (unsigned int f = 0; f < parts.fanCount; ++f) count += std::max(parts.fanSizes[f], 2u) - 2;
    return count;
}

void ZelViz3DFace::GetIndicesRange(unsigned int& min, unsigned int& max) const
{
    const Parts parts = GetParts();
    unsigned int low = ~0u, high = 0;
    ForEachArray(parts, [&](const void* indices, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            const unsigned int offset = parts.Offset(indices, i);
            low = std::min(low, offset);
            high = std::max(high, offset);
        }
    });
    min = low == ~0u ? 0 : low / 3;
    max = high / 3;
}

unsigned int ZelViz3DFace::GetMinIndex() const
{
    unsigned int min, max;
    GetIndicesRange(min, max);
    return min;
}

unsigned int ZelViz3DFace::GetMaxIndex() const
{
    unsigned int min, max;
    GetIndicesRange(min, max);
    return max;
}

unsigned int ZelViz3DFace::GetLargestStored() const { return IsPacked() ? GetMaxIndex() : 3 * GetMaxIndex(); }

HRESULT ZelViz3DFace::ConvertIndicesTo(unsigned int width, int check)
{
    IndicesChanged();
    const Parts from = GetParts();
    if (width == from.width) return S_OK;
    if (check && width < from.width && ZelIndexWidthFor(GetLargestStored()) > width) return E_FAIL;

    const Counts counts = CountParts(from);
    Places to;
    uint32_t* block = NewBlock(counts, from.normal != nullptr, width, IsPacked(), to);
    if (from.normal) std::copy_n(from.normal, 3, to.normal);
    if (from.stripSizes) std::copy_n(from.stripSizes, counts.strips, to.stripSizes);
    if (from.fanSizes) std::copy_n(from.fanSizes, counts.fans, to.fanSizes);
    char* const targets[] = {to.triangles, to.strips, to.fans};
    int array = 0;
    ForEachArray(from, [&](const void* indices, size_t count) {
        char* const target = targets[array++];
        for (size_t i = 0; i < count; ++i) ZelStoreIndex(target, i, width, from.Offset(indices, i) / from.factor);
    });
    std::free(m_block);
    m_block = block;
    return S_OK;
}

unsigned int ZelViz3DFace::CompressIndices()
{
    if (m_block) ConvertIndicesTo(ZelIndexWidthFor(GetLargestStored()), 0);
    return GetParts().width;
}

void ZelViz3DFace::Unpack()
{
    if (!IsPacked()) return;
    const unsigned int width = ZelIndexWidthFor(3 * GetMaxIndex());
    if (width > GetParts().width) ConvertIndicesTo(width, 0);
    const Parts parts = GetParts();
    ForEachArray(parts, [&](const void* indices, size_t count) {
        for (size_t i = 0; i < count; ++i)
            ZelStoreIndex(const_cast<void*>(indices), i, parts.width, parts.Offset(indices, i));
    });
    *m_block &= ~uint32_t(Packed);
}

// --- Streaming: indices travel as vertex numbers, in the width of the streamer's vertex count ---

namespace {
constexpr int PlainSizesSince = 1101910; // strip and fan sizes no longer take the width of an index

bool GuardsAgainstLongStrips()
{
    static const bool guards = [] {
        const char* value = ZelGetEnv("ZelVisUVRIndicesPatch");
        return !value || std::atoi(value) != 0;
    }();
    return guards;
}

// The largest value that fits where an index of the stream goes.
unsigned int LargestPackedValue(const ZelStreamer& streamer)
{
    unsigned int largest = 1;
    while (largest < unsigned(streamer.GetNumberOfVertices())) largest = 2 * largest + 1;
    return largest;
}
}

void ZelViz3DFace::StreamAsTriangles(ZelStreamer& streamer) const
{
    const Parts parts = GetParts();
    const auto triangles = unsigned(CountTriangles());
    streamer.WriteUChar(parts.normal ? HasNormal | HasTriangles : HasTriangles);
    streamer.WriteUInt(triangles);
    streamer.WriteInt(int(3 * triangles), 1);
    if (parts.normal) streamer.WriteFloat(parts.normal, 3);
    ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
        for (const unsigned int offset : {a, b, c}) streamer.packc(int(offset / 3));
    });
}

void ZelViz3DFace::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagFace);
    if (!m_block) {
        streamer.WriteUChar(0);
        return;
    }
    const Parts parts = GetParts();
    const bool plainSizes = streamer.GetVersion() >= PlainSizesSince;
    if (!plainSizes && GuardsAgainstLongStrips()) {
        const unsigned int largest = LargestPackedValue(streamer);
        const auto tooLong = [largest](unsigned int size) { return size > largest; };
        if (std::any_of(parts.stripSizes, parts.stripSizes + parts.stripCount, tooLong) ||
            std::any_of(parts.fanSizes, parts.fanSizes + parts.fanCount, tooLong)) {
            StreamAsTriangles(streamer);
            return;
        }
    }

    const Counts counts = CountParts(parts);
    streamer.WriteUChar((*m_block & (HasTriangles | HasStrips | HasFans | HasNormal)) | Packed);
    if (counts.triangles) streamer.WriteUInt(counts.triangles);
    if (counts.strips) streamer.WriteUInt(counts.strips);
    if (counts.fans) streamer.WriteUInt(counts.fans);
    streamer.WriteInt(int(counts.Indices()), 1);
    if (parts.normal) streamer.WriteFloat(parts.normal, 3);
    const auto writeSizes = [&](const unsigned int* sizes, unsigned int count) {
        for (unsigned int i = 0; i < count; ++i)
            if (plainSizes)
                streamer.WriteInt(int(sizes[i]), 0);
            else
                streamer.packc(int(sizes[i]));
    };
    writeSizes(parts.stripSizes, counts.strips);
    writeSizes(parts.fanSizes, counts.fans);
    ForEachArray(parts, [&](const void* indices, size_t count) {
        for (size_t i = 0; i < count; ++i) streamer.packc(int(parts.Offset(indices, i) / 3));
    });
}

void ZelViz3DFace::UnStream(ZelStreamer& streamer)
{
    Empty();
    unsigned char flags = 0;
    streamer.ReadUChar(flags);
    if (flags == 0) return; // any other byte is followed by the number of indices, which may be 0

    unsigned int triangles = 0, strips = 0, fans = 0;
    int total = 0;
    if (flags & HasTriangles) streamer.ReadUInt(triangles);
    if (flags & HasStrips) streamer.ReadUInt(strips);
    if (flags & HasFans) streamer.ReadUInt(fans);
    streamer.ReadInt(total);
    float normal[3] = {};
    if (flags & HasNormal) streamer.ReadFloat(normal, 3);

    // Everything that sizes the block is checked against the data first.
    const int indexCount = streamer.CheckIndexCount(total);
    std::vector<unsigned int> sizes(size_t(streamer.CheckIndexCount(int64_t(strips) + fans)));
    if (sizes.size() != size_t(strips) + fans || indexCount != total) return;
    if (streamer.GetVersion() >= PlainSizesSince)
        for (unsigned int& size : sizes) {
            int value = 0;
            streamer.ReadInt(value);
            size = unsigned(value);
        }
    else
        streamer.ReadIndexArray(sizes.data(), int(sizes.size()), 1, ~0u);
    uint64_t stripIndices = 0, fanIndices = 0;
    for (size_t i = 0; i < sizes.size(); ++i) (i < strips ? stripIndices : fanIndices) += sizes[i];
    if (3 * uint64_t(triangles) + stripIndices + fanIndices != uint64_t(indexCount)) {
        streamer.SetCorrupted();
        return;
    }

    const bool packed = streamer.GetNarrowIndices();
    const unsigned int width = packed ? ComputePackedUnStreamIndexType(streamer) : unsigned(ZelIntIndices);
    const Counts counts{triangles, strips, fans, unsigned(stripIndices), unsigned(fanIndices)};
    Places to;
    m_block = NewBlock(counts, flags & HasNormal, width, packed, to);
    if (to.normal) std::copy_n(normal, 3, to.normal);
    if (to.stripSizes) std::copy_n(sizes.data(), strips, to.stripSizes);
    if (to.fanSizes) std::copy_n(sizes.data() + strips, fans, to.fanSizes);

    // The three arrays follow each other in the block as they do in the stream.
    char* const indices = to.triangles ? to.triangles : to.strips ? to.strips : to.fans;
    ReadIndices(streamer, indices, indexCount, width, packed ? 1 : 3);
}
