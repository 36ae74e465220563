#include "kernel/reps/ZelVizVertexBufferRep.h"

#include "kernel/core/ZelBoundingSphereOfPoints.h"
#include "kernel/reps/RepDrawing.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/vertexbuffers/VertexCopier.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFaceTrianglesIterator.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "platform/framework/ZelError.h"
#include "platform/threads/ZelMutex.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <limits>
#include <map>
#include <mutex>

using namespace zel;

// --- Content ---

ZelVizVertexBufferRep::ZelVizVertexBufferRep() = default;

ZelVizVertexBufferRep::ZelVizVertexBufferRep(ZelVizVertexBuffer* buffer, unsigned int setCount,
                                             ZelVizPrimitiveSet** sets)
{
    SetVertexBuffer(buffer);
    SetPrimitiveSets(setCount, sets);
}

ZelVizVertexBufferRep::~ZelVizVertexBufferRep()
{
    SetPrimitiveSets(0, nullptr);
    FreeLODs();
}

void ZelVizVertexBufferRep::SetVertexBuffer(ZelVizVertexBuffer* buffer)
{
    m_buffer = ZelRef<ZelVizVertexBuffer>::Share(buffer);
}

void ZelVizVertexBufferRep::SetPrimitiveSets(unsigned int count, ZelVizPrimitiveSet** sets)
{
    for (ZelVizPrimitiveSet* set : GetPrimitiveSets())
        if (set) set->Destroy();
    std::free(m_sets);
    m_sets = sets;
    m_setCount = uint8_t(sets ? count : 0);
    ResetDominantAttribute();
}

ZelVizPrimitiveSet* ZelVizVertexBufferRep::FindPrimitiveSet(ZelVizGeomType kind) const
{
    for (ZelVizPrimitiveSet* set : GetPrimitiveSets())
        if (set && set->GetKind() == kind) return set;
    return nullptr;
}

bool ZelVizVertexBufferRep::IsOf(Family family, const ZelVizPrimitiveSet* set) const
{
    if (!set) return false;
    const ZelVizGeomType kind = set->GetKind();
    switch (family) {
    case Faces: return kind == ZelGeomFaces && set == FindPrimitiveSet(kind);
    case Edges: return kind < ZelGeomPoints || kind == ZelGeomCurves || kind == ZelGeomRepEdges;
    case Points: return kind >= ZelGeomPoints && kind <= ZelGeomSinglePoints;
    default: return kind == ZelGeomOthers && set == FindPrimitiveSet(kind);
    }
}

ZelVizPrimitiveSet* ZelVizVertexBufferRep::FindSubElement(Family family, unsigned int& index) const
{
    for (ZelVizPrimitiveSet* set : GetPrimitiveSets()) {
        if (!IsOf(family, set)) continue;
        if (index < set->GetCount()) return set;
        index -= set->GetCount();
    }
    return nullptr;
}

unsigned int ZelVizVertexBufferRep::GetFirstNumber(const ZelVizPrimitiveSet& set, unsigned int drawnBefore) const
{
    if (!IsNumberedAsSolid()) return drawnBefore;
    const auto rankOf = [](const ZelVizPrimitiveSet& s) {
        return s.GetKind() == ZelGeomFaces ? -2 : s.GetKind() == ZelGeomRepEdges ? -1 : int(s.GetKind());
    };
    unsigned int before = 0;
    for (const ZelVizPrimitiveSet* other : GetPrimitiveSets())
        if (other && rankOf(*other) < rankOf(set)) before += other->GetCount();
    return before;
}

unsigned int ZelVizVertexBufferRep::GetPlaceInDrawing(unsigned int number) const
{
    unsigned int drawn = 0;
    for (int family = Faces; family < FamilyCount; ++family)
        for (const ZelVizPrimitiveSet* set : GetPrimitiveSets()) {
            if (!IsOf(Family(family), set)) continue;
            const unsigned int first = GetFirstNumber(*set, drawn);
            if (number >= first && number - first < set->GetCount()) return drawn + number - first;
            drawn += set->GetCount();
        }
    return std::max(drawn, number); // there is none
}

ZelVizPrimitive* ZelVizVertexBufferRep::GetSubElement(unsigned int index, ZelVizGeomType& kind) const
{
    index = GetPlaceInDrawing(index);
    for (int family = Faces; family < FamilyCount; ++family)
        if (const ZelVizPrimitiveSet* set = FindSubElement(Family(family), index)) {
            kind = set->GetKind();
            return set->GetPrimitive(index);
        }
    return nullptr;
}

