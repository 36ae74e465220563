// Tessellated solids, surfaces and wires, and what stands for them.
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/streaming/ZelWqsLayout.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>

using namespace zel;

namespace {
void WriteGeomRep(RepWriter& to, Zel3DGeomRep& rep)
{
    rep.Stream(to.stream, 0);
    for (const float value : {rep.GetGeomSag(), rep.GetGeomAngle(), rep.GetGeomStep()}) to.stream.WriteFloat(value);
}

void ReadGeomRep(RepReader& from, Zel3DGeomRep& rep)
{
    rep.UnStream(from.stream);
    float sag = 0, angle = 0, step = 0;
    for (float* value : {&sag, &angle, &step}) from.stream.ReadFloat(*value);
    rep.SetGeomSag(sag);
    rep.SetGeomAngle(angle);
    rep.SetGeomStep(step);
}

// While it lives, primitives travel without vertices and indices.
class WithoutGeometry {
public:
    explicit WithoutGeometry(ZelStreamer& stream) : m_stream(stream) { m_stream.SetVizPrimitives(false); }
    ~WithoutGeometry() { m_stream.SetVizPrimitives(true); }
    WithoutGeometry(const WithoutGeometry&) = delete;
    WithoutGeometry& operator=(const WithoutGeometry&) = delete;

private:
    ZelStreamer& m_stream;
};

// --- Writing ---

class SurfacicWriter {
public:
    SurfacicWriter(RepWriter& to, ZelSurfacicRep& rep) : m_to(to), m_rep(rep), m_shared(rep.GetVertexBuffer()) {}
    void Write();

private:
    void WriteFaces();
    void WriteFace(Zel3DFaceGP& face);
    void WriteElement(ZelGraphicPrimitive* gp);
    void WriteSets();
    bool HasElements(const ZelGeomGPSet& set) const { return set.GetCount() > 0 && IsWanted(set.GetType()); }
    bool IsWanted(ZelGeomType type) const { return type > ZelGeomSmoothEdges || m_to.setting.GetEdgesFlag(); }

