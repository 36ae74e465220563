// Solids and wires that know their exact geometry. Their mesh stands first, as that of any other; behind it stands what
// each primitive knows beyond that.
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/uv/ZelUVCone.h"
#include "kernel/uv/ZelUVCylinder.h"
#include "kernel/uv/ZelUVLine.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/uv/ZelUVTore.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/uv/ZelVizUV3DStdEdge.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <algorithm>
#include <memory>
#include <unordered_map>

using namespace zel;

namespace {
// --- Surfaces and curves: their kind, then their numbers. Both enumerations are in files: only add to them ---

enum GeometryKind : unsigned char { NoGeometry, Plane, Line, Circle, Cylinder, Cone, Sphere, Tore, GeometryKindCount };
constexpr int numberCounts[GeometryKindCount] = {0, 4, 6, 7, 7, 7, 7, 8};
constexpr int mostNumbers = 8;

void WriteGeometry(RepWriter& to, ZelVizPrimitive& primitive)
{
    const auto geometry = ZelRef<ZelUVGeometry>::Take(primitive.GetGeometry());
    GeometryKind kind = NoGeometry;
    float numbers[mostNumbers] = {};
    const auto set = [&](GeometryKind which, const ZelMathPointf& point, const auto& second, auto... sizes) {
        kind = which;
        float* number = numbers;
        for (const float value : {point.x, point.y, point.z, second.x, second.y, second.z, sizes...}) *number++ = value;
    };
    if (geometry) {
        if (const auto plane = ZelRef<ZelUVPlane>::Take(geometry->GetPlane())) {
            kind = Plane;
            std::copy_n(plane->GetPlaneEquation(), 4, numbers);
        } else if (const auto line = ZelRef<ZelUVLine>::Take(geometry->GetLine())) {
            set(Line, line->GetStartPoint(), line->GetEndPoint());
        } else if (const auto circle = ZelRef<ZelUVCircle>::Take(geometry->GetCircle())) {
            set(Circle, circle->GetCenter(), circle->GetAxis(), circle->GetRadius());
        } else if (const auto cylinder = ZelRef<ZelUVCylinder>::Take(geometry->GetCylinder())) {
            set(Cylinder, cylinder->GetCenter(), cylinder->GetAxis(), cylinder->GetRadius());
        } else if (const auto cone = ZelRef<ZelUVCone>::Take(geometry->GetCone())) {
            set(Cone, cone->GetApex(), cone->GetAxis(), cone->GetHalfAngle());
        } else if (const auto sphere = ZelRef<ZelUVSphere>::Take(geometry->GetSphere())) {
            set(Sphere, sphere->GetCenter(), sphere->GetDirection(), sphere->GetRadius());
        } else if (const auto tore = ZelRef<ZelUVTore>::Take(geometry->GetTore())) {
            set(Tore, tore->GetCenter(), tore->GetAxis(), tore->GetTubeRadius(), tore->GetCircleRadius());
        } else {
            to.LeaveOut("an exact surface or curve of an application's own kind");
        }
    }
    to.stream.WriteUChar(kind);
    to.stream.WriteFloat(numbers, numberCounts[kind]);
}

ZelRef<ZelUVGeometry> ReadGeometry(ZelStreamer& stream)
{
    unsigned char kind = NoGeometry;
    stream.ReadUChar(kind);
    if (kind >= GeometryKindCount) stream.SetCorrupted();
    if (stream.IsCorrupted()) return {};
    float n[mostNumbers] = {};
    stream.ReadFloat(n, numberCounts[kind]);
    const ZelMathPointf point(n[0], n[1], n[2]);
    const auto axis = ZelMathDirectionf::Raw(n[3], n[4], n[5]);
    const auto make = [&]() -> ZelUVGeometry* {
        switch (kind) {
        case Plane: return new ZelUVPlane(n);
        case Line: return new ZelUVLine(point, {n[3], n[4], n[5]});
        case Circle: return new ZelUVCircle(point, axis, n[6]);
        case Cylinder: return new ZelUVCylinder(point, axis, n[6]);
        case Cone: return new ZelUVCone(point, axis, n[6]);
        case Sphere: return new ZelUVSphere(point, axis, n[6]);
        case Tore: return new ZelUVTore(point, axis, n[6], n[7]);
        default: return nullptr;
        }
    };
    return ZelRef<ZelUVGeometry>::Take(make());
}

// --- Tangents, as floats whatever their encoding was ---

template<class Compute> void WriteTangents(ZelStreamer& stream, Compute compute)
{
    float* tangents = nullptr;
    unsigned int count = 0, allocated = 0;
    if (compute(tangents, count, allocated) != S_OK || !tangents) count = 0;
    stream.WriteUInt(count);
    stream.WriteFloat(tangents, int(3 * count));
    if (allocated) delete[] tangents;
}

template<class Primitive> void ReadTangents(ZelStreamer& stream, Primitive& primitive, unsigned int points)
{
    unsigned int count = 0;
    stream.ReadUInt(count);
    if (count != 0 && count != points) stream.SetCorrupted();
    if (count == 0 || stream.IsCorrupted() || stream.CheckCount(count, 3 * sizeof(float)) != int(count)) return;
    auto* const tangents = static_cast<float*>(ZelVizArrayPool::AllocateArray(3 * count * unsigned(sizeof(float))));
    if (!tangents) return stream.SetCorrupted();
    stream.ReadFloat(tangents, int(3 * count));
    primitive.SetTangents(tangents);
}

// --- Primitives ---

enum PrimitiveKind : unsigned char {
    Plain,
    Face,
    ExactFace,
    Edge,
    ExactEdge,
    StraightEdge,
    TangentEdge,
    PlainLine,
    ExactLine,
    TangentLine
};

void WriteFace(RepWriter& to, ZelVizUV3DFace& face)
{
    const bool isExact = dynamic_cast<ZelVizUV3DCanonicalFace*>(&face);
    to.stream.WriteUChar(isExact ? ExactFace : Face);
    to.stream.WriteUInt(face.GetId());
    to.stream.WriteUChar(static_cast<unsigned char>(face.GetRefinementLevel()));
    if (isExact) WriteGeometry(to, face);
}

void WriteEdge(RepWriter& to, ZelVizUV3DEdge& edge)
{
    const PrimitiveKind kind = dynamic_cast<ZelVizUV3DCanonicalEdge*>(&edge) ? ExactEdge
                               : dynamic_cast<ZelVizUV3DLinearEdge*>(&edge)  ? StraightEdge
                               : edge.HasExplicitTangents()                  ? TangentEdge
                                                                             : Edge;
    to.stream.WriteUChar(kind);
    to.stream.WriteUInt(edge.GetId());
    to.stream.WriteBoolean(edge.GetIndicesInFace2() != nullptr);
    if (edge.GetIndicesInFace2()) ZelViz3DEdge::StreamIndices(to.stream, edge.GetIndicesOnSide(1));
    if (kind == ExactEdge) WriteGeometry(to, edge);
    if (kind == TangentEdge)
        WriteTangents(to.stream, [&](auto&... out) { return edge.ComputeTangents(out..., nullptr, 1); });
}

void WriteLine(RepWriter& to, ZelVizUV3DLine& line)
{
    const PrimitiveKind kind =
        dynamic_cast<ZelVizUV3DCanonicalLine*>(&line) ? ExactLine
        : dynamic_cast<ZelVizUV3DStdLine*>(&line) || dynamic_cast<ZelVizUV3DStdLineWithPolarTangents*>(&line)
            ? TangentLine
            : PlainLine;
    to.stream.WriteUChar(kind);
    to.stream.WriteUInt(line.GetId());
    if (kind == ExactLine) WriteGeometry(to, line);
    if (kind == TangentLine) WriteTangents(to.stream, [&](auto&... out) { return line.ComputeTangents(out..., 1); });
}

void WritePrimitive(RepWriter& to, ZelVizPrimitive* primitive)
{
    if (auto* face = dynamic_cast<ZelVizUV3DFace*>(primitive)) return WriteFace(to, *face);
    if (auto* edge = dynamic_cast<ZelVizUV3DEdge*>(primitive)) return WriteEdge(to, *edge);
    if (auto* line = dynamic_cast<ZelVizUV3DLine*>(primitive)) return WriteLine(to, *line);
    to.stream.WriteUChar(Plain);
}

template<class Kind> ZelVizPrimitive* ReadFace(ZelStreamer& stream, const ZelViz3DFace& plain)
{
    unsigned int id = 0;
    unsigned char level = 0;
    stream.ReadUInt(id);
    stream.ReadUChar(level);
    auto face = std::make_unique<Kind>(plain);
    face->SetId(id);
    face->SetRefinementLevel(level);
    if constexpr (requires { face->SetGeometry(nullptr); }) face->SetGeometry(ReadGeometry(stream).Get());
    return face.release();
}

template<class Kind> ZelVizPrimitive* ReadEdge(ZelStreamer& stream, const ZelViz3DEdge& plain)
{
    unsigned int id = 0;
    stream.ReadUInt(id);
    auto edge = std::make_unique<Kind>(plain);
    edge->SetId(id);
    if (stream.ReadBoolean()) {
        ZelViz3DEdge second;
        second.UnStream(stream);
        const IndexList list = second.GetIndices();
        if (list.count != edge->GetIndices().count || second.IsPacked() != edge->IsPacked() ||
            (list.count > 0 && edge->ChangeIndicesInFace2(list.indices, list.width) != S_OK))
            stream.SetCorrupted();
    }
    if constexpr (requires { edge->SetGeometry(nullptr); }) edge->SetGeometry(ReadGeometry(stream).Get());
    if constexpr (requires { edge->SetTangents(nullptr); }) ReadTangents(stream, *edge, edge->GetIndices().count);
    return edge.release();
}

template<class Kind> ZelVizPrimitive* ReadLine(ZelStreamer& stream, const ZelViz3DLine& plain)
{
    unsigned int id = 0;
    stream.ReadUInt(id);
    auto line = std::make_unique<Kind>(plain.GetPoints(), plain.GetNumberOfPoints(), plain.GetLineType(), 1, 0);
    line->SetId(id);
    if constexpr (requires { line->SetGeometry(nullptr); }) line->SetGeometry(ReadGeometry(stream).Get());
    if constexpr (requires { line->SetTangents(nullptr); }) ReadTangents(stream, *line, line->GetNumberOfPoints());
    return line.release();
}

// What takes the place of the plain one; null where that stays.
ZelVizPrimitive* ReadPrimitive(ZelStreamer& stream, ZelVizPrimitive* plain)
{
    unsigned char kind = Plain;
    stream.ReadUChar(kind);
    if (kind == Plain || stream.IsCorrupted()) return nullptr;
    if (const auto* face = dynamic_cast<ZelViz3DFace*>(plain)) {
        if (kind == Face) return ReadFace<ZelVizUV3DFace>(stream, *face);
        if (kind == ExactFace) return ReadFace<ZelVizUV3DCanonicalFace>(stream, *face);
    } else if (const auto* edge = dynamic_cast<ZelViz3DEdge*>(plain)) {
        if (kind == Edge) return ReadEdge<ZelVizUV3DEdge>(stream, *edge);
        if (kind == ExactEdge) return ReadEdge<ZelVizUV3DCanonicalEdge>(stream, *edge);
        if (kind == StraightEdge) return ReadEdge<ZelVizUV3DLinearEdge>(stream, *edge);
        if (kind == TangentEdge) return ReadEdge<ZelVizUV3DStdEdge>(stream, *edge);
    } else if (const auto* line = dynamic_cast<ZelViz3DLine*>(plain)) {
        if (kind == PlainLine) return ReadLine<ZelVizUV3DLine>(stream, *line);
        if (kind == ExactLine) return ReadLine<ZelVizUV3DCanonicalLine>(stream, *line);
        if (kind == TangentLine) return ReadLine<ZelVizUV3DStdLine>(stream, *line);
    }
    stream.SetCorrupted();
    return nullptr;
}

// --- Faces and edges know each other by their places among the primitives of the rep, from 1 ---

class LinkWriter {
public:
    LinkWriter(RepWriter& to, const std::vector<ZelVizPrimitive*>& primitives) : m_to(to)
    {
        for (const ZelVizPrimitive* primitive : primitives)
            m_numbers.try_emplace(primitive, unsigned(m_numbers.size()) + 1);
    }
    void Write(ZelVizPrimitive* primitive)
    {
        if (auto* edge = dynamic_cast<ZelVizUV3DEdge*>(primitive)) {
            WriteNumber(edge->GetFace1());
            WriteNumber(edge->GetFace2());
        } else if (auto* face = dynamic_cast<ZelVizUV3DFace*>(primitive)) {
            unsigned int count = 0;
            ZelViz3DEdge** edges = nullptr;
            face->GetBorderEdges(count, edges);
            m_to.stream.WriteUInt(count);
            for (unsigned int i = 0; i < count; ++i) WriteNumber(edges[i]);
        }
    }

private:
    void WriteNumber(const ZelVizPrimitive* primitive)
    {
        const auto found = m_numbers.find(primitive);
        m_to.stream.WriteUInt(found == m_numbers.end() ? 0 : found->second);
        if (primitive && found == m_numbers.end()) m_to.LeaveOut("a neighbour in another rep");
    }
    RepWriter& m_to;
    std::unordered_map<const ZelVizPrimitive*, unsigned int> m_numbers;
};

template<class Kind> Kind* ReadLink(ZelStreamer& stream, const std::vector<ZelVizPrimitive*>& primitives)
{
    unsigned int number = 0;
    stream.ReadUInt(number);
    if (number == 0 || stream.IsCorrupted()) return nullptr;
    auto* const linked = number <= primitives.size() ? dynamic_cast<Kind*>(primitives[number - 1]) : nullptr;
    if (!linked) stream.SetCorrupted();
    return linked;
}

void ReadLinks(ZelStreamer& stream, ZelVizPrimitive* primitive, const std::vector<ZelVizPrimitive*>& primitives)
{
    if (auto* edge = dynamic_cast<ZelVizUV3DEdge*>(primitive)) {
        auto* const first = ReadLink<ZelVizUV3DFace>(stream, primitives);
        edge->SetAdjacentFaces(first, ReadLink<ZelVizUV3DFace>(stream, primitives));
    } else if (auto* face = dynamic_cast<ZelVizUV3DFace*>(primitive)) {
        unsigned int stored = 0;
        stream.ReadUInt(stored);
        std::vector<ZelViz3DEdge*> around;
        for (int left = stream.CheckCount(stored, 1); left > 0 && !stream.IsCorrupted(); --left)
            if (auto* edge = ReadLink<ZelViz3DEdge>(stream, primitives)) around.push_back(edge);
        face->SetNumberOfEdges(unsigned(around.size()));
        unsigned int count = 0;
        ZelViz3DEdge** edges = nullptr;
        face->GetBorderEdges(count, edges);
        std::copy(around.begin(), around.end(), edges);
    }
}
}

