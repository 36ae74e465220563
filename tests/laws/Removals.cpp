// Whole parts go away in many ways, and each gives the same picture, with its shadows and reflections.
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/ZelVisFilter.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldRemovals(Scene& scene, Desktop&)
{
    scene.settings &= WithShadows | WithMirrors | WithSamples | InPerspective;
    scene.standsApart = true;
    scene.RemoveLooks(Cut);
    // Some have one size in all views, and the assembly has a lamp.
    scene.RemoveParts("assembly text label Zel2DAnnotationTextRep Zel3DCustomRep Zel3DAxisRep Zel3DAxisSystemRep "
                      "Zel3DPlanRep Zel3DMirrorRep");
    // Some boxes are inside out, so cuts look different; and some levels of detail are larger than they say.
    scene.RemoveWild("Zel3DRep Zel3DLodRep");
    KeepChanges(scene, &Change::IsFree);
    Space stage(scene);
    ZelSupport& support = stage.GetSupport();
    support.SetViewMode(ZelViewContextFilter1, 1);
    if (scene.seed % 3 == 0) stage.viewpoint->Set({0, 30, 40}, {0, -0.6f, -0.8f}, {0, 0.8f, -0.6f}); // from above
    const Changed changed(scene, stage, support);
    std::vector<size_t> gone; // all in the left half
    for (size_t i = 0; i < scene.parts.size(); ++i) {
        stage.reps[i]->SetLayerNumber(scene.parts[i].number % 4 < 2 ? 7 : 1);
        if (scene.parts[i].number % 4 >= 2) continue;
        gone.push_back(i);
    }
    for (const size_t i : gone) stage.places[i]->SetShowMode(1, 0);
    Comparison comparison{stage.Draw()};
    for (const size_t i : gone) stage.places[i]->SetShowMode(0, 0);

    const Undo undo = FilterContext(stage, support, gone, 1, 0);
    constexpr int shadows = 300; // their maps fit all parts that aren't hidden, so they are rounded in another way
    comparison.With("context filter", stage.Draw(), shadows);
    undo();
    for (const FilterKind kind : {LayerFilter, PlaneFilter, SectionFilter, PolygonFilter, CircleFilter}) {
        std::mt19937 random;
        const auto filter = ZelRef<ZelVisFilter>::Take(MakeFilter(kind, LeftHalf, stage, random));
        comparison.With("filter " + std::to_string(kind), stage.DrawWith(*filter, *stage.root), shadows);
    }
    return comparison.breach;
}

static const Law law("removals", Spaces, HoldRemovals);
