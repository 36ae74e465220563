#include "kernel/reps/ZelVizUV3DRep.h"

#include "kernel/refinement/ZelKVRefinementEngine.h"
#include "kernel/reps/UVRefinement.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/vertexbuffers/VertexCopier.h"
#include "kernel/vertexbuffers/ZelViz3DFaceTrianglesIterator.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "platform/framework/ZelError.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>

using namespace zel;

HRESULT ZelVizUV3DRep::ActivateRefinement(ZelRender& render, int inside)
{
    float quality = m_mesh0Quality;
    if (quality == Unset) {
        const unsigned int change = GetVertexBuffer() ? GetVertexBuffer()->GetChange() : 0;
        if (m_measuredQuality < 0 || m_measuredAt != change) {
            m_measuredQuality = MeasureQuality();
            m_measuredAt = change;
        }
        quality = m_measuredQuality;
    }
    return ActivateUVRefinement(render, inside, GetBoundingElement(), quality);
}

float ZelVizUV3DRep::MeasureQuality() const
{
    ZelVizVertexBuffer* const buffer = GetVertexBuffer();
    if (!buffer) return 0;
    ZelKVRefinementEngine engine;
    float deviation = 0;
    const auto take = [&](auto* primitive, auto&... where) {
        if (primitive) deviation = std::max(deviation, engine.GetDeviation(*primitive, where...));
    };
    for (const ZelVizPrimitiveSet* set : GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            take(dynamic_cast<ZelVizUV3DFace*>(primitive), *buffer);
            take(dynamic_cast<ZelVizUV3DEdge*>(primitive), *buffer);
            take(dynamic_cast<ZelVizUV3DLine*>(primitive));
        }
    return 2 * deviation; // half a pixel
}

HRESULT ZelVizUV3DRep::GetIndex(unsigned long id, unsigned int& index)
{
    unsigned int count = 0;
    for (const ZelVizPrimitiveSet* set : GetPrimitiveSets()) count += set ? set->GetCount() : 0;
    for (unsigned int i = 0; i < count; ++i) {
        ZelVizGeomType kind;
        ZelVizPrimitive* const primitive = GetSubElement(i, kind);
        if (!primitive || primitive->GetId() != id) continue;
        index = i;
        return S_OK;
    }
    return E_FAIL;
}

// --- Vertices for each face ---

namespace {
// Everything that refers to the vertices of a rep, face by face, and the numbers that it gets.
class Explosion {
public:
    Explosion(const ZelVizVertexBufferRep& rep, unsigned int vertexCount);
    bool Number(); // false: something refers to vertices that aren't there
    size_t GetVertexCount() const { return m_vertices.size(); }
    void WidenFaces(); // throws when memory is short
    void CopyVertices(ZelVizVertexBuffer& from, ZelVizVertexBuffer& to) const;
    void Renumber();

private:
    struct Vertex {
        uint32_t source;
        const float* normal; // of its face, when that has one for all of it
    };
    // The points of an edge as a face sees them, or those of an edge without faces.
    struct Side {
        size_t face;
        ZelViz3DEdge* edge;
        int side;
        std::vector<uint32_t> numbers;
    };
    void AddEdge(ZelViz3DEdge* edge);
    bool Take(uint32_t vertex, const float* normal, std::vector<uint32_t>& numbers);

    std::vector<ZelViz3DFace*> m_faces;
    std::vector<std::vector<uint32_t>> m_faceNumbers;
    std::unordered_map<const ZelViz3DFace*, size_t> m_places;
    std::vector<Side> m_sides;
    std::vector<ZelVizIndexed3DMarker*> m_markers;
    std::vector<uint32_t> m_markerNumbers;

