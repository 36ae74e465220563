// The two forms of a surfacic rep: faces on buffers of their own, or all on one.
#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizEditMode.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <deque>
#include <numeric>
#include <unordered_map>

using namespace zel;

namespace {
// Faces that change their buffer, each once, with the edges whose indices change along.
class ChangingFaces {
public:
    void Add(Zel3DFaceGP& face, int lodLevel)
    {
        if (!face.GetVizFace() || !face.GetVertexBuffer() || !m_byFace.try_emplace(&face, nullptr).second) return;
        ZelVizEditModeList_& item = m_items.emplace_back();
        item.face = face.GetVizFace();
        item.faceGP = &face;
        item.lodLevel = unsigned(lodLevel);
        item.vertexBuffer = face.GetVertexBuffer();
        m_byFace[&face] = &item;
        m_list.Append(&item);
    }
    void AddEdge(const Zel3DEdgeGP& edge)
    {
        const auto found = m_byFace.find(edge.GetFirstFace());
        if (found != m_byFace.end()) found->second->edges.Append(edge.GetVizEdge());
    }

    HRESULT Strip(ZelRef<ZelVizVertexBuffer>& shared)
    {
        ZelVizVertexBuffer* made = nullptr;
        const HRESULT result = ZelVizStripGeometry(m_list, made);
        shared = ZelRef<ZelVizVertexBuffer>::Take(made);
        if (!made) return result;
        for (const ZelVizEditModeList_& item : m_items) {
            item.faceGP->SetVertexBuffer(made);
            item.faceGP->SetAllocationMode(item.face->GetNormal() ? ZelCopyNormals : ZelBorrowAll);
        }
        return result;
    }

    HRESULT Explode(ZelVizVertexBuffer* shared)
    {
        const HRESULT result = ZelVizExplodeGeometry(m_list, shared);
        for (const ZelVizEditModeList_& item : m_items) {
            if (item.vertexBuffer == item.faceGP->GetVertexBuffer()) continue;
            item.faceGP->SetVertexBuffer(item.vertexBuffer);
            item.faceGP->SetAllocationMode(ZelCopyVertices | ZelCopyNormals | ZelCopyTextures);
            item.vertexBuffer->Release();
        }
        return result;
    }

private:
    std::deque<ZelVizEditModeList_> m_items;
    ZelVizPtrList<ZelVizEditModeList_> m_list;
    std::unordered_map<const Zel3DBoundingGP*, ZelVizEditModeList_*> m_byFace;
};

// Edges are sub-elements of their own and elements of GP sets. The visit may replace them.
template<class Visit> void ForEachEdge(ZelSurfacicRep& rep, Visit visit)
{
    const int count = rep.GetNumberOfGeomElements();
    for (int i = rep.GeomNumberOfFaces(); i < count; ++i) {
        ZelGraphicPrimitive* gp = rep.GetGeomElement(i);
        if (gp && gp->IsAKindOf(Zel3DEdgeGP::MetaObject())) visit(i, static_cast<Zel3DEdgeGP&>(*gp));
    }
}

// Copies of all faces and edges change first: when memory is short, the rep finds its own unchanged.
class Copies {
public:
    Copies(ZelSurfacicRep& rep, const SurfacicRepGeometry& geometry, ChangingFaces& changing)
    {
        const auto copy = [&](Zel3DFaceGP& former, int lodLevel) {
            auto face = ZelRef<Zel3DFaceGP>::Take(former.Clone());
            changing.Add(*face, lodLevel);
            return face;
        };
        for (const SurfacicRepFace& former : geometry.faces) {
            m_faces.push_back(former.face ? copy(*former.face, 0) : ZelRef<Zel3DFaceGP>());
            if (former.face) m_copies.try_emplace(former.face.Get(), m_faces.back().Get());
        }
        ForEachEdge(rep, [&](int index, const Zel3DEdgeGP& former) {
            auto edge =
                ZelRef<Zel3DEdgeGP>::Take(former.Clone(CopyOf(former.GetFirstFace()), CopyOf(former.GetSecondFace())));
            changing.AddEdge(*edge);
            m_edges.emplace_back(index, std::move(edge));
        });
        for (int i = 0; i < rep.NumberOfLODs(); ++i)
            m_lods.push_back(copy(*geometry.extras->lods[size_t(i)].face, i + 1));
    }