// --- Cuts ---

// It lies between the normals of the faces that meet there. They may have vertices of their own, so places count.
void ZelVizVertexBufferRep::FindOutside(bool)
{
    const auto isFound = [this] { return !m_buffer || m_outsideFoundAt == m_buffer->GetChange() + 1; };
    if (isFound()) return;
    const ZelGraphicAttributeSet* const look = DominantAttribute();
    const bool isSolid = look && look->GetGeometryKind() == ZelKindVolume;
    const std::scoped_lock lock(RepDrawing::GetLock(*this));
    if (isFound()) return;
    struct Corner {
        ZelMathVectorf outward;
        const ZelViz3DFace* last = nullptr;
    };
    std::map<std::array<float, 3>, Corner> corners;
    const float *const points = m_buffer->GetVertices(), *const normals = m_buffer->GetNormals();
    const unsigned int pointCount = points ? m_buffer->GetNumberOfVertices() : 0;
    const unsigned int normalCount = normals ? m_buffer->GetNumberOfNormals() : 0;
    const auto placeOf = [points](size_t offset) {
        return std::array{points[offset], points[offset + 1], points[offset + 2]};
    };
    const auto forEachEdge = [&](auto visit) {
        for (const ZelVizPrimitiveSet* set : GetPrimitiveSets())
            for (unsigned int i = 0; IsOf(Edges, set) && i < set->GetCount(); ++i)
                if (auto* const edge = dynamic_cast<ZelViz3DEdge*>(set->GetPrimitive(i))) visit(*edge);
    };
    const auto forEachCorner = [&](const ZelViz3DEdge& edge, auto visit) {
        const IndexList indices = edge.GetIndices();
        for (unsigned int i = 0; i < indices.count; ++i)
            if (indices.Vertex(i) < pointCount) visit(corners[placeOf(3 * size_t(indices.Vertex(i)))]);
    };

    if (isSolid) forEachEdge([&](const ZelViz3DEdge& edge) { forEachCorner(edge, [](const Corner&) {}); });
    const ZelVizPrimitiveSet* const faces = FindPrimitiveSet(ZelGeomFaces);
    for (unsigned int i = 0; faces && !corners.empty() && i < faces->GetCount(); ++i) {
        const ZelViz3DFace* const face = ZelViz3DFace::From(faces->GetPrimitive(i));
        if (!face) continue;
        const float* const own = face->GetParts().normal;
        face->ForEachTriangle(pointCount, [&](unsigned int a, unsigned int b, unsigned int c) {
            for (const unsigned int offset : {a, b, c}) {
                const float* const normal = own ? own : offset / 3 < normalCount ? normals + offset : nullptr;
                const auto corner = normal ? corners.find(placeOf(offset)) : corners.end();
                if (corner == corners.end() || std::exchange(corner->second.last, face) == face) continue;
                corner->second.outward += ZelMathVectorf(normal[0], normal[1], normal[2]);
            }
        });
    }
    forEachEdge([&](ZelViz3DEdge& edge) {
        ZelMathVectorf sum;
        if (isSolid) forEachCorner(edge, [&sum](const Corner& corner) { sum += corner.outward; });
        edge.SetOutward(MakeOutward(sum));
    });
    m_outsideFoundAt = m_buffer->GetChange() + 1;
}

void ZelVizVertexBufferRep::Stream(ZelStreamer& streamer, int) { Zel3DRep::Stream(streamer, 0); }

// --- Levels of detail ---

void ZelVizVertexBufferRep::SetLODs(const std::vector<LevelOfDetail>& lods, bool ownsFaces)
{
    const float sag = GetSag();
    FreeLODs();
    m_sag = sag;
    if (lods.empty()) return;
    m_lods = std::make_unique<LODs>();
    m_lods->ownsFaces = ownsFaces;
    m_lods->sags.push_back(sag);
    for (const LevelOfDetail& lod : lods) {
        m_lods->faces.push_back(lod.face);
        m_lods->attributes.push_back(lod.attributes);
        m_lods->sags.push_back(lod.sag);
    }
}

