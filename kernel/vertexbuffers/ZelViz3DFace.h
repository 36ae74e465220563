#pragma once

#include "kernel/vertexbuffers/OffsetArray.h"
#include "kernel/vertexbuffers/TriangleRuns.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"
#include "platform/framework/ZelResult.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

class ZelViz3DEdge;

// The topology of one face: triangles, strips and fans over a vertex buffer, and perhaps one normal for all of it. It
// lies in one block, with indices as narrow as the vertices allow.
class ZelViz3DFace : public ZelVizPrimitive {
    ZEL_VIZ_KIND(ZelViz3DFace, ZelVizMetaFace)
    using ZelVizPrimitive::Draw;
    ZelViz3DFace() = default;
    // From float offsets of four bytes; without a normal when it is null.
    ZelViz3DFace(const unsigned int* triangles, unsigned int triangleCount, const unsigned int* strips,
                 unsigned int stripCount, const unsigned int* stripSizes, const unsigned int* fans,
                 unsigned int fanCount, const unsigned int* fanSizes, const float* normal);
    ZelViz3DFace(const void* triangles, unsigned int triangleCount, const void* strips, unsigned int stripCount,
                 const unsigned int* stripSizes, const void* fans, unsigned int fanCount, const unsigned int* fanSizes,
                 unsigned int width, const float* normal, unsigned char packed);
    ZelViz3DFace(const ZelViz3DFace& other);
    ~ZelViz3DFace() override;
    static ZelViz3DFace* From(ZelVizPrimitive* primitive) // null for other kinds: sets from files may hold anything
    {
        return primitive && primitive->IsAKindOf(ZelVizMetaFace) ? static_cast<ZelViz3DFace*>(primitive) : nullptr;
    }
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DFace(*this); }

    // What the block holds. Frames read a face through this: several threads may, and nothing is unpacked. The float
    // offset of a vertex is its index times the factor.
    struct Parts {
        const void *triangles = nullptr, *strips = nullptr, *fans = nullptr;
        unsigned int triangleCount = 0, stripCount = 0, fanCount = 0;
        const unsigned int *stripSizes = nullptr, *fanSizes = nullptr;
        const float* normal = nullptr;
        unsigned int width = ZelIntIndices;
        unsigned int factor = 1;

        unsigned int Offset(const void* indices, size_t i) const { return factor * ZelLoadIndex(indices, i, width); }
    };
    Parts GetParts() const;
    Parts GetPlainParts() const; // the same with float offsets of four bytes, for callers that take no others
    // Calls visit(a, b, c) with the float offsets of each triangle, also of those in strips and fans, in its
    // orientation.
    template<class Visit> void ForEachTriangle(Visit visit) const;
    // Without those that ask for more vertices than there are: files may be damaged.
    template<class Visit> void ForEachTriangle(unsigned int vertexCount, Visit visit) const
    {
        ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            if (std::max({a, b, c}) / 3 < vertexCount) visit(a, b, c);
        });
    }
    size_t CountTriangles() const;
    // Where the triangles of a large face lie; null for a small one, whose triangles are soon tested.
    std::shared_ptr<const zel::BoxPyramid> GetRuns(ZelVizVertexBuffer& buffer) const;
    bool IsEmpty() const { return !m_block; }

    // The same for callers that change indices; unpack turns vertex numbers into float offsets first.
    void Get(void*& triangles, unsigned int& triangleCount, void*& strips, unsigned int& stripCount,
             unsigned int*& stripSizes, void*& fans, unsigned int& fanCount, unsigned int*& fanSizes,
             unsigned int& width, int unpack);
    float* GetNormal() { return const_cast<float*>(GetParts().normal); }
    void Unpack();
    void IndicesChanged() // for those who write into the parts
    {
        m_offsets.Outdate();
        VerticesChanged();
    }
    void VerticesChanged() { m_runs.Clear(); }
    bool IsPacked() const { return m_block && *m_block & Packed; }

    // Makes room in an empty face and hands out where the caller writes; answers the block's size.
    unsigned int Allocate(unsigned int triangleCount, void*& triangles, unsigned int stripCount,
                          unsigned int stripIndexCount, unsigned int*& stripSizes, void*& strips, unsigned int fanCount,
                          unsigned int fanIndexCount, unsigned int*& fanSizes, void*& fans, unsigned char hasNormal,
                          float*& normal, unsigned int width, unsigned char packed, unsigned char fromPool);

    void GetIndicesRange(unsigned int& min, unsigned int& max) const; // vertex numbers; 0 without indices
    unsigned int GetMinIndex() const;
    unsigned int GetMaxIndex() const;
    HRESULT ConvertIndicesTo(unsigned int width, int check); // check: E_FAIL when an index wouldn't fit
    unsigned int CompressIndices();                          // to the narrowest width, which it answers

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;
    void Empty() override;
    virtual HRESULT GetBorderEdges(unsigned int&, ZelViz3DEdge**&) { return E_NOTIMPL; }

