// Parts that are drawn anew over a kept picture look as if there were none.
#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldKept(Scene& scene, Desktop&)
{
    // What has no depth is covered by what comes later, and parts that may move leave no shadow.
    constexpr std::string_view solids =
        "sphere cuboid cylinder Zel3DCylinderRep Zel3DCurvedPipeRep ZelVizUV3DRep ZelVizVoxelRep";
    scene.viewMode = ZelViewDefault;
    scene.settings &= ~(WithShadows | WithSamples);
    std::erase_if(scene.parts, [&](const Part& part) { return solids.find(part.name) == solids.npos; });
    KeepChanges(scene, &Change::IsFree);
    scene.RemoveLooks(Transparent | Wild); // which may be glass, too
    Space stage(scene);
    ZelSupport& support = stage.GetSupport();
    const Changed changed(scene, stage, support);
    Comparison comparison{stage.Draw(), true};
    support.ActivateSprites(1);
    for (Zel3DFilterBagRep* const place : stage.places) {
        place->SetCollectPath(1);
        support.SetUpdateSpritesMapsFlag(1);
        for (int i = 0; i < 2; ++i) comparison.With("over a kept picture", stage.Draw());
        place->SetCollectPath(0);
    }
    support.ActivateSprites(0);
    return comparison.breach;
}

static const Law law("kept", Spaces, HoldKept);
