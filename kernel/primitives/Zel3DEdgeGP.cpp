#include "kernel/primitives/Zel3DEdgeGP.h"

#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DBoundingGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <array>
#include <tuple>
#include <unordered_map>
#include <vector>

using namespace zel;

// --- Life ---

Zel3DEdgeGP::Zel3DEdgeGP() = default;

Zel3DEdgeGP::Zel3DEdgeGP(Zel3DBoundingGP* first, Zel3DBoundingGP* second, const int* offsets, int count)
    : m_first(ZelRef<Zel3DBoundingGP>::Share(first)), m_second(ZelRef<Zel3DBoundingGP>::Share(second)),
      m_edge(new ZelViz3DEdge(reinterpret_cast<const unsigned int*>(offsets), unsigned(std::max(count, 0)),
                              ZelIntIndices, 1))
{
}

Zel3DEdgeGP::~Zel3DEdgeGP() { ZelVizPrimitive::Destroy(m_edge); }

Zel3DEdgeGP* Zel3DEdgeGP::Clone(Zel3DBoundingGP* first, Zel3DBoundingGP* second) const
{
    auto copy = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP);
    copy->CopyEdge(*this, first, second);
    return copy.Detach();
}

void Zel3DEdgeGP::CopyEdge(const Zel3DEdgeGP& other, Zel3DBoundingGP* first, Zel3DBoundingGP* second)
{
    CopyAttached(other);
    m_first = ZelRef<Zel3DBoundingGP>::Share(first);
    m_second = ZelRef<Zel3DBoundingGP>::Share(second);
    SetVizPrimitive(other.m_edge, 1);
}

void Zel3DEdgeGP::Empty()
{
    if (m_edge) m_edge->Empty();
    m_first = m_second = {};
}

std::vector<ZelMathVectorf> Zel3DEdgeGP::GetOutwards(std::span<const Zel3DEdgeGP* const> edges)
{
    using Place = std::array<float, 3>;
    const auto getPlace = [](const float* point) { return Place{point[0], point[1], point[2]}; };
    struct Corner { // the point of an edge, to be found by one of its faces
        size_t face;
        Place place;
        ZelMathVectorf* outward;
    };
    size_t pointCount = 0;
    for (const Zel3DEdgeGP* edge : edges) pointCount += edge ? size_t(edge->GetSize()) : 0;
    std::vector<ZelMathVectorf> outwards(pointCount);
    std::vector<Zel3DBoundingGP*> faces;
    std::unordered_map<Zel3DBoundingGP*, size_t> numbers;
    std::vector<Corner> corners;
    corners.reserve(2 * pointCount);
    ZelMathVectorf* outward = outwards.data();
    for (const Zel3DEdgeGP* edge : edges) {
        if (!edge || !edge->m_edge) continue;
        const IndexList list = edge->m_edge->GetIndices();
        Zel3DBoundingGP *const first = edge->m_first.Get(), *const second = edge->m_second.Get();
        ZelVizVertexBuffer* const buffer = first ? first->GetVertexBuffer() : nullptr;
        const float* const vertices = buffer ? buffer->GetVertices() : nullptr;
        for (Zel3DBoundingGP* const face : {first, second}) {
            if (!vertices || !face) continue;
            const auto [number, isNew] = numbers.try_emplace(face, faces.size());
            if (isNew) faces.push_back(face);
            for (unsigned int j = 0; j < list.count; ++j)
                if (const unsigned int vertex = list.Vertex(j); vertex < buffer->GetNumberOfVertices())
                    corners.push_back({number->second, getPlace(vertices + 3 * size_t(vertex)), outward + j});
        }
        outward += list.count;
    }
    std::ranges::sort(corners, {}, [](const Corner& corner) { return std::tie(corner.face, corner.place); });

    const auto add = [](const Corner& corner, const float* n) { // each way once: a face may have many vertices there
        constexpr float whole = 0.99f;
        const ZelMathVectorf normal(n[0], n[1], n[2]);
        if (*corner.outward * normal < whole) *corner.outward += normal;
    };
    for (auto end = corners.begin(); end != corners.end();) {
        const auto begin = end;
        end = std::ranges::upper_bound(begin, corners.end(), begin->face, {}, &Corner::face);
        const Mesh mesh(*faces[begin->face]);
        if (const float* const flat = mesh.GetParts().normal) {
            for (auto corner = begin; corner != end; ++corner) add(*corner, flat);
            continue;
        }
        const float low = begin->place[0], high = std::prev(end)->place[0]; // beside few edges lie most vertices
        const auto look = [&](unsigned int offset) {
            const float* const normal = mesh.GetNormal(offset);
            if (!normal || mesh.GetVertices()[offset] < low || mesh.GetVertices()[offset] > high) return;
            for (const Corner& corner :
                 std::ranges::equal_range(begin, end, getPlace(mesh.GetVertices() + offset), {}, &Corner::place))
                add(corner, normal);
        };
        if (mesh.GetVertexCount() > 3 * mesh.CountTriangles()) // most belong to other faces
            mesh.ForEachTriangle([&](auto... offsets) { (look(offsets), ...); });
        else
            for (unsigned int i = 0; i < mesh.GetVertexCount(); ++i) look(3 * i);
    }
    return outwards;
}

// --- Drawing ---

void Zel3DEdgeGP::Draw(ZelRender& render)
{
    if (m_first) render.Draw3DEdge(*this);
}

