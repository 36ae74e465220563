// Reps that hold others: what the bag itself has comes first, its children last.
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisFilterTags.h"
#include "kernel/filters/ZelVisFiltersStack.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DBoundingBoxRep.h"
#include "kernel/reps/Zel3DFilterBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelSorted3DBagRep.h"
#include "kernel/reps/ZelWQSRep.h"
#include "plugins/repstreams/RepForms.h"
#include "plugins/repstreams/RepReader.h"
#include "plugins/repstreams/RepWriter.h"

#include <algorithm>
#include <vector>

using namespace zel;

namespace {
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
    auto* bag = from.New<Bag>();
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

void WriteFilters(RepWriter& to, const Zel3DFilterBagRep& bag)
{
    for (const auto& filter : bag.GetFilters())
        if (filter->Stream(to.stream, 1) < 0 && filter->IsStreamed())
            to.LeaveOut("a filter of a kind that applications store themselves, as sections are");
    to.stream.WriteUChar(ZelVisNoFilterTag);
}

ZelVisFilter* MakeFilter(unsigned char tag)
{
    constexpr unsigned char none[ZelVisFiltersStack::LayerCount] = {};
    switch (tag) {
    case ZelVisLayerFilterTag: return ZelVisLayerFilter::Create(none, ZelVisFilterReplace);
    case ZelVisClippingFilterTag: return ZelVisClippingFilter::Create(0, nullptr, nullptr, nullptr, nullptr);
    case ZelVisScissorFilterTag: // circles, too, are kept as their outlines
        return new ZelVisPolygonalScissorFilter;
    default: return nullptr;
    }
}

void ReadFilters(RepReader& from, Zel3DFilterBagRep& bag)
{
    unsigned char tag = 0;
    while (from.stream.ReadUChar(tag), tag != ZelVisNoFilterTag) {
        const auto filter = ZelRef<ZelVisFilter>::Take(from.stream.IsCorrupted() ? nullptr : MakeFilter(tag));
        if (!filter) return from.stream.SetCorrupted();
        filter->UnStream(from.stream);
        bag.AddFilter(filter.Get());
    }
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

void WriteScissorBag2D(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel2DScissorBagRep>(to, rep, [&](const auto& bag) {
        const ScissorPolygon& polygon = bag.GetPolygon();
        to.stream.WriteBoolean(bag.IsAScissorRep() != 0);
        to.stream.WriteBoolean(polygon.IsOutlined());
        to.stream.WriteInt(polygon.GetCount(), 0);
        if (polygon.GetCount() > 0) to.stream.WriteFloat(polygon.GetPoints(), 2 * polygon.GetCount());
    });
}
ZelRep* ReadScissorBag2D(RepReader& from)
{
    return ReadBag<Zel2DScissorBagRep, Zel3x3Matrix>(from, [&](auto& bag) {
        bag.ActivateScissor(from.stream.ReadBoolean());
        const int isOutlined = from.stream.ReadBoolean();
        int count = 0;
        from.stream.ReadInt(count);
        count = from.stream.CheckCount(count, 2 * sizeof(float));
        std::vector<float> points(2 * size_t(std::max(count, 0)));
        if (!points.empty()) from.stream.ReadFloat(points.data(), int(points.size()));
        bag.SetPolygon(count, points.data(), isOutlined);
    });
}

void WriteFilterBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DFilterBagRep>(to, rep, [&](const auto& bag) { WriteFilters(to, bag); });
}
ZelRep* ReadFilterBag(RepReader& from)
{
    return ReadBag<Zel3DFilterBagRep, Zel4x4Matrix>(from, [&](auto& bag) { ReadFilters(from, bag); });
}

void WriteScaledFilterBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DFilterBagRepWithToleranceScale>(to, rep, [&](auto& bag) {
        writeScale(to)(bag);
        WriteFilters(to, bag);
    });
}
ZelRep* ReadScaledFilterBag(RepReader& from)
{
    return ReadBag<Zel3DFilterBagRepWithToleranceScale, Zel4x4Matrix>(from, [&](auto& bag) {
        readScale(from)(bag);
        ReadFilters(from, bag);
    });
}

void WriteSortedBag(RepWriter& to, ZelRep& rep) { WriteBag<ZelSorted3DBagRep>(to, rep, nothing); }
ZelRep* ReadSortedBag(RepReader& from) { return ReadBag<ZelSorted3DBagRep, Zel4x4Matrix>(from, nothing); }

void WriteBox(RepWriter& to, ZelRep& rep) { WriteBag<Zel3DBoundingBoxRep>(to, rep, nothing); }
ZelRep* ReadBox(RepReader& from) { return ReadBag<Zel3DBoundingBoxRep, Zel4x4Matrix>(from, nothing); }

void WriteStyledBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DPLMBagRep>(to, rep, [&](auto& bag) {
        for (unsigned int set = 0; set < Zel3DPLMBagRep::SetCount; ++set)
            to.stream.WriteUInt(bag.GetPLMRenderingStyle(set));
    });
}
ZelRep* ReadStyledBag(RepReader& from)
{
    return ReadBag<Zel3DPLMBagRep, Zel4x4Matrix>(from, [&](auto& bag) {
        for (unsigned int set = 0; set < Zel3DPLMBagRep::SetCount; ++set) {
            unsigned int style = 0;
            from.stream.ReadUInt(style);
            bag.SetPLMRenderingStyle(set, style);
        }
    });
}

// The box comes last: it is forgotten with each child that is added.
void WriteBoxedBag(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel3DBagRepWithBox>(to, rep, nothing);
    const float* const box = static_cast<Zel3DBagRepWithBox&>(rep).GetBoundingBox();
    to.stream.WriteBoolean(box != nullptr);
    if (box) to.stream.WriteFloat(box, 6);
}
ZelRep* ReadBoxedBag(RepReader& from)
{
    auto* bag = static_cast<Zel3DBagRepWithBox*>(ReadBag<Zel3DBagRepWithBox, Zel4x4Matrix>(from, nothing));
    if (!from.stream.ReadBoolean()) return bag;
    float box[6];
    from.stream.ReadFloat(box, 6);
    bag->SetBoundingBox(box);
    return bag;
}

// Its lines follow from its measures.
void WriteScalePlane(RepWriter& to, ZelRep& rep)
{
    auto& plane = static_cast<Zel3DScalePlaneRep&>(rep);
    const float measures[] = {1 / plane.GetInverseScale(), plane.GetWidth(), plane.GetHeight(), plane.GetWidthStep(),
                              plane.GetHeightStep()};
    to.stream.WriteFloat(measures, 5);
    plane.Stream(to.stream, 0);
}
ZelRep* ReadScalePlane(RepReader& from)
{
    float measures[5] = {};
    from.stream.ReadFloat(measures, 5);
    auto* plane = from.New<Zel3DScalePlaneRep>(measures[0], measures[1], measures[2], measures[3], measures[4]);
    plane->UnStream(from.stream);
    return plane;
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
    });
}

namespace {
constexpr int orderedDrawing = 1 << 30, drawingInFront = 1 << 29; // beside the mode, which is a small number
}

void WriteDrawing(RepWriter& to, ZelRep& rep)
{
    WriteBag<Zel2DTo3DRep>(to, rep, [&](const auto& drawing) {
        const int order = (drawing.IsOrdered() ? orderedDrawing : 0) | (drawing.IsInFront() ? drawingInFront : 0);
        to.stream.WriteInt(drawing.GetMode() < 0 ? drawing.GetMode() : drawing.GetMode() | order, 0);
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
        if (mode > 0) {
            drawing.SetOrdered((mode & orderedDrawing) != 0, (mode & drawingInFront) != 0);
            mode &= ~(orderedDrawing | drawingInFront);
        }
        drawing.SetPlane(origin, mode);
    });
}

// --- Versions of one thing, each as the only child of nobody ---

void WriteLod(RepWriter& to, ZelRep& rep)
{
    auto& lods = static_cast<Zel3DLodRep&>(rep);
    lods.Stream(to.stream, 0);
    to.stream.WriteUInt(unsigned(lods.GetNumberOfLods()));
    for (int i = 0; i < lods.GetNumberOfLods(); ++i) {
        to.stream.WriteFloat(lods.GetSag(i));
        list<ZelRep> version;
        version.Append(lods.GetLod(i));
        to.WriteChildren(&version);
    }
}

ZelRep* ReadLod(RepReader& from)
{
    auto* const lods = from.New<Zel3DLodRep>();
    auto* const holder = from.New<Zel3DBagRep>(); // of each version while it is read
    lods->UnStream(from.stream);
    unsigned int stored = 0;
    from.stream.ReadUInt(stored);
    const int count = from.stream.CheckCount(stored, 1);
    for (int i = 0; i < count && !from.stream.IsCorrupted(); ++i) {
        float sag = 0;
        from.stream.ReadFloat(sag);
        from.ReadChildren(*holder);
        while (ZelRep* version = (*holder->GetChildren())[0]) {
            lods->AddLod(static_cast<Zel3DRep*>(version), sag);
            holder->RemoveChild(*version);
        }
    }
    holder->Destroy();
    return lods;
}