    std::vector<uint32_t> m_copies; // for each vertex the number of its last copy, from 1 on
    std::vector<Vertex> m_vertices;
    size_t m_first = 0; // of the present face
};

Explosion::Explosion(const ZelVizVertexBufferRep& rep, unsigned int vertexCount) : m_copies(vertexCount)
{
    const ZelVizPrimitiveSet* const faces = rep.FindPrimitiveSet(ZelGeomFaces);
    for (unsigned int i = 0; i < faces->GetCount(); ++i)
        if (auto* face = ZelViz3DFace::From(faces->GetPrimitive(i));
            face && m_places.emplace(face, m_faces.size()).second)
            m_faces.push_back(face);
    for (ZelViz3DFace* face : m_faces) {
        unsigned int count = 0;
        ZelViz3DEdge** edges = nullptr;
        if (face->GetBorderEdges(count, edges) != S_OK) continue;
        for (unsigned int i = 0; i < count; ++i) AddEdge(edges[i]);
    }
    for (const ZelVizPrimitiveSet* set : rep.GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            AddEdge(dynamic_cast<ZelViz3DEdge*>(primitive));
            if (auto* marker = dynamic_cast<ZelVizIndexed3DMarker*>(primitive)) m_markers.push_back(marker);
        }

    // Each edge once for each side, behind the face that it belongs to.
    const auto key = [](const Side& side) { return std::tuple(side.face, side.edge, side.side); };
    std::sort(m_sides.begin(), m_sides.end(), [=](const Side& a, const Side& b) { return key(a) < key(b); });
    const auto last =
        std::unique(m_sides.begin(), m_sides.end(), [=](const Side& a, const Side& b) { return key(a) == key(b); });
    m_sides.erase(last, m_sides.end());
}

void Explosion::AddEdge(ZelViz3DEdge* edge)
{
    if (!edge) return;
    ZelViz3DFace* faces[2] = {};
    edge->GetAdjacentFaces(faces[0], faces[1]);
    bool hasFace = false;
    for (const int side : {0, 1})
        if (const auto place = m_places.find(faces[side]); place != m_places.end()) {
            m_sides.push_back({place->second, edge, side, {}});
            hasFace = true;
        }
    if (!hasFace) m_sides.push_back({m_faces.size(), edge, 0, {}});
}

bool Explosion::Take(uint32_t vertex, const float* normal, std::vector<uint32_t>& numbers)
{
    if (vertex >= m_copies.size()) return false;
    if (m_copies[vertex] <= m_first) {
        m_vertices.push_back({vertex, normal});
        m_copies[vertex] = uint32_t(m_vertices.size());
    }
    numbers.push_back(m_copies[vertex] - 1);
    return true;
}

bool Explosion::Number()
{
    auto side = m_sides.begin();
    for (size_t f = 0; f <= m_faces.size(); ++f) { // behind the last one what has no face
        m_first = m_vertices.size();
        const float* const normal = f < m_faces.size() ? m_faces[f]->GetParts().normal : nullptr;
        if (f < m_faces.size()) {
            const ZelViz3DFaceTrianglesIterator indices(*m_faces[f]);
            std::vector<uint32_t>& numbers = m_faceNumbers.emplace_back();
            for (unsigned int i = 0; i < indices.GetNbIndices(); ++i)
                if (!Take(indices.GetIndex(i), normal, numbers)) return false;
        }
        for (; side != m_sides.end() && side->face == f; ++side) {
            const auto* const uvEdge = dynamic_cast<ZelVizUV3DEdge*>(side->edge);
            const IndexList list = uvEdge ? uvEdge->GetIndicesOnSide(side->side) : side->edge->GetIndices();
            for (unsigned int i = 0; i < list.count; ++i)
                if (!Take(list.Vertex(i), normal, side->numbers)) return false;
        }
    }
    for (const ZelVizIndexed3DMarker* marker : m_markers)
        if (!Take(marker->GetVertex(), nullptr, m_markerNumbers)) return false;
    return 3 * m_vertices.size() <= std::numeric_limits<uint32_t>::max();
}

void Explosion::WidenFaces()
{
    for (size_t f = 0; f < m_faces.size(); ++f) {
        const std::vector<uint32_t>& numbers = m_faceNumbers[f];
        if (numbers.empty()) continue;
        const uint32_t largest = *std::max_element(numbers.begin(), numbers.end());
        const unsigned int width = ZelIndexWidthFor(m_faces[f]->IsPacked() ? largest : 3 * largest);
        if (width > m_faces[f]->GetParts().width) m_faces[f]->ConvertIndicesTo(width, 0);
    }
}

void Explosion::CopyVertices(ZelVizVertexBuffer& from, ZelVizVertexBuffer& to) const
{
    const VertexCopier copier(from, to);
    for (size_t i = 0; i < m_vertices.size(); ++i) {
        copier.Copy(m_vertices[i].source, 1, i);
        if (m_vertices[i].normal) std::copy_n(m_vertices[i].normal, 3, to.GetNormals() + 3 * i);
    }
}

void Explosion::Renumber()
{
    for (size_t f = 0; f < m_faces.size(); ++f) {
        ZelViz3DFaceTrianglesIterator indices(*m_faces[f]);
        for (unsigned int i = 0; i < indices.GetNbIndices(); ++i) indices.SetIndex(i, m_faceNumbers[f][i]);
        m_faces[f]->IndicesChanged();
    }
    const auto byEdge = [](const Side& a, const Side& b) {
        return std::tuple(a.edge, a.side) < std::tuple(b.edge, b.side);
    };
    std::sort(m_sides.begin(), m_sides.end(), byEdge);
    for (auto own = m_sides.begin(); own != m_sides.end();) {
        ZelViz3DEdge& edge = *own->edge;
        auto* const uvEdge = dynamic_cast<ZelVizUV3DEdge*>(&edge);
        const auto second = own + 1;
        const bool hasSecond = second != m_sides.end() && second->edge == &edge;
        if (!edge.IsPacked())
            for (auto side = own; side <= own + hasSecond; ++side)
                for (uint32_t& number : side->numbers) number *= 3;
        edge.ChangeIndices(own->numbers.data(), unsigned(own->numbers.size()), ZelIntIndices);
        if (uvEdge && hasSecond)
            uvEdge->ChangeIndicesInFace2(second->numbers.data(), ZelIntIndices);
        else if (uvEdge)
            uvEdge->FreeIndicesInFace2();
        edge.CompressIndices();
        own += 1 + hasSecond;
    }
    for (size_t i = 0; i < m_markers.size(); ++i) m_markers[i]->SetVertex(m_markerNumbers[i]);
}
}

