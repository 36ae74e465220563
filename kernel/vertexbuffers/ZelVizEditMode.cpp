#include "kernel/vertexbuffers/ZelVizEditMode.h"

#include "kernel/core/ZelFloatOrder.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <climits>
#include <unordered_map>
#include <vector>

using namespace zel;

namespace {
// --- The indices of a face and its edges ---

// Calls visit(indices, count) for the triangle, strip and fan indices.
template<class Visit> void ForEachArray(const ZelViz3DFace::Parts& parts, Visit visit)
{
    const auto sum = [](const unsigned int* sizes, unsigned int count) {
        size_t total = 0;
        for (unsigned int i = 0; i < count; ++i) total += sizes[i];
        return total;
    };
    visit(parts.triangles, 3 * size_t(parts.triangleCount));
    visit(parts.strips, sum(parts.stripSizes, parts.stripCount));
    visit(parts.fans, sum(parts.fanSizes, parts.fanCount));
}

template<class Visit> void ForEachVertex(const ZelVizEditModeList_& item, Visit visit)
{
    const ZelViz3DFace::Parts parts = item.face->GetParts();
    ForEachArray(parts, [&](const void* indices, size_t count) {
        for (size_t i = 0; i < count; ++i) visit(parts.Offset(indices, i) / 3);
    });
    for (int e = 0; e < item.edges.Count(); ++e) {
        if (!item.edges[e]) continue;
        const IndexList indices = item.edges[e]->GetIndices();
        for (unsigned int i = 0; i < indices.count; ++i) visit(indices.Vertex(i));
    }
}

template<class Map> void Renumber(const ZelVizEditModeList_& item, Map newNumber)
{
    item.face->ResetDLs();
    item.face->Unpack();
    item.face->ConvertIndicesTo(ZelIntIndices, 0);
    ForEachArray(item.face->GetParts(), [&](const void* indices, size_t count) {
        auto* offsets = static_cast<uint32_t*>(const_cast<void*>(indices));
        for (size_t i = 0; i < count; ++i) offsets[i] = 3 * newNumber(offsets[i] / 3);
    });
    item.face->CompressIndices();

    std::vector<unsigned int> offsets;
    for (int e = 0; e < item.edges.Count(); ++e) {
        ZelViz3DEdge* edge = item.edges[e];
        if (!edge || edge->GetIndices().count == 0) continue;
        edge->ResetDLs();
        edge->Unpack();
        const IndexList indices = edge->GetIndices();
        offsets.resize(indices.count);
        for (unsigned int i = 0; i < indices.count; ++i) offsets[i] = 3 * newNumber(indices.Vertex(i));
        edge->ChangeIndices(offsets.data(), indices.count, ZelIntIndices);
        edge->CompressIndices();
    }
}

// --- What a vertex has ---

struct Arrays {
    float *vertices, *normals, *textures, *uv, *tangents, *binormals; // null for what a buffer doesn't have
    unsigned int vertexCount, normalCount;

    explicit Arrays(ZelVizVertexBuffer& buffer)
        : vertices(buffer.GetVertices()), normals(buffer.GetNormals()), textures(buffer.GetTextures()),
          uv(buffer.GetUV()), tangents(buffer.GetTangents()), binormals(buffer.GetBinormals()),
          vertexCount(vertices ? buffer.GetNumberOfVertices() : 0), normalCount(buffer.GetNumberOfNormals())
    {
    }
    const float* Normal(unsigned int vertex) const
    {
        return normals && vertex < normalCount ? normals + 3 * size_t(vertex) : nullptr;
    }
};

void CopyVertex(const Arrays& from, unsigned int vertex, const Arrays& to, unsigned int slot)
{
    const auto copy = [&](const float* source, float* target, size_t dimension) {
        if (source && target) std::copy_n(source + dimension * vertex, dimension, target + dimension * slot);
    };
    copy(from.vertices, to.vertices, 3);
    if (from.Normal(vertex) && to.Normal(slot)) copy(from.normals, to.normals, 3);
    copy(from.textures, to.textures, 3);
    copy(from.uv, to.uv, 2);
    copy(from.tangents, to.tangents, 3);
    copy(from.binormals, to.binormals, 3);
}

// --- Merging ---

struct Vertex {
    const Arrays* arrays;
    unsigned int index;
    unsigned int rank = UINT_MAX; // of its place in the merged buffer; this one: nobody uses the vertex
    unsigned int group = 0;       // of equal vertices

