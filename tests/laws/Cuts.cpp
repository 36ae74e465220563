// A solid that is cut looks like a smaller one, and has its shadow and its reflection.
#include "kernel/core/ZelViewMode.h"
#include "kernel/filters/ZelVisFilter.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldCuts(Scene& scene, Desktop&)
{
    std::mt19937 random = scene.GetRandom(61);
    const auto between = [&](float from, float to) { return from + (to - from) * float(random() % 1000) / 1000; };
    const ZelMathVectorf axis(between(-2, 2), between(-2, 2), between(-2, 2));
    const Zel4x4Matrix turn(axis, ZelMathPointf());
    scene.settings &= ~(CutByPlane | InSurroundings);
    KeepChanges(scene, &Change::IsFree);
    scene.viewMode = ZelViewDefault; // cuts have no edges
    scene.RemoveGlass();
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    auto* const bag = new Zel3DFilterBagRep;
    bag->SetMatrix(turn);
    stage.root->AddChild(*bag);
    const ZelMathPointf corner(0, between(-5, 2), between(-5, 2));
    auto* const half = new Zel3DCuboidRep(corner, {3, 0, 0}, {0, 4, 0}, {0, 0, 3}, 5);
    bag->AddChild(*half);
    Comparison comparison{stage.Draw(), true};
    bag->RemoveChild(*half);
    half->Destroy();
    bag->AddChild(*new Zel3DCuboidRep(corner - ZelMathVectorf(3, 0, 0), {6, 0, 0}, {0, 4, 0}, {0, 0, 3}, 5));
    const int allowed = scene.settings & WithShadows ? 100 : 0; // their maps fit whole parts
    // To the eye, or maybe to a mirror
    const bool isOpen = stage.viewpoint->GetSightDirection() * (turn * ZelMathVectorf(1, 0, 0)) > -0.3f ||
                        scene.settings & WithMirrors || scene.changes;
    for (const FilterKind kind : {SectionFilter, PlaneFilter}) {
        const auto filter = ZelRef<ZelVisFilter>::Take(MakeFilter(kind, LeftHalf, stage, random));
        if (kind == SectionFilter || !isOpen) // planes make no surface
            comparison.With("filter " + std::to_string(kind), stage.DrawWith(*filter, *bag), allowed);
    }
    return comparison.breach;
}

static const Law law("cuts", Spaces, HoldCuts);
