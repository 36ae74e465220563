#include "kernel/reps/ZelVizVertexBufferObjectTools.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/SurfacicRepGeometry.h"
#include "kernel/vertexbuffers/VertexCopier.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <cstdlib>
#include <limits>
#include <span>
#include <unordered_map>
#include <vector>

using namespace zel;

namespace {
using Faces = std::span<Zel3DFaceGP* const>;

// What the faces of the regrouping at hand have, for the buffers that RegroupFaces makes.
thread_local struct {
    bool textures = false, tangents = false;
} s_merged;

bool HasGeometry(Zel3DFaceGP* face)
{
    return face && face->GetVertexBuffer() && face->GetVertexBuffer()->HasVertices() && face->GetVizFace() &&
           !face->GetVizFace()->IsEmpty();
}

// The merged strip is made of pieces, joined by triangles without a surface. Each starts at an even place, so that its
// triangles keep their orientation.
size_t JoinLength(size_t stripLength) { return stripLength == 0 ? 0 : stripLength % 2 ? 3 : 2; }

// A fan c, p1, p2 … becomes the piece p1 p2 c p3 p4, p4 c p5 p6, p6 c p7 …
size_t FanLengthAsStrip(size_t size) { return size < 6 ? size : size + ((size - 4) & ~size_t(1)); }

size_t CountIndices(const ZelViz3DFace::Parts& parts) // without strips and fans that hold no triangle
{
    size_t count = 3 * size_t(parts.triangleCount);
    for (unsigned int i = 0; i < parts.stripCount; ++i) count += parts.stripSizes[i] < 3 ? 0 : parts.stripSizes[i];
    for (unsigned int i = 0; i < parts.fanCount; ++i) count += parts.fanSizes[i] < 3 ? 0 : parts.fanSizes[i];
    return count;
}

// The buffers that go into the merged one as a whole, once each, with the place of their first vertex. Faces that have
// one normal, and faces that use a small part of their buffer, get a vertex for each index instead.
class SharedBuffers {
public:
    explicit SharedBuffers(Faces faces)
    {
        for (Zel3DFaceGP* face : faces) {
            if (!HasGeometry(face)) continue;
            const ZelViz3DFace::Parts parts = face->GetVizFace()->GetParts();
            if (!parts.normal) m_uses[face->GetVertexBuffer()].indexCount += CountIndices(parts);
        }
    }
    // Null for a face that gets vertices of its own.
    size_t* FindPlace(Zel3DFaceGP& face, const ZelViz3DFace::Parts& parts)
    {
        if (parts.normal) return nullptr;
        ZelVizVertexBuffer* buffer = face.GetVertexBuffer();
        Use& use = m_uses[buffer];
        return 2 * use.indexCount < buffer->GetNumberOfVertices() ? nullptr : &use.place;
    }
    static constexpr size_t NotYet = ~size_t(0);

private:
    struct Use {
        size_t indexCount = 0, place = NotYet;
    };
    std::unordered_map<ZelVizVertexBuffer*, Use> m_uses;
};

struct MergedSize {
    size_t vertices = 0, triangles = 0, strip = 0; // the last two in indices
};

MergedSize Measure(Faces faces)
{
    SharedBuffers shared(faces);
    MergedSize size;
    const auto addPiece = [&size](size_t length) { size.strip += JoinLength(size.strip) + length; };
    for (Zel3DFaceGP* face : faces) {
        if (!HasGeometry(face)) continue;
        const ZelViz3DFace::Parts parts = face->GetVizFace()->GetParts();
        size_t* const place = shared.FindPlace(*face, parts);
        if (!place)
            size.vertices += CountIndices(parts);
        else if (*place == SharedBuffers::NotYet) {
            *place = size.vertices;
            size.vertices += face->GetVertexBuffer()->GetNumberOfVertices();
        }

        size.triangles += 3 * size_t(parts.triangleCount);
        for (unsigned int i = 0; i < parts.stripCount; ++i)
            if (parts.stripSizes[i] >= 3) addPiece(parts.stripSizes[i]);
        for (unsigned int i = 0; i < parts.fanCount; ++i)
            if (parts.fanSizes[i] == 3)
                size.triangles += 3;
            else if (parts.fanSizes[i] > 3)
                addPiece(FanLengthAsStrip(parts.fanSizes[i]));
    }
    return size;
}

// Writes what Measure has counted.
class FaceMerger {
public:
    FaceMerger(ZelVizVertexBuffer& buffer, const MergedSize& size) : m_buffer(buffer), m_size(size)
    {
        m_triangles.reserve(size.triangles);
        m_strip.reserve(size.strip);
    }

    // False when the faces aren't those that were counted, or have indices without a vertex.
    bool Merge(Faces faces)
    {
        SharedBuffers shared(faces);
        for (Zel3DFaceGP* face : faces)
            if (HasGeometry(face) && !Add(*face, shared)) return false;
        return m_vertexCount == m_size.vertices && m_triangles.size() == m_size.triangles &&
               m_strip.size() == m_size.strip;
    }