void Zel3DEdgeGP::DrawM(ZelRender& render, Zel3DEdgeGP** edges, int count, int first)
{
    render.Draw3DEdges(edges, count, first);
}

int Zel3DEdgeGP::DetailCulling(ZelRender* render)
{
    ZelVizVertexBuffer* buffer = m_first ? m_first->GetVertexBuffer() : nullptr;
    if (!render || !buffer) return 1;
    render->SetCurrentVertexBuffer(buffer);
    return m_edge ? m_edge->DetailCulling(render) : 1;
}

// --- Content ---

void Zel3DEdgeGP::Get(Zel3DBoundingGP** first, Zel3DBoundingGP** second, float** vertices, int** offsets, int* count)
{
    *first = m_first.Get();
    *second = m_second.Get();
    *vertices = nullptr;
    *offsets = nullptr;
    *count = 0;
    if (!m_first) return;

    int allocated = 0, vertexFloats = 0;
    m_first->GetVertices(&allocated, vertices, &vertexFloats);
    if (allocated) { // made for this call only
        m_first->ClearVertices(&allocated, vertices, &vertexFloats);
        *vertices = nullptr;
        return;
    }
    if (!m_edge) return;
    *offsets = reinterpret_cast<int*>(m_edge->GetOffsets());
    *count = GetSize();
}

int Zel3DEdgeGP::GetSize() const { return m_edge ? int(m_edge->GetIndices().count) : 0; }

HRESULT Zel3DEdgeGP::SetFaces(Zel3DBoundingGP* first, Zel3DBoundingGP* second)
{
    ZelVizVertexBuffer* buffer = first ? first->GetVertexBuffer() : nullptr;
    if (buffer && GetSize() > 0) {
        const uint64_t lastOffset = uint64_t(m_edge->GetMaxIndex()) * m_edge->GetIndices().factor;
        if (lastOffset + 3 > 3 * uint64_t(buffer->GetNumberOfVertices())) return E_FAIL;
    }
    m_first = ZelRef<Zel3DBoundingGP>::Share(first);
    m_second = ZelRef<Zel3DBoundingGP>::Share(second);
    return S_OK;
}

ZelVizPrimitive* Zel3DEdgeGP::GetVizPrimitive(int& allocated)
{
    allocated = 0;
    return m_edge;
}

void Zel3DEdgeGP::SetVizPrimitive(ZelVizPrimitive* edge, int copy)
{
    if (edge == m_edge) return;
    auto* next = static_cast<ZelViz3DEdge*>(edge);
    if (copy && next) next = new ZelViz3DEdge(*next);
    ZelVizPrimitive::Destroy(m_edge);
    m_edge = next;
}

HRESULT Zel3DEdgeGP::GetCrvParams(float** parameters)
{
    *parameters = nullptr;
    return E_NOTIMPL;
}

HRESULT Zel3DEdgeGP::GetTangents(float** tangents)
{
    *tangents = nullptr;
    return E_NOTIMPL;
}

// --- Streaming ---

namespace {
constexpr int CodedIndicesSince = 1000501, VertexNumbersSince = 1100600, BasePartSince = 1100910,
              VizRecordSince = 1101410;
}

void Zel3DEdgeGP::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelTagEdge);
    StreamRecord(streamer);
}

void Zel3DEdgeGP::StreamRecord(ZelStreamer& streamer)
{
    const int version = streamer.GetVersion();
    if (version >= BasePartSince) ZelGraphicPrimitive::Stream(streamer, 0);
    if (!StreamsGeometry(streamer)) return;
    const IndexList list = m_edge ? m_edge->GetIndices() : IndexList();
    if (version >= VizRecordSince)
        streamer.WriteUInt(list.count);
    else
        streamer.WriteInt(int(list.count), 0);
    for (unsigned int i = 0; i < list.count; ++i) streamer.packc(int(list.Vertex(i)));
}

void Zel3DEdgeGP::UnStream(ZelStreamer& streamer)
{
    const int version = streamer.GetVersion();
    if (version >= BasePartSince) ZelGraphicPrimitive::UnStream(streamer);
    if (!StreamsGeometry(streamer)) return;
    if (version < VizRecordSince) {
        UnStreamOld(streamer);
        return;
    }
    SetVizPrimitive(new ZelViz3DEdge, 0);
    m_edge->UnStream(streamer);
}

// Float offsets at first, then vertex numbers. SetFaces tells offsets that lead nowhere.
void Zel3DEdgeGP::UnStreamOld(ZelStreamer& streamer)
{
    const int version = streamer.GetVersion();
    const bool coded = version >= CodedIndicesSince;
    int stored = 0;
    streamer.ReadInt(stored);
    const int count = coded ? streamer.CheckIndexCount(stored) : streamer.CheckCount(stored, sizeof(int));
    std::vector<unsigned int> offsets(size_t(count), 0);
    if (!coded)
        streamer.ReadInt(reinterpret_cast<int*>(offsets.data()), count);
    else if (version < VertexNumbersSince)
        streamer.ReadIndexArray(offsets.data(), count, 1, ~0u);
    else
        streamer.ReadIndexArray(offsets.data(), count, 3);
    SetVizPrimitive(new ZelViz3DEdge(offsets.data(), unsigned(count), ZelIntIndices, 1), 0);
}

void Zel3DEdgeGP::Skip(ZelStreamer& streamer)
{
    Zel3DEdgeGP skipped;
    skipped.UnStream(streamer);
}