    const float* Position() const { return arrays->vertices + 3 * size_t(index); }
    const float* Normal() const { return arrays->Normal(index); }
    const float* Textures() const { return arrays->textures ? arrays->textures + 3 * size_t(index) : nullptr; }
    const float* UV() const { return arrays->uv ? arrays->uv + 2 * size_t(index) : nullptr; }
};

// Those that have an attribute come before those that don't.
int CompareOptional(const float* a, const float* b, int dimension)
{
    return a && b ? ZelCompareFloats(a, b, dimension) : !a - !b;
}

bool ComesBefore(const Vertex* a, const Vertex* b)
{
    int order = ZelCompareFloats(a->Position(), b->Position(), 3);
    if (!order) order = CompareOptional(a->Normal(), b->Normal(), 3);
    if (!order) order = CompareOptional(a->Textures(), b->Textures(), 3);
    if (!order) order = CompareOptional(a->UV(), b->UV(), 2);
    return order < 0;
}

// What only one of them has doesn't tell them apart.
bool AreEqual(const Vertex& a, const Vertex& b)
{
    const auto same = [](const float* x, const float* y, int dimension) {
        return !x || !y || std::equal(x, x + dimension, y);
    };
    return same(a.Position(), b.Position(), 3) && same(a.Normal(), b.Normal(), 3) &&
           same(a.Textures(), b.Textures(), 3) && same(a.UV(), b.UV(), 2);
}

class Merger {
public:
    HRESULT Run(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer*& sharedBuffer);

private:
    struct Source { // faces may share a buffer already
        Arrays arrays;
        size_t first; // in m_vertices
    };
    bool Collect(const ZelVizPtrList<ZelVizEditModeList_>& items);
    void GroupEqualVertices();
    void NumberGroups();