    bool HasSharedVertices() const { return m_hasSharedVertices; }
    void FillFace(Zel3DFaceGP& face)
    {
        const auto stripSize = unsigned(m_strip.size());
        auto* const mesh = new ZelViz3DFace(m_triangles.data(), unsigned(m_triangles.size() / 3), m_strip.data(),
                                            stripSize > 0, &stripSize, nullptr, 0, nullptr, ZelIntIndices, nullptr, 1);
        face.SetVizPrimitive(mesh, 0);
        mesh->CompressIndices();
    }

private:
    bool Add(Zel3DFaceGP& face, SharedBuffers& shared)
    {
        ZelVizVertexBuffer& source = *face.GetVertexBuffer();
        const VertexCopier copier(source, m_buffer);
        const ZelViz3DFace::Parts parts = face.GetVizFace()->GetParts();
        const size_t sourceCount = source.GetNumberOfVertices();

        size_t* const place = shared.FindPlace(face, parts);
        m_hasSharedVertices |= !parts.normal;
        const size_t added = place ? (*place == SharedBuffers::NotYet ? sourceCount : 0) : CountIndices(parts);
        if (added > m_size.vertices - m_vertexCount) return false;
        if (place && *place == SharedBuffers::NotYet) {
            copier.Copy(0, sourceCount, m_vertexCount);
            *place = m_vertexCount;
            m_vertexCount += sourceCount;
        }

        bool isWhole = true;
        const auto vertex = [&](const void* indices, size_t i) -> uint32_t {
            const size_t index = parts.Offset(indices, i) / 3;
            if (index >= sourceCount) isWhole = false;
            if (place) return uint32_t(*place + index);
            copier.Copy(index, 1, m_vertexCount);
            if (parts.normal) std::copy_n(parts.normal, 3, m_buffer.GetNormals() + 3 * m_vertexCount);
            return uint32_t(m_vertexCount++);
        };

        for (size_t i = 0; i < 3 * size_t(parts.triangleCount); ++i) m_triangles.push_back(vertex(parts.triangles, i));
        size_t first = 0;
        for (unsigned int s = 0; s < parts.stripCount; first += parts.stripSizes[s++]) {
            if (parts.stripSizes[s] < 3) continue;
            StartPiece(vertex(parts.strips, first));
            for (size_t i = 1; i < parts.stripSizes[s]; ++i) m_strip.push_back(vertex(parts.strips, first + i));
        }
        first = 0;
        for (unsigned int f = 0; f < parts.fanCount; first += parts.fanSizes[f++])
            if (parts.fanSizes[f] >= 3)
                AddFan(parts.fanSizes[f], [&](size_t i) { return vertex(parts.fans, first + i); });
        return isWhole;
    }

    template<class GetVertex> void AddFan(size_t size, GetVertex vertex)
    {
        const uint32_t centre = vertex(0), first = vertex(1);
        uint32_t last = vertex(2);
        if (size == 3) {
            m_triangles.insert(m_triangles.end(), {centre, first, last});
            return;
        }
        StartPiece(first);
        m_strip.insert(m_strip.end(), {last, centre});
        for (size_t i = 3; i < size; ++i) {
            if (i >= 5 && i % 2) m_strip.insert(m_strip.end(), {last, centre});
            last = vertex(i);
            m_strip.push_back(last);
        }
    }

    void StartPiece(uint32_t first)
    {
        if (const size_t join = JoinLength(m_strip.size())) {
            m_strip.push_back(m_strip.back());
            m_strip.insert(m_strip.end(), join - 1, first);
        }
        m_strip.push_back(first);
    }

    ZelVizVertexBuffer& m_buffer;
    const MergedSize m_size;
    size_t m_vertexCount = 0;
    bool m_hasSharedVertices = false;
    std::vector<uint32_t> m_triangles, m_strip; // vertex numbers
};
}

int ZelVizVertexBufferObjectTools::RegroupSameAttributeFace(Zel3DFaceGP***& groupFaces,
                                                            ZelGraphicAttributeSet**& groupAttributes,
                                                            SurfacicRepGeometry* geometry, int maxGroups, int faceCount,
                                                            int* groupFaceCounts)
{
    if (!geometry) return 0;
    const std::span faces(geometry->faces.data(), std::min(size_t(std::max(faceCount, 0)), geometry->faces.size()));
    constexpr int none = -1;
    std::vector<int> groupOf(faces.size(), none);
    int groupCount = 0;
    for (size_t i = 0; i < faces.size(); ++i) {
        if (!HasGeometry(faces[i].face.Get())) continue;
        ZelGraphicAttributeSet* attributes = faces[i].attributes.get();
        if (!attributes) return 0; // nobody could tell how it looks
        int group = 0;
        while (group < groupCount && *groupAttributes[group] != *attributes) ++group;
        if (group == groupCount) {
            if (groupCount == std::max(maxGroups, 1)) return 0;
            groupAttributes[group] = attributes;
            groupFaceCounts[group] = 0;
            ++groupCount;
        }
        groupOf[i] = group;
        ++groupFaceCounts[group];
    }

    for (int group = 0; group < groupCount; ++group) {
        groupFaces[group] =
            static_cast<Zel3DFaceGP**>(std::malloc(size_t(groupFaceCounts[group]) * sizeof(Zel3DFaceGP*)));
        if (groupFaces[group]) {
            groupFaceCounts[group] = 0;
            continue;
        }
        while (group > 0) std::free(groupFaces[--group]);
        ZelTellShortMemory();
        return 0;
    }
    for (size_t i = 0; i < faces.size(); ++i)
        if (const int group = groupOf[i]; group != none)
            groupFaces[group][groupFaceCounts[group]++] = faces[i].face.Get();
    return groupCount;
}