    RepWriter& m_to;
    ZelSurfacicRep& m_rep;
    ZelVizVertexBuffer* const m_shared;
    std::unordered_map<const Zel3DBoundingGP*, unsigned int> m_numbers; // of faces, from 1
};

void SurfacicWriter::Write()
{
    m_to.stream.WriteBoolean(m_shared != nullptr);
    if (m_shared) m_shared->Stream(m_to.stream);
    WriteFaces();

    const int edgeCount = IsWanted(ZelGeomBorderEdges) ? m_rep.GeomNumberOfEdges() : 0;
    m_to.stream.WriteAttribute(*m_rep.GeomEdgeAttributes());
    m_to.stream.WriteUInt(unsigned(edgeCount));
    for (int i = 0; i < edgeCount; ++i) WriteElement(m_rep.GeomEdge(i));
    WriteSets();

    const int isoCount = m_to.setting.GetNoIsoparsFlag() ? 0 : m_rep.GeomNumberOfIsos();
    m_to.stream.WriteUInt(unsigned(isoCount));
    for (int i = 0; i < isoCount; ++i) {
        int lineCount = 0;
        Zel3DLineGP** lines = m_rep.GeomIso(i, &lineCount);
        m_to.stream.WriteAttribute(*m_rep.FindIsoAttribut(i));
        m_to.stream.WriteUInt(unsigned(lineCount));
        for (int k = 0; k < lineCount; ++k) m_to.WritePrimitive(lines[k]);
    }

    const int lodCount = m_to.setting.GetNoLodsFlag() ? 0 : m_rep.NumberOfLODs();
    m_to.stream.WriteUInt(unsigned(lodCount));
    for (int i = 0; i < lodCount; ++i) {
        m_to.stream.WriteFloat(m_rep.LODSag(i));
        m_to.stream.WriteAttribute(*m_rep.FindLODFaceAttribut(i));
        WriteFace(*m_rep.LODFace(i));
    }
}

void SurfacicWriter::WriteFaces()
{
    std::vector<int> faces; // a null one only keeps a number free
    for (int i = 0; i < m_rep.GeomNumberOfFaces(); ++i)
        if (m_rep.GeomFace(i)) faces.push_back(i);
    m_to.stream.WriteUInt(unsigned(faces.size()));
    for (const int i : faces) {
        m_numbers.try_emplace(m_rep.GeomFace(i), unsigned(m_numbers.size()) + 1);
        const ZelGraphicAttributeSet* look = m_rep.FindFaceAttribut(i);
        m_to.stream.WriteAttribute(look ? *look : ZelGraphicAttributeSet());
        WriteFace(*m_rep.GeomFace(i));
    }
}

// A face on the buffer of all has only its indices here.
void SurfacicWriter::WriteFace(Zel3DFaceGP& face)
{
    const bool isOnShared = m_shared && face.GetVertexBuffer() == m_shared && face.GetVizFace();
    m_to.stream.WriteBoolean(isOnShared);
    if (!isOnShared) return m_to.WritePrimitive(&face);
    {
        const WithoutGeometry scope(m_to.stream);
        m_to.WritePrimitive(&face);
    }
    face.GetVizFace()->Stream(m_to.stream, 0);
}

void SurfacicWriter::WriteElement(ZelGraphicPrimitive* gp)
{
    m_to.WritePrimitive(gp);
    if (!gp || !gp->IsAKindOf(Zel3DEdgeGP::MetaObject())) return;
    const auto& edge = static_cast<const Zel3DEdgeGP&>(*gp);
    for (const Zel3DBoundingGP* face : {edge.GetFirstFace(), edge.GetSecondFace()}) {
        const auto found = m_numbers.find(face);
        m_to.stream.WriteUInt(found == m_numbers.end() ? 0 : found->second);
        if (face && found == m_numbers.end()) m_to.LeaveOut("the face of another rep at an edge");
    }
}

void SurfacicWriter::WriteSets()
{
    unsigned int count = 0;
    for (const ZelGeomGPSet* set = m_rep.FindFirstGPSet(); set; set = set->GetNext()) count += HasElements(*set);
    m_to.stream.WriteUInt(count);
    for (const ZelGeomGPSet* set = m_rep.FindFirstGPSet(); set; set = set->GetNext()) {
        if (!HasElements(*set)) continue;
        const ZelGraphicAttributeSet* common = set->HasGASPerGP() ? nullptr : set->GetGAS();
        m_to.stream.WriteUInt(set->GetType());
        m_to.stream.WriteUInt(unsigned(set->GetCount()));
        m_to.stream.WriteBoolean(common != nullptr);
        if (common) m_to.stream.WriteAttribute(*common);
        for (int i = 0; i < set->GetCount(); ++i) {
            const ZelGraphicAttributeSet* own = set->HasGASPerGP() ? set->GetGAS(i) : nullptr;
            m_to.stream.WriteBoolean(own != nullptr);
            if (own) m_to.stream.WriteAttribute(*own);
            WriteElement(set->GetGP(i));
        }
    }
}

// --- Reading ---

class SurfacicReader {
public:
    SurfacicReader(RepReader& from, ZelSurfacicRep& rep) : m_from(from), m_stream(from.stream), m_rep(rep) {}
    void Read();

private:
    int ReadCount()
    {
        unsigned int stored = 0;
        m_stream.ReadUInt(stored);
        return m_stream.CheckCount(stored, 2);
    }
    std::unique_ptr<ZelGraphicAttributeSet> ReadLook()
    {
        auto look = std::make_unique<ZelGraphicAttributeSet>();
        m_stream.ReadAttribute(*look);
        return look;
    }
    ZelPrimitivePtr<Zel3DFaceGP> ReadFace();
    ZelPrimitivePtr<> ReadElement();
    Zel3DFaceGP* ReadFaceNumber();
    void ReadSets();
    void ReadIso();