void WriteExactSolid(RepWriter& to, ZelRep& rep)
{
    WriteVertexBuffer(to, rep);
    auto& solid = static_cast<ZelVizUV3DRep&>(rep);
    to.stream.WriteFloat(solid.GetMesh0Quality());
    if (!solid.GetStoredBuffer()) return; // no primitives either
    std::vector<ZelVizPrimitive*> primitives;
    for (const ZelVizPrimitiveSet* set : solid.GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount(); ++i) {
            ZelVizPrimitive* const primitive = set->GetPrimitive(i);
            if (ZelVizPrimitiveSet::HasRecord(primitive)) primitives.push_back(primitive);
        }
    for (ZelVizPrimitive* primitive : primitives) WritePrimitive(to, primitive);
    LinkWriter links(to, primitives);
    for (ZelVizPrimitive* primitive : primitives) links.Write(primitive);
}

ZelRep* ReadExactSolid(RepReader& from)
{
    auto* const solid = from.New<ZelVizUV3DRep>();
    ZelStreamer& stream = from.stream;
    solid->UnStream(stream);
    solid->UnStreamContent(stream);
    float quality = 0;
    stream.ReadFloat(quality);
    if (stream.IsCorrupted()) return solid;
    solid->SetMesh0Quality(quality);
    std::vector<ZelVizPrimitive*> primitives;
    for (ZelVizPrimitiveSet* set : solid->GetPrimitiveSets())
        for (unsigned int i = 0; set && i < set->GetCount() && !stream.IsCorrupted(); ++i) {
            ZelVizPrimitive* const plain = set->GetPrimitive(i);
            if (ZelVizPrimitive* const exact = ReadPrimitive(stream, plain)) {
                set->SetPrimitive(i, exact);
                ZelVizPrimitive::Destroy(plain);
            }
            primitives.push_back(set->GetPrimitive(i));
        }
    for (ZelVizPrimitive* primitive : primitives) {
        if (stream.IsCorrupted()) break;
        ReadLinks(stream, primitive, primitives);
    }
    return solid;
}

void WriteExactWire(RepWriter& to, ZelRep& rep)
{
    WriteVizWire(to, rep);
    const auto& wire = static_cast<ZelVizMonoWireRep&>(rep);
    to.stream.WriteFloat(wire.GetMesh0Quality());
    if (wire.GetWireEdge()) WritePrimitive(to, wire.GetWireEdge());
}

ZelRep* ReadExactWire(RepReader& from)
{
    auto* const wire = static_cast<ZelVizMonoWireRep*>(ReadVizWire(from));
    float quality = 0;
    from.stream.ReadFloat(quality);
    if (from.stream.IsCorrupted()) return wire;
    wire->SetMesh0Quality(quality);
    ZelViz3DLine* const plain = wire->GetWireEdge();
    if (!plain) return wire;
    if (ZelVizPrimitive* const exact = ReadPrimitive(from.stream, plain)) {
        wire->SetWireEdge(static_cast<ZelViz3DLine*>(exact), *wire->GetWireEdgeAttributes());
        plain->Destroy();
    }
    return wire;
}
