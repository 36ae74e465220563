// What vertex-buffer reps add to the record of 3D reps: buffer, sets and levels of detail.
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/reps/ZelVizVertexBufferRep.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>
#include <typeinfo>
#include <vector>

namespace {
std::unique_ptr<ZelVizPrimitiveSet> ReadSet(ZelStreamer& streamer)
{
    unsigned char tag = 0;
    streamer.ReadUChar(tag);
    std::unique_ptr<ZelVizPrimitiveSet> set;
    if (tag == ZelVizTagSimpleSet) set = std::make_unique<ZelVizSimplePrimitiveSet>();
    if (tag == ZelVizTagExtendedSet) set = std::make_unique<ZelVizExtendedPrimitiveSet>();
    if (set)
        set->UnStream(streamer);
    else
        streamer.SetCorrupted();
    return set;
}

// Readers know only sets with attributes: one without is written with those that it is drawn with. Edges follow the
// colour of their rep.
void WriteSet(ZelStreamer& streamer, ZelVizPrimitiveSet& set)
{
    if (typeid(set) != typeid(ZelVizPrimitiveSet)) return set.Stream(streamer, 1);
    auto** const primitives = new ZelVizPrimitive*[set.GetCount()];
    for (unsigned int i = 0; i < set.GetCount(); ++i) primitives[i] = set.GetPrimitive(i);
    const ZelVizGeomType kind = set.GetKind();
    ZelGraphicAttributeSet look;
    if (kind < ZelGeomPoints || kind == ZelGeomCurves || kind == ZelGeomRepEdges)
        look.SetColor(ZelColorBlack), look.SetThickness(2);
    ZelVizSimplePrimitiveSet complete(set.GetCount(), primitives, &look, kind, 0);
    complete.SetOwnsPrimitives(false);
    complete.Stream(streamer, 1);
}
}

// Lines and symbols have points of their own, but readers refuse a buffer without vertices: a vertex that nothing uses
// goes along.
ZelRef<ZelVizVertexBuffer> ZelVizVertexBufferRep::GetStoredBuffer() const
{
    if (m_buffer && m_buffer->GetVertices() && m_buffer->GetNumberOfVertices() > 0) return m_buffer;
    bool hasOwnPoints = false;
    for (const ZelVizPrimitiveSet* set : GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            if (dynamic_cast<ZelViz3DLine*>(primitive) || dynamic_cast<ZelViz3DMarker*>(primitive) ||
                dynamic_cast<ZelViz3DFixedPlan*>(primitive))
                hasOwnPoints = true;
            else if (ZelVizPrimitiveSet::HasRecord(primitive)) // which may name vertices
                return {};
        }
    if (!hasOwnPoints || m_lods) return {};
    const float origin[3] = {};
    return ZelRef<ZelVizVertexBuffer>::Take(
        new ZelVizOptimizedVertexBuffer(1, 0, origin, nullptr, nullptr, 0, nullptr, nullptr));
}

void ZelVizVertexBufferRep::StreamContent(ZelStreamer& streamer) const
{
    const ZelRef<ZelVizVertexBuffer> buffer = GetStoredBuffer();
    streamer.WriteFloat(GetSag());
    streamer.WriteBoolean(bool(buffer));
    if (!buffer) return;
    buffer->Stream(streamer);
    streamer.SetNumberOfVertices(int(buffer->GetNumberOfVertices()));

    const auto sets = GetPrimitiveSets();
    streamer.WriteUChar(static_cast<unsigned char>(std::count_if(sets.begin(), sets.end(), [](auto* s) { return s; })));
    for (ZelVizPrimitiveSet* set : sets)
        if (set) WriteSet(streamer, *set);

    // Levels of detail travel as one more set, with a sag for each.
    streamer.WriteBoolean(m_lods != nullptr);
    if (!m_lods) return;
    auto** faces = new ZelVizPrimitive*[m_lods->faces.size()];
    auto* looks = new ZelGraphicAttributeSet[m_lods->faces.size()];
    std::vector<float> sags;
    for (size_t i = 0; i < m_lods->faces.size(); ++i) {
        if (!m_lods->faces[i]) continue;
        faces[sags.size()] = m_lods->faces[i];
        looks[sags.size()] = m_lods->attributes[i];
        sags.push_back(m_lods->sags[i + 1]);
    }
    ZelVizExtendedPrimitiveSet set(unsigned(sags.size()), faces, looks, ZelGeomFaces, 0);
    set.SetOwnsPrimitives(false);
    set.Stream(streamer, 1);
    streamer.WriteFloat(sags.data(), int(sags.size()));
}

void ZelVizVertexBufferRep::UnStreamContent(ZelStreamer& streamer)
{
    float sag = 0;
    streamer.ReadFloat(sag);
    SetSag(sag);
    if (!streamer.ReadBoolean()) return;
    const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
    buffer->UnStream(streamer);
    const unsigned int vertexCount = buffer->GetNumberOfVertices();
    if (vertexCount == 0 || streamer.IsCorrupted()) return streamer.SetCorrupted();
    SetVertexBuffer(buffer.Get());
    streamer.SetNumberOfVertices(int(vertexCount)); // indices are compared with it

    unsigned char setCount = 0;
    streamer.ReadUChar(setCount);
    std::vector<std::unique_ptr<ZelVizPrimitiveSet>> read(setCount);
    for (int i = 0; i < setCount && !streamer.IsCorrupted(); ++i) read[i] = ReadSet(streamer);
    auto** sets = static_cast<ZelVizPrimitiveSet**>(std::malloc((setCount + size_t(1)) * sizeof(ZelVizPrimitiveSet*)));
    if (!sets) throw std::bad_alloc();
    std::transform(read.begin(), read.end(), sets, [](auto& set) { return set.release(); });
    SetPrimitiveSets(setCount, sets);

    if (!streamer.ReadBoolean()) return;
    const std::unique_ptr<ZelVizPrimitiveSet> set = ReadSet(streamer);
    if (streamer.IsCorrupted()) return;
    std::vector<LevelOfDetail> levels;
    for (unsigned int i = 0; i < set->GetCount(); ++i) {
        const ZelGraphicAttributeSet* look = set->GetGraphicAttributeSet(i);
        float levelSag = 0;
        streamer.ReadFloat(levelSag);
        levels.push_back({set->GetPrimitive(i), look ? *look : ZelGraphicAttributeSet(), levelSag});
        set->SetPrimitive(i, nullptr);
    }
    SetLODs(levels, true);
}