    RepReader& m_from;
    ZelStreamer& m_stream;
    ZelSurfacicRep& m_rep;
    ZelRef<ZelVizVertexBuffer> m_shared;
};

void SurfacicReader::Read()
{
    if (m_stream.ReadBoolean()) {
        m_shared = ZelRef<ZelVizVertexBuffer>::Take(new ZelVizOptimizedVertexBuffer);
        m_shared->UnStream(m_stream);
        m_rep.SetVertexBuffer(m_shared.Get());
    }
    for (int count = ReadCount(); count > 0 && !m_stream.IsCorrupted(); --count) {
        auto look = ReadLook();
        if (auto face = ReadFace()) m_rep.AddGeomFace(face.release(), look.release());
    }

    ZelGraphicAttributeSet edges;
    m_stream.ReadAttribute(edges);
    if (!m_stream.IsCorrupted()) m_rep.SetGeomEdgesAttribut(edges);
    for (int count = ReadCount(); count > 0 && !m_stream.IsCorrupted(); --count) {
        ZelPrimitivePtr<> edge = ReadElement();
        if (edge && edge->IsAKindOf(Zel3DEdgeGP::MetaObject()))
            m_rep.AddGeomEdge(static_cast<Zel3DEdgeGP*>(edge.release()));
    }
    ReadSets();
    for (int count = ReadCount(); count > 0 && !m_stream.IsCorrupted(); --count) ReadIso();
    for (int count = ReadCount(); count > 0 && !m_stream.IsCorrupted(); --count) {
        float sag = 0;
        m_stream.ReadFloat(sag);
        auto look = ReadLook();
        if (auto face = ReadFace()) m_rep.AddLOD(face.release(), look.release(), sag);
    }
}

ZelPrimitivePtr<Zel3DFaceGP> SurfacicReader::ReadFace()
{
    if (!m_stream.ReadBoolean()) return m_from.ReadPrimitive<Zel3DFaceGP>();
    ZelPrimitivePtr<Zel3DFaceGP> face;
    {
        const WithoutGeometry scope(m_stream);
        face = m_from.ReadPrimitive<Zel3DFaceGP>();
    }
    auto indices = std::make_unique<ZelViz3DFace>();
    const ZelRef<ZelVizVertexBuffer> buffer = m_shared;
    if (buffer) m_stream.SetNumberOfVertices(int(buffer->GetNumberOfVertices()));
    indices->UnStream(m_stream);
    const bool isSound = buffer && face && !m_stream.IsCorrupted() &&
                         (indices->CountTriangles() == 0 || indices->GetMaxIndex() < buffer->GetNumberOfVertices());
    if (!isSound) {
        m_stream.SetCorrupted();
        return nullptr;
    }
    face->SetAllocationMode(indices->GetNormal() ? ZelCopyNormals : ZelBorrowAll);
    face->SetVizPrimitive(indices.release(), 0);
    face->SetVertexBuffer(buffer.Get());
    return face;
}

Zel3DFaceGP* SurfacicReader::ReadFaceNumber()
{
    unsigned int number = 0;
    m_stream.ReadUInt(number);
    if (number <= unsigned(m_rep.GeomNumberOfFaces())) return number ? m_rep.GeomFace(int(number - 1)) : nullptr;
    m_stream.SetCorrupted();
    return nullptr;
}

ZelPrimitivePtr<> SurfacicReader::ReadElement()
{
    ZelPrimitivePtr<> gp = m_from.ReadPrimitive();
    if (!gp || !gp->IsAKindOf(Zel3DEdgeGP::MetaObject())) return gp;
    Zel3DFaceGP* const first = ReadFaceNumber();
    Zel3DFaceGP* const second = ReadFaceNumber();
    if (m_stream.IsCorrupted() || static_cast<Zel3DEdgeGP&>(*gp).SetFaces(first, second) != S_OK) {
        m_stream.SetCorrupted();
        return nullptr;
    }
    return gp;
}

void SurfacicReader::ReadSets()
{
    for (int sets = ReadCount(); sets > 0 && !m_stream.IsCorrupted(); --sets) {
        unsigned int type = 0;
        m_stream.ReadUInt(type);
        if (type > ZelGeomOthers) return m_stream.SetCorrupted();
        int count = ReadCount();
        std::unique_ptr<ZelGraphicAttributeSet> common;
        if (m_stream.ReadBoolean()) common = ReadLook();
        for (; count > 0 && !m_stream.IsCorrupted(); --count) {
            std::unique_ptr<ZelGraphicAttributeSet> own;
            if (m_stream.ReadBoolean()) own = ReadLook();
            ZelPrimitivePtr<> gp = ReadElement();
            if (!gp || m_rep.AddGeomElt(ZelGeomType(type), gp.get(), own.get()) != S_OK) continue;
            static_cast<void>(gp.release()), static_cast<void>(own.release());
        }
        if (common) m_rep.SetGeomEltAttribut(ZelGeomType(type), *common);
    }
}

void SurfacicReader::ReadIso()
{
    auto look = ReadLook();
    const int count = ReadCount();
    std::vector<ZelPrimitivePtr<Zel3DLineGP>> lines;
    while (int(lines.size()) < count) {
        lines.push_back(m_from.ReadPrimitive<Zel3DLineGP>());
        if (!lines.back()) return m_stream.SetCorrupted();
    }
    if (lines.empty()) return;
    auto** array = static_cast<Zel3DLineGP**>(std::malloc(lines.size() * sizeof(Zel3DLineGP*)));
    if (!array) throw std::bad_alloc();
    std::transform(lines.begin(), lines.end(), array, [](auto& line) { return line.release(); });
    m_rep.AddGeomIso(array, look.release(), count);
}
}

