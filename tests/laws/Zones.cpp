// Zones hold what lies in them, whatever stands before it.
#include "kernel/picking/ZelPickingZoneRender.h"
#include "tests/laws/World.h"

static Found HoldZones(const Plan& plan)
{
    World world(plan, true);
    std::vector<Picture> alone;
    for (const World::Part& part : world.parts) {
        std::vector<ZelRep*> others;
        for (const World::Part& other : world.parts)
            if (&other != &part && other.place->IsHidden() != world.viewpoint->IsShowSpace())
                others.push_back(other.place);
        for (ZelRep* other : others) other->SetShowMode(!other->IsHidden(), 0); // into the other space and back
        alone.push_back(world.Draw());
        for (ZelRep* other : others) other->SetShowMode(!other->IsHidden(), 0);
    }
    constexpr float width = World::Width, height = World::Height;
    choices.seed(plan.seed);
    for (int zone = 0; zone < 18; ++zone) {
        const float dx = Between(4, 40), dy = Between(4, 30), x = Between(20, 76), y = Between(16, 56);
        std::vector<float> circle; // by a free hand, y upwards
        for (float angle = 0; angle < 6.28f; angle += 0.2f)
            circle.insert(circle.end(), {x + dy * std::cos(angle), height - y + dy * std::sin(angle)});
        ZelPickPathList found;
        ZelPickingInsideRender whole(*world.support, x, y, dx, dy, found);
        ZelPickingNoOutsideRender touched(*world.support, x, y, dx, dy, found);
        ZelPickingInsidePolygonRender round(*world.support, width / 2, height / 2, width / 2, height / 2, circle.data(),
                                            int(circle.size() / 2), found);
        const bool isWhole = zone % 3, isRound = zone % 3 == 2;
        world.Walk(isRound ? round : isWhole ? static_cast<ZelPickingRender&>(whole) : touched);
        for (size_t i = 0; i < alone.size(); ++i) {
            const World::Part& part = world.parts[i];
            if (world.isCut && part.reach > 3) continue; // what is left of a symbol may miss its point
            float least = 1000, most = -1000;            // how far inside it lies, in pixels
            int count = 0, hits = 0;
            for (int row = 0; row < World::Height; ++row)
                for (int column = 0; column < World::Width; ++column) {
                    if (!alone[i].At(column, row)) continue;
                    const float u = std::abs(float(column) + 0.5f - x), v = std::abs(float(row) + 0.5f - y),
                                depth = isRound ? dy - std::hypot(u, v) : std::min(dx - u, dy - v);
                    const bool isAtBorder = row % (World::Height - 1) == 0 || column % (World::Width - 1) == 0;
                    least = std::min(least, isAtBorder ? 0 : depth); // it may go on beyond
                    most = std::max(most, isAtBorder ? 0 : depth);
                    ++count;
                }
            for (int k = 0; k < found.GetPathCount(); ++k) hits += world.GetPart(found.GetPickPathList()[k]) == &part;
            const float depth = isWhole ? least : most;
            if (count < 5 || std::abs(depth) < float(part.reach + 1) || (hits > 0) == (depth > 0)) continue;
            const std::string kind = isRound ? "circle" : isWhole ? "rectangle" : "touching rectangle";
            return Breach{kind + (hits ? " finds " : " misses ") + part.rep->IsA(), At(int(x), int(y)), alone[i],
                          alone[i]};
        }
    }
    return {};
}

static const Law law("zones", HoldZones);
