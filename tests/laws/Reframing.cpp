// Reframing shows all that is visible, as large as without what is hidden.
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "tests/laws/Colored.h"

#include <algorithm>

namespace {
void Reframe(Stage& stage)
{
    const zel::Screen screen = stage.GetSupport().GetScreen();
    stage.GetViewpoint().Reframe(screen.width, screen.height, screen.density, screen.aspect);
}

bool IsHidden(const Scene& scene, const Part& part) // by itself, or by a bag around it
{
    if (part.looks & Hidden) return true;
    const auto bag = std::ranges::find(scene.parts, part.inside, &Part::number);
    return bag != scene.parts.end() && bag->number != part.number && IsBag(*bag) && IsHidden(scene, *bag);
}
}

static Found HoldReframing(Scene& scene, Desktop&)
{
    Color(scene);
    scene.settings &= ~CutByPlane; // which counts for nothing
    scene.changes = 0;
    std::unique_ptr<Stage> stage = Stage::Make(scene);
    Reframe(*stage);
    const float zoom = stage->GetViewpoint().GetZoom();
    const Picture whole = stage->Draw();
    stage->GetViewpoint().SetZoom(zoom / 2);
    const Picture small = stage->Draw();
    if (std::ranges::all_of(small.pixels, [](uint32_t color) { return color == 0; })) return {}; // there is nothing
    for (int i = 0; i < Stage::Width * Stage::Height; ++i) {
        const int x = i % Stage::Width - Stage::Width / 2, y = i / Stage::Width - Stage::Height / 2;
        const Stage::Shown* const part = stage->GetShown(small.pixels[size_t(i)]);
        if (part && GetReach(*part) == 2 && // others need more room the smaller they are
            (std::abs(x) > Stage::Width / 4 + 2 || std::abs(y) > Stage::Height / 4 + 2))
            return Breach{part->part->name + " lies outside", At(x, y), whole, small};
    }
    const bool isOfHidden = scene.settings & OfHidden;
    Scene seen = scene;
    std::erase_if(seen.parts, [&](const Part& part) { return !IsBag(part) && IsHidden(scene, part) != isOfHidden; });
    stage = nullptr;
    stage = Stage::Make(seen);
    Reframe(*stage);
    const Picture without = stage->Draw();
    if (whole == without) return {};
    return Breach{"hidden parts change the view", {}, without, whole};
}

static const Law law("reframing", Scenes, HoldReframing);