void ZelVizVertexBufferRep::FreeLODs()
{
    if (m_lods && m_lods->ownsFaces)
        for (ZelVizPrimitive* face : m_lods->faces) ZelVizPrimitive::Destroy(face);
    m_lods.reset();
}

void ZelVizVertexBufferRep::SetSag(float sag) { (m_lods ? m_lods->sags.front() : m_sag) = sag; }

// --- Colours ---

namespace {
// Equal for attributes that look the same colour.
uint64_t ColorKey(const ZelGraphicAttributeSet& set)
{
    const int color = set.GetColor();
    return color == ZelColorTrueColor ? uint64_t(1) << 32 | set.rgba : uint64_t(color);
}
}

ZelGraphicAttributeSet* ZelVizVertexBufferRep::DominantAttribute()
{
    if (ZelGraphicAttributeSet* known = m_dominant) return known;
    ZelVizPrimitiveSet* faces = FindPrimitiveSet(ZelGeomFaces);
    if (!faces) return nullptr;
    if (!faces->WithGAS()) return m_dominant = faces->GetGraphicAttributeSet();

    // Most parts have one colour, which needs no measuring.
    struct Color {
        uint64_t key;
        ZelGraphicAttributeSet* attributes;
        float weight;
    };
    std::vector<Color> colors; // by key
    ZelGraphicAttributeSet* first = nullptr;
    for (unsigned int i = 0; i < faces->GetCount(); ++i) {
        ZelGraphicAttributeSet* attributes = faces->GetGraphicAttributeSet(i);
        if (!attributes || !faces->GetPrimitive(i)) continue;
        if (!first) first = attributes;
        if (colors.empty() || colors.back().key != ColorKey(*attributes))
            colors.push_back({ColorKey(*attributes), attributes, 0});
    }
    const auto byKey = [](const Color& a, const Color& b) { return a.key < b.key; };
    std::stable_sort(colors.begin(), colors.end(), byKey);
    const auto sameKey = [](const Color& a, const Color& b) { return a.key == b.key; };
    colors.erase(std::unique(colors.begin(), colors.end(), sameKey), colors.end());
    if (colors.size() < 2 || !m_buffer) return m_dominant = first;

    for (unsigned int i = 0; i < faces->GetCount(); ++i) {
        const ZelGraphicAttributeSet* attributes = faces->GetGraphicAttributeSet(i);
        auto* face = ZelViz3DFace::From(faces->GetPrimitive(i));
        if (!attributes || !face) continue;
        float centre[3], radius = 0;
        if (ComputeVizFaceBoundingSphere(*face, *m_buffer, centre, radius) != S_OK) continue;
        std::lower_bound(colors.begin(), colors.end(), Color{ColorKey(*attributes), nullptr, 0}, byKey)->weight +=
            radius;
    }
    // Of equal ones the first in the set: its attributes stand first in their array.
    const auto isLess = [](const Color& a, const Color& b) {
        return a.weight != b.weight ? a.weight < b.weight : std::less<>()(b.attributes, a.attributes);
    };
    return m_dominant = std::max_element(colors.begin(), colors.end(), isLess)->attributes;
}

HRESULT ComputeVizFaceBoundingSphere(ZelViz3DFace& face, ZelVizVertexBuffer& buffer, float* centre, float& radius)
{
    const ZelViz3DFaceTrianglesIterator indices(face);
    if (indices.GetNbIndices() == 0) return 1;
    const float* vertices = buffer.GetVertices();
    if (!vertices) return E_FAIL;
    std::vector<float> points;
    points.reserve(3 * size_t(indices.GetNbIndices()));
    for (unsigned int i = 0; i < indices.GetNbIndices(); ++i) {
        const size_t vertex = indices.GetIndex(i);
        if (vertex < buffer.GetNumberOfVertices())
            points.insert(points.end(), vertices + 3 * vertex, vertices + 3 * vertex + 3);
    }
    CreateBoundingSphere(centre, &radius, points.data(), int(points.size()));
    return S_OK;
}

// --- Texture coordinates ---

HRESULT ZelVizVertexBufferRep::Explode() { return ExplodeFaces(false); }

