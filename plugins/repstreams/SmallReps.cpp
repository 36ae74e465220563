// 3D reps that show a primitive or a few, and custom reps of drawings.
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DMirrorGP.h"
#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCurveRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <algorithm>
#include <vector>

using namespace zel;

// --- One primitive ---

namespace {
void WriteOne(RepWriter& to, ZelRep& rep)
{
    auto& one = static_cast<Zel3DPrimitiveRep&>(rep);
    one.Stream(to.stream, 0);
    to.WritePrimitive(one.GetPrimitive());
}

template<class Rep, class Primitive> ZelRep* ReadOne(RepReader& from)
{
    auto* rep = from.New<Rep>();
    rep->UnStream(from.stream);
    rep->SetPrimitive(from.ReadPrimitive<Primitive>().release());
    return rep;
}
}

void WriteLine(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadLine(RepReader& from) { return ReadOne<Zel3DLineRep, Zel3DLineGP>(from); }
void WritePoint(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadPoint(RepReader& from) { return ReadOne<Zel3DPointRep, Zel3DMarkerGP>(from); }
void WriteCloud(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadCloud(RepReader& from) { return ReadOne<Zel3DCloudOfPointsRep, Zel3DMarkerGP>(from); }
void WritePlane(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadPlane(RepReader& from) { return ReadOne<Zel3DPlanRep, Zel3DFixedPlanGP>(from); }

namespace {
// Former versions gave arcs the bounds of a whole turn, and files don't keep that one has a fixed size on the screen.
ZelRep* FitArc(ZelRep* rep)
{
    auto& arc = static_cast<Zel3DPrimitiveRep&>(*rep);
    const Zel3DBoundingSphere& bounds = arc.GetBoundingElement();
    if (const auto* const curve = static_cast<const Zel3DArcEllipseGP*>(arc.GetPrimitive());
        curve && bounds.center == curve->GetCenter() && bounds.radius + bounds.pixelSize == curve->GetReach())
        arc.SetBoundingElement(curve->GetSphere());
    return rep;
}
}

void WriteArcEllipse(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadArcEllipse(RepReader& from) { return FitArc(ReadOne<Zel3DArcEllipseRep, Zel3DArcEllipseGP>(from)); }
void WriteArcCircle(RepWriter& to, ZelRep& rep) { WriteOne(to, rep); }
ZelRep* ReadArcCircle(RepReader& from) { return FitArc(ReadOne<Zel3DArcCircleRep, Zel3DArcEllipseGP>(from)); }

// --- Any primitives, each with its look ---

namespace {
template<class Rep> void WriteAny(RepWriter& to, ZelRep& rep)
{
    auto& custom = static_cast<Rep&>(rep);
    custom.Stream(to.stream, 0);
    to.stream.WriteUInt(unsigned(custom.GetGPSize()));
    for (int i = 0; i < custom.GetGPSize(); ++i) {
        to.stream.WriteAttribute(*custom.GetAttribut(i));
        to.WritePrimitive(custom.GetGP(i));
    }
}

template<class Rep> Rep* ReadAny(RepReader& from)
{
    auto* rep = from.New<Rep>();
    rep->UnStream(from.stream);
    unsigned int stored = 0;
    from.stream.ReadUInt(stored);
    const int count = from.stream.CheckCount(stored, 2);
    for (int i = 0; i < count && !from.stream.IsCorrupted(); ++i) {
        ZelGraphicAttributeSet look;
        from.stream.ReadAttribute(look);
        ZelPrimitivePtr<> gp = from.ReadPrimitive();
        rep->AddGP(gp.get(), look); // what has no form is left out
        static_cast<void>(gp.release());
    }
    return rep;
}
}

void WriteCustom(RepWriter& to, ZelRep& rep) { WriteAny<Zel3DCustomRep>(to, rep); }
ZelRep* ReadCustom(RepReader& from) { return ReadAny<Zel3DCustomRep>(from); }
void WriteCustom2D(RepWriter& to, ZelRep& rep) { WriteAny<Zel2DCustomRep>(to, rep); }
ZelRep* ReadCustom2D(RepReader& from) { return ReadAny<Zel2DCustomRep>(from); }

// The symbols have the size of the length that was set at the time.
void WriteAxisSystem(RepWriter& to, ZelRep& rep)
{
    WriteCustom(to, rep);
    to.stream.WriteInt(static_cast<const Zel3DAxisSystemRep&>(rep).GetLength(), 0);
}

ZelRep* ReadAxisSystem(RepReader& from)
{
    auto* rep = ReadAny<Zel3DAxisSystemRep>(from);
    int length = 0;
    from.stream.ReadInt(length);
    rep->FindForm(length);
    return rep;
}

void WriteAxis(RepWriter& to, ZelRep& rep)
{
    auto& axis = static_cast<Zel3DAxisRep&>(rep);
    axis.Stream(to.stream, 0);
    to.WriteMatrix(axis.GetMatrix());
    Zel3DFixedArrowGP* arrows[3];
    Zel3DAnnotationTextGP* texts[3];
    axis.Get(arrows, texts);
    for (Zel3DFixedArrowGP* arrow : arrows) to.WritePrimitive(arrow);
}

namespace {
ZelRep* ReadAxisInto(RepReader& from, Zel3DAxisRep* rep)
{
    rep->UnStream(from.stream);
    Zel4x4Matrix matrix;
    const bool hasMatrix = from.ReadMatrix(matrix);
    ZelPrimitivePtr<Zel3DFixedArrowGP> arrows[3];
    for (auto& arrow : arrows) arrow = from.ReadPrimitive<Zel3DFixedArrowGP>();
    rep->Restore(hasMatrix ? &matrix : nullptr, arrows);
    return rep;
}
}

ZelRep* ReadAxis(RepReader& from) { return ReadAxisInto(from, from.New<Zel3DAxisRep>()); }
void WriteFreeAxis(RepWriter& to, ZelRep& rep) { WriteAxis(to, rep); }
ZelRep* ReadFreeAxis(RepReader& from) { return ReadAxisInto(from, from.New<Zel3DAxisRepWithOutFilter>()); }

// --- Levels of detail ---

void WriteCurve(RepWriter& to, ZelRep& rep)
{
    auto& curve = static_cast<Zel3DCurveRep&>(rep);
    curve.Stream(to.stream, 0);
    to.stream.WriteUInt(unsigned(curve.GetNbWireframeLODs()));
    for (int level = 0; level < curve.GetNbWireframeLODs(); ++level) {
        Zel3DPolylineGP* line;
        float sag;
        curve.GetWireframeLOD(level, line, sag);
        to.stream.WriteFloat(sag);
        line->Stream(to.stream, 0);
    }
}

ZelRep* ReadCurve(RepReader& from)
{
    auto* rep = from.New<Zel3DCurveRep>();
    rep->UnStream(from.stream);
    unsigned int stored = 0;
    from.stream.ReadUInt(stored);
    const int count = from.stream.CheckCount(stored, sizeof(float));
    for (int level = 0; level < count && !from.stream.IsCorrupted(); ++level) {
        float sag = 0;
        from.stream.ReadFloat(sag);
        ZelPrimitivePtr<Zel3DPolylineGP> line(new Zel3DPolylineGP);
        line->UnStream(from.stream);
        rep->AddWireframeLOD(level, line.get(), sag);
        static_cast<void>(line.release());
    }
    return rep;
}

// A tube's sags follow from the first and the last one, which is its radius.
namespace {
void WriteSags(RepWriter& to, const ZelTubeRep& tube)
{
    const int count = tube.GetLevelCount();
    to.stream.WriteFloat(count ? tube.GetSags()[0] : 0);
    to.stream.WriteFloat(count ? tube.GetSags()[count - 1] : 0);
}
}

void WriteCylinder(RepWriter& to, ZelRep& rep)
{
    auto& cylinder = static_cast<Zel3DCylinderRep&>(rep);
    cylinder.Stream(to.stream, 0);
    WriteSags(to, cylinder);
    ZelMathPointf base, top;
    cylinder.GetEnds(base, top);
    to.stream.WriteFloat(base.Data(), 3);
    to.stream.WriteFloat(top.Data(), 3);
}

ZelRep* ReadCylinder(RepReader& from)
{
    auto* rep = from.New<Zel3DCylinderRep>();
    rep->UnStream(from.stream);
    float sag = 0, radius = 0;
    ZelMathPointf base, top;
    from.stream.ReadFloat(sag);
    from.stream.ReadFloat(radius);
    from.stream.ReadFloat(base.Data(), 3);
    from.stream.ReadFloat(top.Data(), 3);
    if (!from.stream.IsCorrupted()) rep->Modify(base, top, radius, &sag);
    return rep;
}

void WriteCurvedPipe(RepWriter& to, ZelRep& rep)
{
    auto& pipe = static_cast<Zel3DCurvedPipeRep&>(rep);
    pipe.Stream(to.stream, 0);
    WriteSags(to, pipe);
    for (int level = 0; level < pipe.GetLevelCount(); ++level) to.WritePrimitive(pipe.GetLOD(level));
}

ZelRep* ReadCurvedPipe(RepReader& from)
{
    auto* rep = from.New<Zel3DCurvedPipeRep>();
    rep->UnStream(from.stream);
    float sag = 0, radius = 0;
    from.stream.ReadFloat(sag);
    from.stream.ReadFloat(radius);
    rep->ComputeSag(sag, radius);
    for (int level = 0; level < rep->GetLevelCount() && !from.stream.IsCorrupted(); ++level)
        rep->AddLOD(level, from.ReadPrimitive().release());
    return rep;
}

// --- Boxes, lights and mirrors ---

void WriteCuboid(RepWriter& to, ZelRep& rep)
{
    auto& cuboid = static_cast<Zel3DCuboidRep&>(rep);
    to.stream.WriteInt(cuboid.GetMask(), 0);
    cuboid.Stream(to.stream, 0);
    to.stream.WriteFloat(cuboid.GetCorner().Data(), 3);
    for (int i = 0; i < 3; ++i) to.stream.WriteFloat(cuboid.GetVector(i).Data(), 3);
}

ZelRep* ReadCuboid(RepReader& from)
{
    int mask = 0;
    from.stream.ReadInt(mask);
    auto* rep = from.New<Zel3DCuboidRep>(mask);
    rep->UnStream(from.stream);
    ZelMathPointf corner;
    ZelMathVectorf vectors[3];
    from.stream.ReadFloat(corner.Data(), 3);
    for (ZelMathVectorf& vector : vectors) from.stream.ReadFloat(vector.Data(), 3);
    rep->Modify(corner, vectors[0], vectors[1], vectors[2]);
    return rep;
}

// --- Texture coordinates of boxes and cylinders ---

namespace {
constexpr char texturesMark[8] = {'T', 'e', 'x', 't', 'u', 'r', 'e', 's'};

std::vector<Zel3DBoundingGP*> FindSurfaces(ZelRep& measured)
{
    std::vector<Zel3DBoundingGP*> surfaces;
    if (const auto* const cuboid = dynamic_cast<Zel3DCuboidRep*>(&measured))
        for (int i = 0; i < cuboid->GetFaceCount(); ++i) surfaces.push_back(cuboid->GetFace(i));
    else if (const auto* const cylinder = dynamic_cast<Zel3DCylinderRep*>(&measured))
        for (int i = 0; i < cylinder->GetLevelCount() - 1; ++i)
            surfaces.push_back(static_cast<Zel3DCylinderGP*>(cylinder->GetLevel(i)));
    return surfaces;
}

float* GetCoordinates(Zel3DBoundingGP& surface)
{
    float* coordinates = nullptr;
    surface.GetTextureCoordinates(&coordinates);
    return coordinates;
}

int CountVertices(Zel3DBoundingGP& surface)
{
    int allocated = 0, floats = 0;
    float* vertices = nullptr;
    surface.GetVertices(&allocated, &vertices, &floats);
    surface.ClearVertices(&allocated, &vertices, &floats);
    return floats / 3;
}

void ReadTexturesOf(ZelStreamer& stream, ZelRep& rep)
{
    const std::vector<Zel3DBoundingGP*> surfaces = FindSurfaces(rep);
    unsigned int surfaceCount = 0;
    stream.ReadUInt(surfaceCount);
    for (unsigned int i = 0; i < surfaceCount && !stream.IsCorrupted(); ++i) {
        unsigned int stored = 0;
        stream.ReadUInt(stored);
        const int count = stream.CheckCount(stored, 3 * sizeof(float));
        std::vector<float> coordinates(3 * size_t(count));
        if (count > 0) stream.ReadFloat(coordinates.data(), 3 * count);
        if (count == 0 || i >= surfaces.size() || count != CountVertices(*surfaces[i])) continue;
        if (auto* const face = dynamic_cast<Zel3DFaceGP*>(surfaces[i]))
            face->SetTextureCoordinates(coordinates.data(), 3, ZelCopyTextures);
        else
            surfaces[i]->SetTextureCoordinates(coordinates.data(), 3);
    }
}
}

bool HoldsMeasures(const RepForm& form) { return form.write == WriteCuboid || form.write == WriteCylinder; }

bool HasTextures(ZelRep& measured)
{
    return std::ranges::any_of(FindSurfaces(measured),
                               [](Zel3DBoundingGP* surface) { return GetCoordinates(*surface) != nullptr; });
}

// The stream may become a part of another one, so places are told from here.
void WriteTextures(ZelStreamer& stream, const MeasuredReps& reps)
{
    if (reps.empty()) return;
    const auto here = unsigned(stream.GetSize());
    stream.WriteChar(texturesMark, sizeof texturesMark);
    stream.WriteUInt(unsigned(reps.size()));
    for (const auto& [place, rep] : reps) {
        const std::vector<Zel3DBoundingGP*> surfaces = FindSurfaces(*rep);
        stream.WriteUInt(here - place);
        stream.WriteUInt(unsigned(surfaces.size()));
        for (Zel3DBoundingGP* surface : surfaces) {
            const float* const coordinates = GetCoordinates(*surface);
            const int count = coordinates ? CountVertices(*surface) : 0;
            stream.WriteUInt(unsigned(count));
            stream.WriteFloat(coordinates, 3 * count);
        }
    }
}

void ReadTextures(ZelStreamer& stream, const MeasuredReps& reps)
{
    const unsigned int here = stream.GetPosition();
    if (reps.empty() || stream.IsCorrupted() || unsigned(stream.GetSize()) - here < sizeof texturesMark) return;
    char mark[sizeof texturesMark];
    stream.ReadChar(mark, sizeof mark);
    if (!std::ranges::equal(mark, texturesMark)) return stream.SetPosition(here);
    unsigned int count = 0;
    stream.ReadUInt(count);
    for (; count > 0 && !stream.IsCorrupted(); --count) {
        unsigned int distance = 0;
        stream.ReadUInt(distance);
        const auto found = std::ranges::lower_bound(reps, here - distance, {}, &MeasuredReps::value_type::first);
        if (found == reps.end() || found->first != here - distance) return stream.SetCorrupted();
        ReadTexturesOf(stream, *found->second);
    }
}

ZelRep* ReadTextured(RepReader& from)
{
    ZelRep* const rep = from.ReadRep();
    if (!rep) return from.New<Zel3DCuboidRep>(0); // the stream is damaged
    ReadTexturesOf(from.stream, *rep);
    return rep;
}

namespace {
// All numbers of a light, for reading and for writing.
template<class Light, class Visit> void ForEachArray(Light& light, Visit visit)
{
    visit(light.position.Data(), 3);
    for (auto* direction : {&light.direction, &light.up, &light.right}) visit(direction->Data(), 3);
    for (auto* color : {light.ambient, light.diffuse, light.specular}) visit(color, 4);
    for (auto* number : {&light.cutOff, &light.exponent, &light.innerAngle}) visit(number, 1);
    visit(light.attenuation, 3);
    for (auto* pair : {light.falloff, light.area, light.areaArray}) visit(pair, 2);
}
}

void WriteLight(RepWriter& to, ZelRep& rep)
{
    auto& light = static_cast<Zel3DLightSourceRep&>(rep);
    light.Stream(to.stream, 0);
    const Zel3DLightSourceGP::Light& values = light.GetLightSourceGP()->GetLight();
    to.stream.WriteInt(values.type, 0);
    to.stream.WriteInt(int(values.mode), 0);
    to.stream.WriteInt(light.IsActive(), 0);
    ForEachArray(values, [&](const float* numbers, int count) { to.stream.WriteFloat(numbers, count); });
}

ZelRep* ReadLight(RepReader& from)
{
    auto* rep = from.New<Zel3DLightSourceRep>();
    rep->UnStream(from.stream);
    int type = 0, mode = 0, isActive = 0;
    from.stream.ReadInt(type);
    from.stream.ReadInt(mode);
    from.stream.ReadInt(isActive);
    Zel3DLightSourceGP::Light values;
    ForEachArray(values, [&](float* numbers, int count) { from.stream.ReadFloat(numbers, count); });
    values.type = ZelLightSourceType(type);
    values.mode = ZelLightSourceMode(mode);
    if (from.stream.IsCorrupted()) return rep;
    rep->SetLight(values);
    rep->SetActive(isActive);
    return rep;
}

void WriteMirror(RepWriter& to, ZelRep& rep)
{
    auto& mirror = static_cast<Zel3DMirrorRep&>(rep);
    to.WritePrimitive(mirror.GetSurface());
    mirror.Stream(to.stream, 0);
    to.stream.WriteFloat(mirror.GetBlurringLevel());
    to.stream.WriteUInt(mirror.GetBlurringNumPass());
    if (mirror.GetMirroredReps()) to.LeaveOut("what a mirror is limited to"); // paths through a session's scene
}

ZelRep* ReadMirror(RepReader& from)
{
    const auto face = from.ReadPrimitive<Zel3DPlanarFaceGP>();
    int allocated = 0, vertexFloats = 0, normalFloats = 0, triangleCount = 0, stripCount = 0, fanCount = 0;
    float *vertices = nullptr, *normal = nullptr;
    int *triangles = nullptr, *strips = nullptr, *stripSizes = nullptr, *fans = nullptr, *fanSizes = nullptr;
    if (face)
        face->Get(&allocated, &vertices, &vertexFloats, &normal, &normalFloats, &triangles, &triangleCount, &strips,
                  &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    auto* rep = from.New<Zel3DMirrorRep>(vertices, vertexFloats, normal, triangles, triangleCount, strips, stripCount,
                                         stripSizes, fans, fanCount, fanSizes);
    float* coordinates = nullptr;
    if (face) face->GetTextureCoordinates(&coordinates);
    if (coordinates) rep->GetSurface()->SetTextureCoordinates(coordinates, 3, ZelCopyTextures);
    rep->UnStream(from.stream);
    float blurring = 0;
    unsigned int passes = 0;
    from.stream.ReadFloat(blurring);
    from.stream.ReadUInt(passes);
    rep->SetBlurring(blurring, passes);
    return rep;
}
