// A highlight through a picked path changes that part alone, and leaves nothing.
#include "tests/laws/World.h"

static Found HoldHighlights(const Plan& plan)
{
    World world(plan, true);
    const Picture before = world.Draw();
    choices.seed(plan.seed);
    for (int i = 0; i < 10; ++i) {
        const int x = OneOf(World::Width), y = OneOf(World::Height);
        ZelPickPathList found;
        world.Pick(float(x) + 0.5f, float(y) + 0.5f, 0.5f, found);
        const World::Part* const part = world.GetPart(found.GetPickPathList()[0]);
        if (!part || part->reach == WholePicture) continue;
        const Picture during = world.DrawHighlighted(*found.GetPickPathList()[0]);
        const Picture after = world.Draw();
        const auto say = [&](const char* what, const Picture& found) {
            return Breach{std::string(part->rep->IsA()) + what, At(x, y), before, found};
        };
        if (before != after) return say(" leaves a trace", after);
        if (before == during && before.At(x, y) == part->color && !world.isCut) // or its border is cut away
            return say(" shows no highlight", during);
        for (size_t p = 0; p < before.pixels.size() && !plan.isDrawing; ++p) { // there it covers all others
            const World::Part* const other = world.GetPart(before.pixels[p]);
            if (during.pixels[p] != before.pixels[p] && other && other->reach == 2 && // no symbol
                !before.HasNear(part->color, int(p) % World::Width, int(p) / World::Width, part->reach))
                return say(" changes others", during);
        }
    }
    return {};
}

static const Law law("highlights", HoldHighlights);