    std::vector<const ZelVizEditModeList_*> m_items;
    std::unordered_map<ZelVizVertexBuffer*, Source> m_sources;
    std::vector<Vertex> m_vertices;
    std::vector<Vertex*> m_sorted;       // those in use
    std::vector<unsigned int> m_ranks;   // by group
    std::vector<unsigned int> m_numbers; // in the merged buffer, by group
    unsigned int m_planarRank = 0;
};

bool Merger::Collect(const ZelVizPtrList<ZelVizEditModeList_>& items)
{
    unsigned int levels = 0;
    for (int i = 0; i < items.Count(); ++i) {
        const ZelVizEditModeList_& item = *items[i];
        if (!item.face || !item.vertexBuffer) continue;
        m_items.push_back(&item);
        levels = std::max(levels, item.lodLevel);
        const auto [source, isNew] =
            m_sources.try_emplace(item.vertexBuffer, Source{Arrays(*item.vertexBuffer), m_vertices.size()});
        if (!isNew) continue;
        for (unsigned int v = 0; v < source->second.arrays.vertexCount; ++v)
            m_vertices.push_back({&source->second.arrays, v});
    }
    m_planarRank = levels + 1;

    // The highest level of detail first, planar faces last.
    bool allInside = true;
    for (const ZelVizEditModeList_* item : m_items) {
        const Source& source = m_sources.at(item->vertexBuffer);
        const unsigned int rank =
            item->lodLevel == 0 && item->face->GetNormal() ? m_planarRank : levels - item->lodLevel;
        ForEachVertex(*item, [&](unsigned int v) {
            if (v >= source.arrays.vertexCount) {
                allInside = false;
                return;
            }
            Vertex& vertex = m_vertices[source.first + v];
            vertex.rank = std::min(vertex.rank, rank);
        });
    }
    return allInside;
}

void Merger::GroupEqualVertices()
{
    for (Vertex& vertex : m_vertices)
        if (vertex.rank != UINT_MAX) m_sorted.push_back(&vertex);
    std::sort(m_sorted.begin(), m_sorted.end(), ComesBefore);
    for (size_t i = 0; i < m_sorted.size(); ++i) {
        if (i == 0 || !AreEqual(*m_sorted[i - 1], *m_sorted[i])) m_ranks.push_back(UINT_MAX);
        m_sorted[i]->group = unsigned(m_ranks.size() - 1);
        m_ranks.back() = std::min(m_ranks.back(), m_sorted[i]->rank);
    }
}

void Merger::NumberGroups()
{
    std::vector<unsigned int> next(m_planarRank + 2);
    for (const unsigned int rank : m_ranks) ++next[rank + 1];
    for (unsigned int rank = 0; rank <= m_planarRank; ++rank) next[rank + 1] += next[rank];
    for (const unsigned int rank : m_ranks) m_numbers.push_back(next[rank]++);
}

HRESULT Merger::Run(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer*& sharedBuffer)
{
    if (!Collect(items)) return E_FAIL;
    GroupEqualVertices();
    NumberGroups();

    const auto some = [this](float* Arrays::*attribute) {
        return std::any_of(m_sources.begin(), m_sources.end(),
                           [=](const auto& source) { return source.second.arrays.*attribute != nullptr; });
    };
    const auto count = unsigned(m_ranks.size());
    const auto planar = unsigned(std::count(m_ranks.begin(), m_ranks.end(), m_planarRank));
    auto merged = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
    const HRESULT result = merged->Allocate(count, some(&Arrays::normals) ? count - planar : 0, some(&Arrays::textures),
                                            3, some(&Arrays::uv), some(&Arrays::tangents), 1);
    if (result < 0) return result;

    const Arrays to(*merged);
    for (const Vertex* vertex : m_sorted) CopyVertex(*vertex->arrays, vertex->index, to, m_numbers[vertex->group]);
    for (const ZelVizEditModeList_* item : m_items) {
        const Vertex* vertices = m_vertices.data() + m_sources.at(item->vertexBuffer).first;
        Renumber(*item, [&](unsigned int v) { return m_numbers[vertices[v].group]; });
    }
    sharedBuffer = merged.Detach();
    return S_OK;
}

// --- Exploding ---

class Exploder {
public:
    explicit Exploder(ZelVizVertexBuffer& shared) : m_shared(shared), m_numbers(m_shared.vertexCount, Unused) {}
    HRESULT Run(ZelVizEditModeList_& item);

private:
    static constexpr unsigned int Unused = UINT_MAX;
    const Arrays m_shared;
    std::vector<unsigned int> m_numbers; // in the face's buffer, by the number in the shared one
    std::vector<unsigned int> m_used;    // the other way round, in the order of first use
};

HRESULT Exploder::Run(ZelVizEditModeList_& item)
{
    for (const unsigned int vertex : m_used) m_numbers[vertex] = Unused;
    m_used.clear();
    bool allInside = true;
    ForEachVertex(item, [&](unsigned int v) {
        if (v >= m_numbers.size()) {
            allInside = false;
        } else if (m_numbers[v] == Unused) {
            m_numbers[v] = unsigned(m_used.size());
            m_used.push_back(v);
        }
    });
    if (!allInside) return E_FAIL;

    const auto count = unsigned(m_used.size());
    auto own = ZelRef<ZelVizVertexBuffer>::Take(new ZelViz3DFaceVertexBuffer);
    const HRESULT result =
        own->Allocate(count, m_shared.normals && !item.face->GetNormal() ? count : 0, m_shared.textures != nullptr, 3,
                      m_shared.uv != nullptr, m_shared.tangents != nullptr, 1);
    if (result < 0) return result;
    const Arrays to(*own);
    std::fill_n(to.normals, 3 * size_t(to.normalCount), 0.f); // the last vertices of a shared buffer may have none
    for (unsigned int i = 0; i < count; ++i) CopyVertex(m_shared, m_used[i], to, i);
    Renumber(item, [this](unsigned int v) { return m_numbers[v]; });
    item.vertexBuffer = own.Detach();
    return S_OK;
}
}

HRESULT ZelVizStripGeometry(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer*& sharedBuffer)
{
    if (items.Count() == 0) return S_OK;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return Merger().Run(items, sharedBuffer); });
}

HRESULT ZelVizExplodeGeometry(const ZelVizPtrList<ZelVizEditModeList_>& items, ZelVizVertexBuffer* sharedBuffer)
{
    if (items.Count() == 0) return S_OK;
    if (!sharedBuffer) return E_FAIL;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&]() -> HRESULT {
        Exploder exploder(*sharedBuffer);
        for (int i = 0; i < items.Count(); ++i) {
            ZelVizEditModeList_& item = *items[i];
            if (!item.face || item.vertexBuffer != sharedBuffer) continue;
            if (const HRESULT result = exploder.Run(item); result < 0) return result;
        }
        return S_OK;
    });
}