namespace {
bool ReadSolid(ZelStreamer& solids, int64_t position, int64_t size, ZelSurfacicRep& rep)
{
    if (position < 0 || size < 0 || position + size > solids.GetSize() || !solids.GetBuffer()) return false;
    ZelStreamer own(solids.GetBuffer() + position, int(size));
    own.SetVersion(solids.GetVersion());
    own.SetByteSwap(solids.GetByteSwap());
    RepReader reader(own);
    SurfacicReader(reader, rep).Read();
    return !own.IsCorrupted();
}

ZelRep* MakeProxy(RepReader& from, ZelSurfacicRep* solid, int position, int size)
{
    auto* proxy = from.New<ZelVizSurfacicRepProxy>();
    proxy->BuildFrom(solid, 1);
    proxy->SetFullRep(position, size);
    solid->Destroy();
    return proxy;
}
}

// In files the solids have a stream of their own, and the scene names their places: a reader may take proxies first.
void WriteSurfacic(RepWriter& to, ZelRep& rep)
{
    auto& solid = static_cast<ZelSurfacicRep&>(rep);
    WriteGeomRep(to, solid);
    const bool mayBeLight = to.stream.GetContainer() && !to.stream.GetUVROptions(); // UVR files are read as a whole
    ZelStreamer* const solids = mayBeLight ? to.stream.CreateStreamer(ZelWqsSurfacicReps) : nullptr;
    to.stream.WriteBoolean(solids != nullptr);
    if (!solids) return SurfacicWriter(to, solid).Write();
    const int position = solids->GetSize();
    RepWriter writer(*solids, &to.setting);
    SurfacicWriter(writer, solid).Write();
    to.TakeOver(writer);
    to.stream.WriteUInt(unsigned(position));
    to.stream.WriteUInt(unsigned(solids->GetSize() - position));
}

ZelRep* ReadSurfacic(RepReader& from)
{
    auto* rep = from.New<ZelSurfacicRep>();
    ReadGeomRep(from, *rep);
    if (!from.stream.ReadBoolean()) {
        SurfacicReader(from, *rep).Read();
        rep->GoOnMeasuring();
        return rep;
    }
    unsigned int position = 0, size = 0;
    from.stream.ReadUInt(position);
    from.stream.ReadUInt(size);
    if (from.stream.IsCorrupted()) return rep;
    ZelStreamer* const solids = from.stream.GetStreamer(ZelWqsSurfacicReps);
    const bool isBehindTheLast = solids && position >= solids->GetPosition(); // else few data could be very many solids
    const bool isWhole = isBehindTheLast && ReadSolid(*solids, position, size, *rep);
    if (!isWhole) {
        from.SetDamaged();
        return rep;
    }
    solids->SetPosition(position + size);
    const bool wantsProxies = from.stream.GetNarrowIndices();
    if (wantsProxies && !rep->GetVertexBuffer()) rep->StripGeometry(); // first, since it forgets the bounds
    rep->GoOnMeasuring();
    return wantsProxies ? MakeProxy(from, rep, int(position), int(size)) : rep;
}

HRESULT RestoreSolid(ZelStreamer& solids, void*& object)
{
    auto* proxy = dynamic_cast<ZelVizSurfacicRepProxy*>(static_cast<ZelRep*>(object));
    if (!proxy) return E_FAIL;
    RepReader reader(solids);
    auto* full = reader.New<ZelSurfacicRep>();
    if (!ReadSolid(solids, proxy->GetFullRepPosition(), proxy->GetFullRepSize(), *full)) return E_FAIL;
    ZelVizSurfacicRepProxy::CopyRep(*proxy, *full);
    full->GoOnMeasuring();
    full->SetIsValidTC(0); // an operator may have made others than those in the file
    full->SetGeomSag(proxy->GetSag());
    full->SetGeomAngle(proxy->GetGeomAngle());
    full->SetGeomStep(proxy->GetGeomStep());
    reader.GiveAway();
    object = static_cast<ZelRep*>(full);
    return S_OK;
}

// --- Wires ---

void WriteMonoWire(RepWriter& to, ZelRep& rep)
{
    auto& wire = static_cast<ZelMonoWireRep&>(rep);
    WriteGeomRep(to, wire);
    for (const ZelGeomType type : {ZelGeomPoints, ZelGeomCurves}) {
        const int count = wire.GeomNumberOfElt(type);
        to.stream.WriteUInt(unsigned(count));
        for (int i = 0; i < count; ++i) {
            const ZelGraphicAttributeSet* look = wire.GeomEltAttribut(type, i);
            to.stream.WriteAttribute(look ? *look : ZelGraphicAttributeSet());
            to.WritePrimitive(wire.GeomElt(type, i));
        }
    }
}