unsigned int ZelVizVertexBufferObjectTools::NewIndicesCount(Zel3DFaceGP** faces, unsigned int& vertexCount,
                                                            unsigned int& fanCount, unsigned int& triangleIndexCount,
                                                            unsigned int& stripIndexCount, unsigned int& fanIndexCount,
                                                            int faceCount)
{
    vertexCount = fanCount = triangleIndexCount = stripIndexCount = fanIndexCount = 0;
    if (!faces || faceCount <= 0) return 0;
    const MergedSize size = Measure({faces, size_t(faceCount)});
    constexpr size_t most = std::numeric_limits<uint32_t>::max() / 3; // float offsets take 32 bits
    if (size.vertices > most || size.triangles + size.strip > most) return 0;
    vertexCount = unsigned(size.vertices);
    triangleIndexCount = unsigned(size.triangles);
    stripIndexCount = unsigned(size.strip);
    return triangleIndexCount + stripIndexCount;
}

unsigned int* ZelVizVertexBufferObjectTools::AllowFacesToRegroup(
    SurfacicRepGeometry* geometry, unsigned int withMaterial, unsigned int* vertexCounts, unsigned int* fanCounts,
    unsigned int* triangleIndexCounts, unsigned int* stripIndexCounts, unsigned int* fanIndexCounts, int& groupCount,
    int* groupFaceCounts, ZelGraphicAttributeSet**& groupAttributes, Zel3DFaceGP***& groupFaces)
{
    groupCount = 0;
    if (!geometry) return nullptr;
    s_merged = {};
    for (const SurfacicRepFace& face : geometry->faces) {
        if (!face.face) continue;
        if (face.face->GetAllocationMode() & ZelNeverRegroup) return nullptr;
        ZelVizVertexBuffer* buffer = face.face->GetVertexBuffer();
        if (!withMaterial || !buffer) continue;
        s_merged.textures |= buffer->HasTextures() != 0;
        s_merged.tangents |= buffer->HasTangents() != 0;
    }

    const int groups = RegroupSameAttributeFace(groupFaces, groupAttributes, geometry, MaxGroups,
                                                int(geometry->faces.size()), groupFaceCounts);
    if (groups == 0) return nullptr;
    auto* indexCounts = static_cast<unsigned int*>(std::malloc(size_t(groups) * sizeof(unsigned int)));
    if (!indexCounts) ZelTellShortMemory();
    groupCount = groups;
    for (int group = 0; indexCounts && group < groups; ++group)
        indexCounts[group] =
            NewIndicesCount(groupFaces[group], vertexCounts[group], fanCounts[group], triangleIndexCounts[group],
                            stripIndexCounts[group], fanIndexCounts[group], groupFaceCounts[group]);
    return indexCounts;
}

int ZelVizVertexBufferObjectTools::RegroupFaces(Zel3DFaceGP** faces, unsigned int vertexCount, unsigned int,
                                                unsigned int indexCount, unsigned int triangleIndexCount,
                                                unsigned int stripIndexCount, unsigned int, int faceCount,
                                                unsigned char& sharedFlag, Zel3DFaceGP** mergedFace,
                                                ZelVizVertexBuffer** mergedBuffer)
{
    *mergedFace = nullptr;
    *mergedBuffer = nullptr;
    if (!faces || faceCount <= 0 || indexCount == 0 || indexCount != triangleIndexCount + stripIndexCount) return 0;
    const ShortMemoryWatch watch;
    return ZelFailWhenMemoryIsShort(0, [&] {
        auto buffer = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizVertexBufferForBufferedFace);
        if (buffer->Allocate(vertexCount, vertexCount, s_merged.textures, 3, 0, s_merged.tangents, 0) != S_OK) return 0;
        FaceMerger merger(*buffer, {vertexCount, triangleIndexCount, stripIndexCount});
        if (!merger.Merge({faces, size_t(faceCount)})) return 0;
        if (merger.HasSharedVertices()) sharedFlag = 0;

        auto face = ZelRef<Zel3DFaceGP>::Take(
            new Zel3DFaceGP(nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 3,
                            ZelCopyVertices | ZelCopyNormals | ZelCopyTextures, nullptr));
        merger.FillFace(*face);
        if (watch.HasSeenAny()) return 0;
        buffer->SetStorageId(0); // wants a place in the GPU
        *mergedFace = face.Detach();
        *mergedBuffer = buffer.Detach();
        return 1;
    });
}
