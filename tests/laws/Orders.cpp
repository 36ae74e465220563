// Two filters give the same picture in either order, in one bag or in two.
#include "kernel/filters/ZelVisFilter.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldOrders(Scene& scene, Desktop&)
{
    std::mt19937 random = scene.GetRandom(60);
    constexpr unsigned cuts[] = {Change::Plane, Change::Section, Change::Outline, Change::Outline, 0};
    const unsigned first = random() % 5, second = random() % 5;
    if (cuts[first] != cuts[second] || first == SectionFilter)
        if (!Change::CanMeet(cuts[first], cuts[second])) return {};
    scene.settings &= ~(CutByPlane | InSurroundings | WithMirrors);
    scene.changes = 0;
    scene.RemoveLooks(Cut);
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    auto* const inner = new Zel3DFilterBagRep;
    const list<ZelRep> children = *stage.root->GetChildren();
    for (int i = 0; i < children.Count(); ++i) inner->AddChild(*children[i]), stage.root->RemoveChild(*children[i]);
    stage.root->AddChild(*inner);
    const auto a = ZelRef<ZelVisFilter>::Take(MakeFilter(FilterKind(first), Anywhere, stage, random));
    const auto b = ZelRef<ZelVisFilter>::Take(MakeFilter(FilterKind(second), Anywhere, stage, random));
    const auto draw = [&](Zel3DFilterBagRep* of, const ZelRef<ZelVisFilter>& one, const ZelRef<ZelVisFilter>& other) {
        of->AddFilter(one.Get());
        const Picture picture = stage.DrawWith(*other, *inner);
        of->RemoveFilter(one.Get());
        return picture;
    };
    Comparison comparison{draw(stage.root, a, b)};
    const std::string names = std::to_string(first) + " and " + std::to_string(second);
    comparison.With(names + " the other way round", draw(stage.root, b, a));
    comparison.With(names + " in one bag", draw(inner, a, b));
    return comparison.breach;
}

static const Law law("orders", Spaces, HoldOrders);