ZelRep* ReadMonoWire(RepReader& from)
{
    auto* wire = from.New<ZelMonoWireRep>();
    ReadGeomRep(from, *wire);
    for (const ZelGeomType type : {ZelGeomPoints, ZelGeomCurves}) {
        unsigned int stored = 0;
        from.stream.ReadUInt(stored);
        const int count = from.stream.CheckCount(stored, 2);
        for (int i = 0; i < count && !from.stream.IsCorrupted(); ++i) {
            ZelGraphicAttributeSet look;
            from.stream.ReadAttribute(look);
            ZelPrimitivePtr<> gp = from.ReadPrimitive();
            if (!gp) continue;
            wire->AddGeomElt(type, gp.release(), new ZelGraphicAttributeSet(look));
            if (type == ZelGeomPoints) wire->SetGeomEltAttribut(type, look); // of all points
        }
    }
    return wire;
}

void WriteVizWire(RepWriter& to, ZelRep& rep)
{
    auto& wire = static_cast<ZelVizMonoWireRep&>(rep);
    wire.Stream(to.stream, 0);
    to.stream.WriteAttribute(*wire.GetWireEdgeAttributes());
    to.stream.WriteAttribute(*wire.GetWirePointsAttributes());
    for (ZelVizPrimitive* primitive :
         std::initializer_list<ZelVizPrimitive*>{wire.GetWireEdge(), wire.GetFirstPoint(), wire.GetLastPoint()}) {
        to.stream.WriteBoolean(primitive != nullptr);
        if (primitive) primitive->Stream(to.stream, 0);
    }
}

namespace {
template<class Primitive> Primitive* ReadVizPrimitive(RepReader& from) // or null
{
    if (!from.stream.ReadBoolean()) return nullptr;
    auto* primitive = new Primitive;
    primitive->UnStream(from.stream);
    return primitive;
}
}

ZelRep* ReadVizWire(RepReader& from)
{
    auto* wire = from.New<ZelVizMonoWireRep>();
    wire->UnStream(from.stream);
    ZelGraphicAttributeSet edgeLook, pointLook;
    from.stream.ReadAttribute(edgeLook);
    from.stream.ReadAttribute(pointLook);
    wire->SetWireEdge(ReadVizPrimitive<ZelViz3DLine>(from), edgeLook);
    auto* const first = ReadVizPrimitive<ZelViz3DMarker>(from);
    wire->SetWirePoints(first, ReadVizPrimitive<ZelViz3DMarker>(from), pointLook);
    return wire;
}

// --- Vertex buffers and voxels ---

void WriteVertexBuffer(RepWriter& to, ZelRep& rep)
{
    auto& buffered = static_cast<ZelVizVertexBufferRep&>(rep);
    buffered.Stream(to.stream, 0);
    buffered.StreamContent(to.stream);
    const bool hasSets = bool(buffered.GetStoredBuffer());
    for (const ZelVizPrimitiveSet* set : buffered.GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            if (primitive && !(hasSets && ZelVizPrimitiveSet::HasRecord(primitive))) to.LeaveOut(primitive->VizIsA());
        }
}

namespace {
template<class Rep> ZelRep* ReadBuffered(RepReader& from)
{
    auto* rep = from.New<Rep>();
    rep->UnStream(from.stream);
    rep->UnStreamContent(from.stream);
    return rep;
}
}

ZelRep* ReadVertexBuffer(RepReader& from) { return ReadBuffered<ZelVizVertexBufferRep>(from); }
void WriteProxy(RepWriter& to, ZelRep& rep) { WriteVertexBuffer(to, rep); }
ZelRep* ReadProxy(RepReader& from) { return ReadBuffered<ZelVizSurfacicRepProxy>(from); }

void WriteVoxels(RepWriter& to, ZelRep& rep)
{
    auto& voxels = static_cast<ZelVizVoxelRep&>(rep);
    to.stream.WriteBoolean(voxels.GetVoxels() != nullptr);
    if (voxels.GetVoxels())
        voxels.StreamProxy(to.stream);
    else
        voxels.Zel3DRep::Stream(to.stream, 0);
}

ZelRep* ReadVoxels(RepReader& from)
{
    auto* rep = from.New<ZelVizVoxelRep>();
    if (from.stream.ReadBoolean())
        rep->UnStreamProxy(from.stream);
    else
        rep->Zel3DRep::UnStream(from.stream);
    return rep;
}