private:
    // The block: flags; normal; counts of triangles, strips and fans; sizes of strips and fans; then all indices. What
    // isn't there takes no room.
    enum Flag : uint32_t {
        HasTriangles = 0x01,
        HasStrips = 0x02,
        HasFans = 0x04,
        HasNormal = 0x08,
        ByteWidth = 0x10,
        ShortWidth = 0x20,
        Packed = 0x40,
        IntWidth = 0x80
    };
    struct Counts {
        unsigned int triangles = 0, strips = 0, fans = 0, stripIndices = 0, fanIndices = 0;
        size_t Indices() const { return 3 * size_t(triangles) + stripIndices + fanIndices; }
    };
    struct Places { // where a new block's content goes; null for what it doesn't have
        float* normal = nullptr;
        unsigned int *stripSizes = nullptr, *fanSizes = nullptr;
        char *triangles = nullptr, *strips = nullptr, *fans = nullptr;
        size_t blockSize = 0;
    };
    static uint32_t* NewBlock(const Counts& counts, bool hasNormal, unsigned int width, bool packed, Places& places);
    void Build(const void* triangles, const void* strips, const unsigned int* stripSizes, const void* fans,
               const unsigned int* fanSizes, const float* normal, const Counts& counts, unsigned int width,
               bool packed);
    static Counts CountParts(const Parts& parts);
    void StreamAsTriangles(ZelStreamer& streamer) const;
    unsigned int GetLargestStored() const;

    uint32_t* m_block = nullptr;
    mutable zel::OffsetArray m_offsets; // all indices, in the order of the block
    mutable zel::TriangleRuns m_runs;
};

template<class Visit> void ZelViz3DFace::ForEachTriangle(Visit visit) const
{
    const Parts parts = GetParts();
    for (size_t i = 0; i < 3 * size_t(parts.triangleCount); i += 3)
        visit(parts.Offset(parts.triangles, i), parts.Offset(parts.triangles, i + 1),
              parts.Offset(parts.triangles, i + 2));

    size_t first = 0;
    for (unsigned int s = 0; s < parts.stripCount; first += parts.stripSizes[s++])
        for (size_t i = 2; i < parts.stripSizes[s]; ++i) {
            const unsigned int a = parts.Offset(parts.strips, first + i - 2),
                               b = parts.Offset(parts.strips, first + i - 1), c = parts.Offset(parts.strips, first + i);
            if (i % 2 == 0)
                visit(a, b, c);
            else
                visit(a, c, b);
        }
    first = 0;
    for (unsigned int f = 0; f < parts.fanCount; first += parts.fanSizes[f++])
        for (size_t i = 2; i < parts.fanSizes[f]; ++i)
            visit(parts.Offset(parts.fans, first), parts.Offset(parts.fans, first + i - 1),
                  parts.Offset(parts.fans, first + i));
}
