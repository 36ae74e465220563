#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFixedPlan.h"
#include "kernel/vertexbuffers/ZelViz3DLODFace.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"

namespace {
constexpr unsigned int maxCount = (1u << 25) - 1;

ZelVizPrimitive* NewPrimitive(unsigned char tag)
{
    switch (tag) {
    case ZelVizTagFace: return new ZelViz3DFace;
    case ZelVizTagEdge: return new ZelViz3DEdge;
    case ZelVizTagLine: return new ZelViz3DLine;
    case ZelVizTagLODFace: return new ZelViz3DLODFace;
    case ZelVizTagMarker: return new ZelViz3DMarker;
    case ZelVizTagFixedPlan: return new ZelViz3DFixedPlan;
    default: return nullptr;
    }
}

void WriteAttributes(ZelStreamer& streamer, const ZelGraphicAttributeSet& set)
{
    const int words[] = {int(set.attributes), int(set.rgba)};
    streamer.WriteInt(words, 2);
}

ZelGraphicAttributeSet ReadAttributes(ZelStreamer& streamer)
{
    int words[2] = {};
    streamer.ReadInt(words, 2);
    return {uint32_t(words[0]), uint32_t(words[1])};
}
}

ZelVizPrimitiveSet::ZelVizPrimitiveSet(unsigned int count, ZelVizPrimitive** primitives, ZelVizGeomType kind,
                                       unsigned char poolArray)
    : m_kind(unsigned(kind) & 31), m_poolArray(poolArray != 0), m_count(primitives ? count : 0),
      m_primitives(primitives)
{
}

ZelVizPrimitiveSet::~ZelVizPrimitiveSet()
{
    if (m_ownsPrimitives)
        for (unsigned int i = 0; i < m_count; ++i) ZelVizPrimitive::Destroy(m_primitives[i]);
    FreeArray(m_primitives, m_count, m_poolArray);
}

void ZelVizPrimitiveSet::Destroy()
{
    if (!ZelVisualizationScheduler::DestroyPrimitiveSet(this)) delete this;
}

int ZelVisualizationScheduler::DestroyPrimitiveSet(ZelVizPrimitiveSet* set)
{
    return Defer(ZelCacheOfDestroyedElements::PrimitiveSets, set,
                 [](void* object) { delete static_cast<ZelVizPrimitiveSet*>(object); });
}

void ZelVizPrimitiveSet::DuplicateBorrowed()
{
    if (m_ownsPrimitives) return;
    for (unsigned int i = 0; i < m_count; ++i)
        if (m_primitives[i]) m_primitives[i] = m_primitives[i]->Duplicate();
    m_ownsPrimitives = 1;
}

int ZelVizPrimitiveSet::WithGAS() { return m_kind >= ZelGeomSinglePoints && m_kind <= ZelGeomOthers; }

bool ZelVizPrimitiveSet::HasRecord(ZelVizPrimitive* primitive)
{
    // The most frequent ones first
    if (dynamic_cast<ZelViz3DEdge*>(primitive) || dynamic_cast<ZelViz3DFace*>(primitive) ||
        dynamic_cast<ZelViz3DLine*>(primitive) || dynamic_cast<ZelViz3DMarker*>(primitive))
        return true;
    if (!primitive || dynamic_cast<ZelVizIndexed3DMarker*>(primitive)) return false;
    ZelStreamer probe(100);                   // classes of applications mostly write nothing
    probe.SetNumberOfVertices(int(maxCount)); // some write only what lies among them
    primitive->Stream(probe, 1);
    const int tag = probe.GetSize() > 0 ? *probe.GetBuffer() : 0;
    return tag >= ZelVizTagFace && tag <= ZelVizTagFixedPlan; // readers refuse others
}

void ZelVizPrimitiveSet::Stream(ZelStreamer& streamer, int)
{
    unsigned int count = 0;
    for (unsigned int i = 0; i < m_count; ++i) count += HasRecord(m_primitives[i]);
    streamer.WriteUInt(m_kind);
    streamer.WriteUInt(count);
    for (unsigned int i = 0; i < m_count; ++i)
        if (HasRecord(m_primitives[i])) m_primitives[i]->Stream(streamer, 1);
}