HRESULT ZelVizVertexBufferRep::ExplodeFaces(bool all)
{
    ZelVizPrimitiveSet* faces = FindPrimitiveSet(ZelGeomFaces);
    if (m_exploded || !m_buffer || !faces) return S_OK;
    const size_t vertexCount = m_buffer->GetNumberOfVertices();

    // Numbers the copies that faces need, and calls onIndex(normal, indices, i, vertex, copy) for each of their
    // indices; the normal is null but for planar faces. Answers the number of vertices with the copies. A copy below
    // the first of its face was made for another face.
    std::vector<uint32_t> copies(vertexCount);
    const auto forEachIndex = [&](auto onFace, auto onIndex) {
        std::fill(copies.begin(), copies.end(), 0);
        size_t next = vertexCount;
        for (unsigned int f = 0; f < faces->GetCount(); ++f) {
            auto* face = ZelViz3DFace::From(faces->GetPrimitive(f));
            if (!face || (!all && !face->GetNormal())) continue;
            onFace(*face);
            const size_t first = next;
            ZelViz3DFaceTrianglesIterator indices(*face);
            for (unsigned int i = 0; i < indices.GetNbIndices(); ++i) {
                const unsigned int vertex = indices.GetIndex(i);
                if (vertex >= vertexCount) continue;
                if (copies[vertex] < first) copies[vertex] = uint32_t(next++);
                onIndex(face->GetNormal(), indices, i, vertex, copies[vertex]);
            }
        }
        return next;
    };
    const auto nothing = [](auto&&...) {};

    // Everything that can run out of memory comes first.
    const size_t total = forEachIndex(nothing, nothing);
    if (3 * total > std::numeric_limits<uint32_t>::max()) return E_OUTOFMEMORY;
    auto exploded = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
    if (exploded->Allocate(unsigned(total), unsigned(total), 1, 3, m_buffer->HasUV(),
                           m_buffer->HasTangents() && m_buffer->HasBinormals(), 0) != S_OK)
        return E_OUTOFMEMORY;
    try {
        faces->DuplicateBorrowed();
        forEachIndex(
            [total](ZelViz3DFace& face) {
                const unsigned int width = ZelIndexWidthFor(unsigned(face.IsPacked() ? total : 3 * total));
                if (width > face.GetParts().width) face.ConvertIndicesTo(width, 0);
            },
            nothing);
    } catch (const ZelResourceError&) {
        return E_OUTOFMEMORY;
    }

    const VertexCopier copier(*m_buffer, *exploded);
    copier.Copy(0, vertexCount, 0);
    forEachIndex(nothing, [&](const float* normal, ZelViz3DFaceTrianglesIterator& indices, unsigned int i,
                              unsigned int vertex, unsigned int copy) {
        indices.SetIndex(i, copy);
        copier.Copy(vertex, 1, copy);
        if (normal) std::copy_n(normal, 3, exploded->GetNormals() + 3 * size_t(copy));
    });
    m_buffer = std::move(exploded);
    m_exploded = true;
    return S_OK;
}

void ZelVizVertexBufferRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping || !m_buffer || Explode() != S_OK) return;
    ZelVizVertexBuffer& buffer = *m_buffer;
    if (!buffer.GetVertices() || !buffer.GetTextures()) return;
    mapping->ComputeTextureCoordinates(buffer.GetVertices(), int(buffer.GetNumberOfVertices()), buffer.GetNormals(),
                                       int(buffer.GetNumberOfNormals()), buffer.GetUV(), int(buffer.GetNumberOfUV()),
                                       buffer.GetTextures());
    buffer.ResetStorage();
}

void ZelVizVertexBufferRep::UpdateTexturesOfFaces(ZelMappingOperator& mapping)
{
    ZelVizVertexBuffer& buffer = *m_buffer;
    const ZelVizPrimitiveSet* const faces = FindPrimitiveSet(ZelGeomFaces);
    for (unsigned int i = 0; faces && i < faces->GetCount(); ++i) {
        const ZelViz3DFace* const face = ZelViz3DFace::From(faces->GetPrimitive(i));
        if (!face || face->CountTriangles() == 0) continue;
        unsigned int first = 0, last = 0;
        face->GetIndicesRange(first, last);
        const auto count = int(last - first + 1);
        const auto from = [first](float* array, size_t floats) { return array ? array + floats * first : nullptr; };
        mapping.ComputeTextureCoordinates(from(buffer.GetVertices(), 3), count, from(buffer.GetNormals(), 3), count,
                                          from(buffer.GetUV(), 2), buffer.GetUV() ? count : 0,
                                          from(buffer.GetTextures(), 3));
    }
    buffer.ResetStorage();
}
