#include "tests/laws/Colored.h"

#include "kernel/reps/ZelRep.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "tests/laws/Changes.h"

namespace {
constexpr struct {
    std::string_view reps; // by IsA, where boxes and symbols go by their base
    int reach;
} reaches[] = {
    {" Zel2DCustomRep Zel2DAnnotationTextRep Zel2DTo3DRep Zel3DAxisRep Zel3DAxisSystemRep Zel3DPlanRep ", 30},
    {" Zel3DCustomRep ", 30},
    {" Zel2DPointRep Zel3DPointRep Zel3DCloudOfPointsRep ZelVizUV3DRep ZelSurfacicRep Zel3DLodRep ZelMonoWireRep "
     "ZelVizMonoWireRep ",
     8},
    {" ZelVizVertexBufferRep ZelVizSurfacicRepProxy ", 8},
    {" Zel3DLineRep Zel3DArcCircleRep Zel3DArcEllipseRep ZelWQSRep Zel3DBagRepWithBox ", 3}, // lie over solids
    {" Zel3DBagRep Zel3DSemanticBagRep ZelSorted3DBagRep ", 3},
};
}

void Color(Scene& scene)
{
    scene.isColored = true;
    KeepChanges(scene, [](const Change& change) { // which take away parts, or pieces of them
        return (change.cut || change.name == "layers") && change.name != "see-through" &&
               change.name != "context filter that dims"; // which change colours
    });
    scene.settings &= InPerspective | FromAnywhere | Slanted | OfHidden | CutByPlane;
    constexpr unsigned modes[] = {0x3, 0x1, 0x2, 0xB, 0x8003}; // outlines are wider than what can be picked
    if (!scene.isDrawing) scene.viewMode = modes[scene.seed % 5];
    scene.RemoveLooks(~(Turned | Stretched | Mirrored | Hidden | Cut | (scene.isDrawing ? WithOrder : 0)));
    scene.RemoveParts("Zel2DImagePixelRep Zel2DRep Zel2DArrowSymbolRep symbol label"); // of other colours, too
    scene.RemoveParts(
        "Zel3DMirrorRep Zel3DBoundingBoxRep Zel2DScissorBagRep assembly"); // never picked, or with a light
    // Some are larger than they say, others too thin for a ray.
    scene.RemoveWild(
        "Zel2DCustomRep Zel3DCustomRep Zel3DArcEllipseRep Zel3DCylinderRep Zel2DPerforatedPolygonRep Zel2DPolygonRep");
}

int GetReach(const Stage::Shown& part)
{
    for (const auto& each : reaches)
        if (each.reps.find(' ' + std::string(part.rep->IsA()) + ' ') != each.reps.npos) return each.reach;
    return 2;
}

std::string At(int x, int y) { return "at " + std::to_string(x) + ", " + std::to_string(y); }

Picture DrawAlone(Stage& stage, const Stage::Shown& part)
{
    std::vector<ZelRep*> others;
    for (const Stage::Shown& other : stage.shown)
        if (&other != &part && other.place->IsHidden() != stage.GetViewpoint().IsShowSpace())
            others.push_back(other.place);
    for (ZelRep* other : others) other->SetShowMode(!other->IsHidden(), 0);
    const Picture picture = stage.Draw();
    for (ZelRep* other : others) other->SetShowMode(!other->IsHidden(), 0);
    return picture;
}