    // Former ones that nobody else holds stay, since callers may know them, and get what their copies have.
    void KeepFormer(ZelSurfacicRep& rep, const SurfacicRepGeometry& geometry)
    {
        const auto isFree = [](ZelGraphicPrimitive& gp, uint32_t links) {
            gp.AddRef();
            return gp.Release() == 1 + links;
        };
        std::unordered_map<const Zel3DBoundingGP*, uint32_t> links; // to faces, from edges that stay
        std::vector<std::pair<Zel3DEdgeGP*, ZelRef<Zel3DEdgeGP>*>> edges;
        for (auto& [index, copy] : m_edges) {
            auto* const former = static_cast<Zel3DEdgeGP*>(rep.GetGeomElement(index));
            if (!isFree(*former, 0)) continue;
            edges.emplace_back(former, &copy);
            ++links[former->GetFirstFace()];
            ++links[former->GetSecondFace()];
        }
        std::vector<std::pair<Zel3DFaceGP*, ZelRef<Zel3DFaceGP>*>> faces;
        const auto look = [&](Zel3DFaceGP* former, ZelRef<Zel3DFaceGP>& copy) {
            if (former && isFree(*former, links[former])) faces.emplace_back(former, &copy);
        };
        for (size_t i = 0; i < m_faces.size(); ++i) look(geometry.faces[i].face.Get(), m_faces[i]);
        for (size_t i = 0; i < m_lods.size(); ++i) look(geometry.extras->lods[i].face.Get(), m_lods[i]);

        // From here on nothing needs memory.
        for (const auto& [former, copy] : faces) {
            former->ExchangeGeometry(**copy);
            m_copies.erase(former);
            *copy = ZelRef<Zel3DFaceGP>::Share(former);
        }
        for (const auto& [former, copy] : edges) {
            former->ExchangeIndices(**copy);
            former->SetFaces(CopyOf(former->GetFirstFace()), CopyOf(former->GetSecondFace()));
            *copy = ZelRef<Zel3DEdgeGP>::Share(former);
        }
    }

    // Whoever else holds the former ones, such as another rep, finds them unchanged.
    void TakePlaces(ZelSurfacicRep& rep, SurfacicRepGeometry& geometry)
    {
        for (auto& [index, edge] : m_edges) rep.SetGeomElement(index, edge.Detach());
        for (size_t i = 0; i < m_faces.size(); ++i) geometry.faces[i].face = std::move(m_faces[i]);
        for (size_t i = 0; i < m_lods.size(); ++i) geometry.extras->lods[i].face = std::move(m_lods[i]);
    }

private:
    Zel3DBoundingGP* CopyOf(Zel3DBoundingGP* face) const
    {
        const auto found = m_copies.find(face);
        return found != m_copies.end() ? found->second : face;
    }

    std::unordered_map<const Zel3DBoundingGP*, Zel3DFaceGP*> m_copies; // of faces that edges may name
    std::vector<ZelRef<Zel3DFaceGP>> m_faces, m_lods;
    std::vector<std::pair<int, ZelRef<Zel3DEdgeGP>>> m_edges;
};

template<class Change>
HRESULT ChangeCopies(ZelSurfacicRep& rep, SurfacicRepGeometry& geometry, bool keepsFaces, Change change)
{
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&]() -> HRESULT {
        const ShortMemoryWatch watch;
        ChangingFaces changing;
        Copies copies(rep, geometry, changing);
        const HRESULT result = change(changing);
        if (watch.HasSeenAny()) return E_OUTOFMEMORY;
        if (keepsFaces) copies.KeepFormer(rep, geometry);
        copies.TakePlaces(rep, geometry);
        return result;
    });
}
}

int ZelSurfacicRep::SetEditMode(int mode)
{
    const bool stripped = m_geometry.vertexBuffer != nullptr;
    if ((mode == 1 && !stripped) || (mode == 0 && stripped)) return 0;
    return mode ? ExplodeGeometry() : StripGeometry();
}

HRESULT ZelSurfacicRep::StripGeometry()
{
    ZelRef<ZelVizVertexBuffer> shared;
    const HRESULT result =
        ChangeCopies(*this, m_geometry, false, [&](ChangingFaces& changing) { return changing.Strip(shared); });
    if (result == E_OUTOFMEMORY) return result;
    SetVertexBuffer(shared.Get());
    FacesChanged();
    return result;
}

HRESULT ZelSurfacicRep::ExplodeGeometry() { return Explode(true); }

HRESULT ZelSurfacicRep::Explode(bool keepsFaces)
{
    const HRESULT result = ChangeCopies(*this, m_geometry, keepsFaces, [&](ChangingFaces& changing) {
        return changing.Explode(m_geometry.vertexBuffer);
    });
    if (result == E_OUTOFMEMORY) return result;
    SetVertexBuffer(nullptr);
    FacesChanged();
    DropMergedEdge();
    return result;
}

