// Reps that hold others: what the bag itself has comes first, its children last.
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DFilterBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelWQSRep.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

namespace {
constexpr int LayerCount = 1024;

// Calls own() for what a class has beyond a bag. The matrix may be missing.
template<class Bag, class Own> void WriteBag(RepWriter& to, ZelRep& rep, Own own)
{
    auto& bag = static_cast<Bag&>(rep);
    bag.Stream(to.stream, 0);
    to.WriteMatrix(bag.GetMatrix());
    own(bag);
    to.WriteChildren(bag.GetChildren());
}

template<class Bag, class Matrix, class Own> ZelRep* ReadBag(RepReader& from, Own own)
{
    auto* bag = new Bag;
    bag->UnStream(from.stream);
    Matrix matrix;
    if (from.ReadMatrix(matrix)) bag->SetMatrix(matrix);
    own(*bag);
    from.ReadChildren(*bag);
    return bag;
}

const auto nothing = [](auto&) {};

auto writeScale(RepWriter& to)
{
    return [&to](auto& bag) { to.stream.WriteFloat(bag.GetToleranceScale()); };
}

auto readScale(RepReader& from)
{
    return [&from](auto& bag) {
        float scale = 1;
        from.stream.ReadFloat(scale);
        bag.SetToleranceScale(scale);
    };
}

// Of the filters, those of layers belong to the scene; others are the session's.
void WriteLayers(RepWriter& to, const Zel3DFilterBagRep& bag)
{
    unsigned char hidden[LayerCount];
    const bool hasLayers = bag.GetLayerFilter(hidden) == S_OK;
    to.stream.WriteBoolean(hasLayers);
    if (hasLayers) to.stream.WriteUChar(hidden, LayerCount);
}

void ReadLayers(RepReader& from, Zel3DFilterBagRep& bag)
{
    if (!from.stream.ReadBoolean()) return;
    unsigned char layers[LayerCount];
    from.stream.ReadUChar(layers, LayerCount);
    for (unsigned char& layer : layers) layer = !layer; // a filter is made from what is visible
    const auto filter = ZelRef<ZelVisLayerFilter>::Take(ZelVisLayerFilter::Create(layers, ZelVisFilterReplace));
    bag.AddFilter(filter.Get());
}
}

void WriteBag(RepWriter& to, ZelRep& rep) { WriteBag<Zel3DBagRep>(to, rep, nothing); }
ZelRep* ReadBag(RepReader& from) { return ReadBag<Zel3DBagRep, Zel4x4Matrix>(from, nothing); }

void WriteBag2D(RepWriter& to, ZelRep& rep) { WriteBag<Zel2DBagRep>(to, rep, nothing); }
ZelRep* ReadBag2D(RepReader& from) { return ReadBag<Zel2DBagRep, Zel3x3Matrix>(from, nothing); }

void WriteSemanticBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DSemanticBagRep>(to, rep, [&](const auto& bag) { to.stream.WriteUChar(bag.GetType()); });
}
ZelRep* ReadSemanticBag(RepReader& from)
{
    return ReadBag<Zel3DSemanticBagRep, Zel4x4Matrix>(from, [&](auto& bag) {
        unsigned char type = 0;
        from.stream.ReadUChar(type);
        bag.SetType(type);
    });
}

void WriteScaledBag(RepWriter& to, ZelRep& rep) { WriteBag<Zel3DBagRepWithToleranceScale>(to, rep, writeScale(to)); }
ZelRep* ReadScaledBag(RepReader& from)
{
    return ReadBag<Zel3DBagRepWithToleranceScale, Zel4x4Matrix>(from, readScale(from));
}

void WriteScaledBag2D(RepWriter& to, ZelRep& rep) { WriteBag<Zel2DBagRepWithToleranceScale>(to, rep, writeScale(to)); }
ZelRep* ReadScaledBag2D(RepReader& from)
{
    return ReadBag<Zel2DBagRepWithToleranceScale, Zel3x3Matrix>(from, readScale(from));
}

void WriteFilterBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DFilterBagRep>(to, rep, [&](const auto& bag) { WriteLayers(to, bag); });
}
ZelRep* ReadFilterBag(RepReader& from)
{
    return ReadBag<Zel3DFilterBagRep, Zel4x4Matrix>(from, [&](auto& bag) { ReadLayers(from, bag); });
}

void WriteScaledFilterBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DFilterBagRepWithToleranceScale>(to, rep, [&](auto& bag) {
        writeScale(to)(bag);
        WriteLayers(to, bag);
    });
}
ZelRep* ReadScaledFilterBag(RepReader& from)
{
    return ReadBag<Zel3DFilterBagRepWithToleranceScale, Zel4x4Matrix>(from, [&](auto& bag) {
        readScale(from)(bag);
        ReadLayers(from, bag);
    });
}

// The name says where a scene came from. It is kept as a text: what a file names is never opened.
void WriteFile(RepWriter& to, ZelRep& rep)
{
    WriteBag<ZelWQSRep>(to, rep, [&](const auto& file) { to.stream.WriteString(file.GetName()); });
}
ZelRep* ReadFile(RepReader& from)
{
    return ReadBag<ZelWQSRep, Zel4x4Matrix>(from, [&](auto& file) {
        std::string name;
        from.stream.ReadString(name);
        file.SetName(name.c_str());
        file.SetSwitched();
    });
}

void WriteDrawing(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel2DTo3DRep>(to, rep, [&](const auto& drawing) {
        to.stream.WriteInt(drawing.GetMode(), 0);
        to.stream.WriteBoolean(drawing.IsSpherical());
        to.stream.WriteFloat(drawing.GetOrigin().Data(), 3);
    });
}
ZelRep* ReadDrawing(RepReader& from)
{
    return ReadBag<Zel2DTo3DRep, Zel4x4Matrix>(from, [&](auto& drawing) {
        int mode = 0;
        ZelMathPointf origin;
        from.stream.ReadInt(mode);
        drawing.SetSpherical(from.stream.ReadBoolean());
        from.stream.ReadFloat(origin.Data(), 3);
        drawing.SetPlane(origin, mode);
    });
}
