// Reframing shows all that is visible, as large as without what is hidden.
#include "tests/laws/World.h"

static Found HoldReframing(const Plan& plan)
{
    World world(plan, true), visible(plan, true);
    world.Reframe();
    const float zoom = world.viewpoint->GetZoom();
    const Picture whole = world.Draw();
    world.viewpoint->SetZoom(zoom / 2);
    const Picture small = world.Draw();
    if (std::ranges::all_of(small.pixels, [](uint32_t color) { return color == 0; }))
        return {}; // there is nothing to see
    for (int i = 0; i < World::Width * World::Height; ++i) {
        const int x = i % World::Width - World::Width / 2, y = i / World::Width - World::Height / 2;
        const World::Part* const part = world.GetPart(small.pixels[size_t(i)]);
        if (part && part->reach == 2 && // others need more room the smaller they are
            (std::abs(x) > World::Width / 4 + 2 || std::abs(y) > World::Height / 4 + 2))
            return Breach{std::string(part->rep->IsA()) + " lies outside", At(x, y), whole, small};
    }
    if (!world.viewpoint->IsShowSpace() && IsKnown("reframing hidden parts")) return {};
    for (const World::Part& part : visible.parts)
        if (part.place->IsHidden() == visible.viewpoint->IsShowSpace()) {
            part.place->GetRepParents(0)->RemoveChild(*part.place);
            part.place->Destroy();
        }
    visible.Reframe();
    const Picture without = visible.Draw();
    if (whole == without) return {};
    return Breach{"hidden parts change the view", {}, without, whole};
}

static const Law law("reframing", HoldReframing,
                     {
                         "reframing oblique perspectives",

                         "reframing hidden parts",
                     });