HRESULT ZelVizUV3DRep::Explode()
{
    if (IsExploded()) return S_OK;
    ZelVizVertexBuffer* const buffer = GetVertexBuffer();
    ZelVizPrimitiveSet* const faces = FindPrimitiveSet(ZelGeomFaces);
    if (!buffer || !buffer->GetVertices() || !faces) return S_FALSE;

    // Everything that can fail comes first.
    Explosion explosion(*this, buffer->GetNumberOfVertices());
    if (!explosion.Number()) return E_FAIL;
    const auto total = unsigned(explosion.GetVertexCount());
    const auto exploded = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
    const HRESULT result =
        exploded->Allocate(total, total, 1, 3, buffer->HasUV(), buffer->HasTangents() && buffer->HasBinormals(), 0);
    if (result != S_OK) return result;
    try {
        explosion.WidenFaces();
    } catch (const ZelResourceError&) {
        return E_OUTOFMEMORY;
    }

    explosion.CopyVertices(*buffer, *exploded);
    explosion.Renumber();
    SetVertexBuffer(exploded.Get());
    SetExploded();
    return S_OK;
}

void ZelVizUV3DRep::UpdateTextureCoordinates(ZelMappingOperator* mapping)
{
    if (!mapping || !GetVertexBuffer() || Explode() != S_OK) return;
    UpdateTexturesOfFaces(*mapping);
}
