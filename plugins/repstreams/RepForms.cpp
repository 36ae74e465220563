#include "plugins/repstreams/RepForms.h"

#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <string_view>

using namespace zel;

namespace {
#define ROW(Class, Tag, Variant, Name)                                                                                 \
    {                                                                                                                  \
#Class, #Tag, Variant, Write##Name, Read##Name                                                                 \
    }
#define OWN(Class, Name) ROW(Class, Class, 0, Name)

// The variants are in files: never give one to another class.
constexpr RepForm forms[] = {
    OWN(Zel3DAxisRep, Axis),
    OWN(Zel3DBagRep, Bag),
    OWN(Zel3DCurvedPipeRep, CurvedPipe),
    OWN(Zel3DCustomRep, Custom),
    ROW(Zel3DLightSourceRep, Zel3DCustomRep, 1, Light),
    ROW(Zel3DCloudOfPointsRep, Zel3DCustomRep, 2, Cloud),
    ROW(Zel3DCuboidRep, Zel3DCustomRep, 3, Cuboid),
    ROW(Zel3DMirrorRep, Zel3DCustomRep, 4, Mirror),
    ROW(Zel3DAxisRepWithOutFilter, Zel3DCustomRep, 5, FreeAxis),
    ROW(ZelSorted3DBagRep, Zel3DCustomRep, 6, SortedBag),
    ROW(Zel3DPLMBagRep, Zel3DCustomRep, 7, StyledBag),
    ROW(Zel3DBagRepWithBox, Zel3DCustomRep, 8, BoxedBag),
    ROW(Zel3DBoundingBoxRep, Zel3DCustomRep, 9, Box),
    ROW(Zel3DScalePlaneRep, Zel3DCustomRep, 10, ScalePlane),
    ROW(ZelVizMonoWireRep, Zel3DCustomRep, 13, ExactWire),
    ROW(ZelVizMonoWireRep, Zel3DCustomRep, 11, VizWire), // of files that have its points alone
    ROW(ZelVizUV3DRep, Zel3DCustomRep, 12, ExactSolid),
    {"", "Zel3DCustomRep", 14, nullptr, ReadTextured}, // of files that have the coordinates behind each part
    OWN(Zel3DCylinderRep, Cylinder),
    OWN(Zel3DLodRep, Lod),
    OWN(ZelSurfacicRep, Surfacic),
    OWN(Zel3DLineRep, Line),
    OWN(Zel2DBagRep, Bag2D),
    OWN(Zel2DScissorBagRep, ScissorBag2D),
    OWN(Zel2DCustomRep, Custom2D),
    ROW(Zel2DSymbolRep, Zel2DCustomRep, 1, Symbol2D),
    ROW(Zel2DAnnotationTextRep, Zel2DCustomRep, 2, Text2D),
    ROW(Zel2DBagRepWithToleranceScale, Zel2DCustomRep, 3, ScaledBag2D),
    OWN(Zel3DCurveRep, Curve),
    OWN(Zel3DPointRep, Point),
    OWN(Zel3DPlanRep, Plane),
    OWN(ZelMonoWireRep, MonoWire),
    OWN(Zel2DTo3DRep, Drawing),
    OWN(ZelWQSRep, File),
    OWN(ZelVizVoxelRep, Voxels),
    OWN(Zel3DSemanticBagRep, SemanticBag),
    OWN(ZelVizVertexBufferRep, VertexBuffer),
    OWN(ZelVizSurfacicRepProxy, Proxy),
    OWN(Zel2DPointRep, Point2D),
    OWN(Zel3DFilterBagRep, FilterBag),
    OWN(Zel3DArcCircleRep, ArcCircle),
    OWN(Zel3DArcEllipseRep, ArcEllipse),
    OWN(Zel3DAxisSystemRep, AxisSystem),
    OWN(Zel3DBagRepWithToleranceScale, ScaledBag),
    OWN(Zel2DLineRep, Line2D),
    OWN(Zel2DArcCircleRep, ArcCircle2D),
    OWN(Zel2DArcEllipseRep, ArcEllipse2D),
    OWN(Zel2DArrowSymbolRep, ArrowSymbol2D),
    OWN(Zel2DPolygonRep, Polygon2D),
    OWN(Zel2DPerforatedPolygonRep, PerforatedPolygon2D),
    OWN(Zel2DImagePixelRep, Image2D),
    OWN(Zel3DFilterBagRepWithToleranceScale, ScaledFilterBag),
};
#undef OWN
#undef ROW

constexpr int MostVariants = 16;
static_assert(std::ranges::all_of(forms, [](const RepForm& form) { return form.variant < MostVariants; }));

const RepForm* FindByClass(std::string_view name)
{
    for (const RepForm& form : forms)
        if (name == form.className) return &form;
    return nullptr;
}

template<class Rep> bool IsOf(const ZelRep& rep) { return dynamic_cast<const Rep*>(&rep); }

// Classes that go by the names of their bases.
constexpr struct {
    const char* className;
    bool (*holds)(const ZelRep& rep);
} unnamed[] = {
    {"Zel3DCuboidRep", IsOf<Zel3DCuboidRep>},
    {"Zel2DSymbolRep", IsOf<Zel2DSymbolRep>},
    {"Zel3DPLMBagRep", IsOf<Zel3DPLMBagRep>},
    {"Zel3DAxisRepWithOutFilter", IsOf<Zel3DAxisRepWithOutFilter>},
};
}

const RepForm* FindRepForm(const ZelRep& rep)
{
    for (const auto& [name, holds] : unnamed)
        if (holds(rep)) return FindByClass(name);
    for (const ZelMetaClass* kind = rep.GetMetaObject(); kind; kind = kind->GetBase())
        if (const RepForm* form = FindByClass(kind->GetName())) return form;
    return nullptr;
}

namespace {
struct TagTable { // by the place of the tag's class in the streamer's list
    TagTable()
    {
        for (const RepForm& form : forms)
            for (int i = 0; i < ZelStreamerClassNames::Count; ++i)
                if (std::string_view(ZelStreamer::_classNames[i]) == form.tagName) {
                    variants[i][form.variant] = &form;
                    hasVariants[i] |= form.variant > 0;
                }
    }
    const RepForm* variants[ZelStreamerClassNames::Count][MostVariants] = {};
    bool hasVariants[ZelStreamerClassNames::Count] = {};
};

const TagTable& Tags()
{
    static const TagTable table;
    return table;
}
}

bool HasVariants(const RepForm& form)
{
    const std::string_view tag = form.tagName;
    return tag == "Zel3DCustomRep" || tag == "Zel2DCustomRep";
}

bool HasVariants(int classIndex) { return classIndex >= 0 && Tags().hasVariants[classIndex]; }

const RepForm* FindRepForm(int classIndex, unsigned char variant)
{
    return classIndex >= 0 && variant < MostVariants ? Tags().variants[classIndex][variant] : nullptr;
}