Zel3DFaceGP* ZelSurfacicRep::ReallocateFace(unsigned int index)
{
    const auto faceCount = unsigned(GeomNumberOfFaces());
    const bool isLOD = index >= faceCount;
    Zel3DFaceGP* former = isLOD ? LODFace(int(index - faceCount)) : GeomFace(int(index));
    if (!former) return nullptr;

    ZelRef<Zel3DFaceGP> face;
    std::vector<std::pair<int, ZelRef<Zel3DEdgeGP>>> edges;
    const ShortMemoryWatch watch;
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] {
        face = ZelRef<Zel3DFaceGP>::Take(former->Clone());
        ChangingFaces changing;
        changing.Add(*face, 0);
        ForEachEdge(*this, [&](int i, const Zel3DEdgeGP& edge) {
            Zel3DBoundingGP *first = edge.GetFirstFace(), *second = edge.GetSecondFace();
            if (first != former && second != former) return;
            edges.emplace_back(i, ZelRef<Zel3DEdgeGP>::Take(edge.Clone(first == former ? face.Get() : first,
                                                                       second == former ? face.Get() : second)));
            changing.AddEdge(*edges.back().second);
        });
        return former->GetVertexBuffer() ? changing.Explode(former->GetVertexBuffer()) : S_OK;
    });
    if (result < 0 || watch.HasSeenAny()) return nullptr;

    Changed();
    for (auto& [i, edge] : edges) SetGeomElement(i, edge.Detach());
    Zel3DFaceGP* made = face.Get();
    if (isLOD)
        m_geometry.extras->lods[index - faceCount].face = std::move(face);
    else
        SetGeomElement(int(index), face.Detach());
    return made;
}

// --- One mesh of all faces ---

namespace {
// A mesh without shared vertices: each corner has its own position, normal and texture coordinates.
struct Corners {
    std::vector<float> vertices, normals, textures;
    std::vector<int> triangles, strips, stripSizes, fans, fanSizes;
    bool hasTextures;

    bool Add(Zel3DFaceGP& face);
};

bool Corners::Add(Zel3DFaceGP& face)
{
    const zel::Mesh mesh(face);
    if (!mesh.GetFace() || (!mesh.GetParts().normal && !face.GetVertexBuffer()->GetNormals())) return false;
    const float* coordinates = hasTextures ? face.GetVertexBuffer()->GetTextures() : nullptr;
    const ZelViz3DFace::Parts parts = mesh.GetParts();
    const size_t before = vertices.size();
    const auto add = [&](std::vector<int>& indices, const void* from, size_t count) {
        for (size_t i = 0; i < count; ++i) {
            const unsigned int offset = parts.Offset(from, i);
            // A shared buffer has no normals for the vertices of planar faces.
            static constexpr float none[3] = {};
            const float *point = mesh.GetVertices() + offset, *normal = mesh.GetNormal(offset);
            if (!normal) normal = none;
            indices.push_back(int(vertices.size()));
            vertices.insert(vertices.end(), point, point + 3);
            normals.insert(normals.end(), normal, normal + 3);
            if (coordinates) textures.insert(textures.end(), coordinates + offset, coordinates + offset + 3);
        }
    };
    const auto sum = [](const unsigned int* sizes, unsigned int count) {
        return std::accumulate(sizes, sizes + count, size_t(0));
    };
    add(triangles, parts.triangles, 3 * size_t(parts.triangleCount));
    add(strips, parts.strips, sum(parts.stripSizes, parts.stripCount));
    add(fans, parts.fans, sum(parts.fanSizes, parts.fanCount));
    if (vertices.size() > before) hasTextures = coordinates != nullptr;
    stripSizes.insert(stripSizes.end(), parts.stripSizes, parts.stripSizes + parts.stripCount);
    fanSizes.insert(fanSizes.end(), parts.fanSizes, parts.fanSizes + parts.fanCount);
    return true;
}

template<class T> T* HandOut(const std::vector<T>& values)
{
    return values.empty() ? nullptr : ZelCopyArray(values.data(), values.size());
}
}

void ZelSurfacicRep::GroupFaces(float** vertices, int* vertexFloats, float** normals, int* normalFloats,
                                int** triangles, int* triangleCount, int** strips, int* stripCount, int** stripSizes,
                                int** fans, int* fanCount, int** fanSizes, float** textures)
{
    if (!vertices || !normals || !triangles || !strips || !stripSizes || !fans || !fanSizes) return;
    if (!vertexFloats || !normalFloats || !triangleCount || !stripCount || !fanCount) return;
    *vertices = *normals = nullptr;
    *triangles = *strips = *stripSizes = *fans = *fanSizes = nullptr;
    *vertexFloats = *normalFloats = *triangleCount = *stripCount = *fanCount = 0;
    if (textures) *textures = nullptr;

    Corners all;
    all.hasTextures = textures != nullptr;
    for (const SurfacicRepFace& face : m_geometry.faces)
        if (!face.face || !all.Add(*face.face)) return;

    *vertices = HandOut(all.vertices);
    *normals = HandOut(all.normals);
    *vertexFloats = *normalFloats = int(all.vertices.size());
    *triangles = HandOut(all.triangles);
    *triangleCount = int(all.triangles.size() / 3);
    *strips = HandOut(all.strips);
    *stripSizes = HandOut(all.stripSizes);
    *stripCount = int(all.stripSizes.size());
    *fans = HandOut(all.fans);
    *fanSizes = HandOut(all.fanSizes);
    *fanCount = int(all.fanSizes.size());
    if (textures && all.hasTextures) *textures = HandOut(all.textures);
}