void ZelVizPrimitiveSet::UnStream(ZelStreamer& streamer)
{
    unsigned int kind = 0, count = 0;
    streamer.ReadUInt(kind);
    streamer.ReadUInt(count);
    m_kind = kind & 31;
    count = unsigned(streamer.CheckCount(count, 1));
    if (count > maxCount) return streamer.SetCorrupted();
    if (count == 0) return;
    m_primitives = new ZelVizPrimitive*[count]();
    m_count = count;
    for (unsigned int i = 0; i < count && !streamer.IsCorrupted(); ++i) {
        unsigned char tag = 0;
        streamer.ReadUChar(tag);
        m_primitives[i] = NewPrimitive(tag);
        if (!m_primitives[i]) return streamer.SetCorrupted(); // nobody knows where the next one begins
        m_primitives[i]->UnStream(streamer);
    }
}

// --- One set of attributes ---

ZelVizSimplePrimitiveSet::ZelVizSimplePrimitiveSet(unsigned int count, ZelVizPrimitive** primitives,
                                                   const ZelGraphicAttributeSet* attributes, ZelVizGeomType kind,
                                                   unsigned char poolArray)
    : ZelVizPrimitiveSet(count, primitives, kind, poolArray)
{
    if (attributes)
        m_attributes = *attributes;
    else
        ComputeAttribute();
}

void ZelVizSimplePrimitiveSet::ComputeAttribute()
{
    const bool points = GetKind() >= ZelGeomPoints && GetKind() < ZelGeomMarkers;
    m_attributes.SetColor(249);
    m_attributes.SetLineType(1);
    m_attributes.SetThickness(2);
    m_attributes.SetGeometryKind(points ? ZelKindNone : ZelKindEdge);
    m_attributes.rgba = 255;
}

void ZelVizSimplePrimitiveSet::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagSimpleSet);
    ZelVizPrimitiveSet::Stream(streamer, tag);
    WriteAttributes(streamer, m_attributes);
}

void ZelVizSimplePrimitiveSet::UnStream(ZelStreamer& streamer)
{
    ZelVizPrimitiveSet::UnStream(streamer);
    if (!streamer.IsCorrupted()) m_attributes = ReadAttributes(streamer);
}

// --- Attributes for each ---

ZelVizExtendedPrimitiveSet::ZelVizExtendedPrimitiveSet(unsigned int count, ZelVizPrimitive** primitives,
                                                       ZelGraphicAttributeSet* attributes, ZelVizGeomType kind,
                                                       unsigned char poolArray)
    : ZelVizPrimitiveSet(count, primitives, kind, poolArray), m_attributes(attributes)
{
}

ZelVizExtendedPrimitiveSet::~ZelVizExtendedPrimitiveSet() { FreeArray(m_attributes, GetCount(), IsPooled()); }

void ZelVizExtendedPrimitiveSet::Stream(ZelStreamer& streamer, int tag)
{
    if (tag) streamer.WriteUChar(ZelVizTagExtendedSet);
    ZelVizPrimitiveSet::Stream(streamer, tag);
    for (unsigned int i = 0; i < GetCount(); ++i)
        if (HasRecord(GetPrimitive(i)))
            WriteAttributes(streamer, m_attributes ? m_attributes[i] : ZelGraphicAttributeSet());
}

void ZelVizExtendedPrimitiveSet::UnStream(ZelStreamer& streamer)
{
    ZelVizPrimitiveSet::UnStream(streamer);
    if (GetCount() == 0) return;
    m_attributes = new ZelGraphicAttributeSet[GetCount()];
    if (streamer.IsCorrupted()) return;
    for (unsigned int i = 0; i < GetCount(); ++i) m_attributes[i] = ReadAttributes(streamer);
}
