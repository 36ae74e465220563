// What a pick names is what the picture shows.
#include "kernel/reps/ZelVizVoxelRep.h"
#include "tests/laws/World.h"

static Found HoldPicks(const Plan& plan)
{
    World world(plan, true);
    const Picture picture = world.Draw();
    for (const World::Part& part : world.parts) // glass is picked as well
        if (part.color & 1) part.place->SetInheritanceMode(ZelInheritColor | ZelInheritTransparency);
    for (int y = 1; y < World::Height; y += 3)
        for (int x = 1 + y % 2; x < World::Width; x += 2) {
            const World::Part* const seen = world.GetPart(picture.At(x, y));
            if (picture.At(x, y) && (!seen || seen->reach == WholePicture)) continue; // of an image
            const float px = float(x) + 0.5f, py = float(y) + 0.5f;
            ZelPickPathList found;
            world.Pick(px, py, 0.5f, found);
            const World::Part* const picked = world.GetPart(found.GetPickPathList()[0]);
            if (picked == seen || (picked && picked->reach == WholePicture)) continue;
            // A symbol or text that is cut may show nothing of its point, or the point alone.
            if (world.isCut && std::max(picked ? picked->reach : 0, seen ? seen->reach : 0) > 3) continue;
            // Near a border, rounding may tell either side, and lines are wider than what they bound.
            const auto isFoundAround = [&](const World::Part& part, bool everywhere) {
                int count = 0;
                for (const auto& [dx, dy] : {std::pair(-2, 0), {2, 0}, {0, -2}, {0, 2}})
                    count += world.Finds(part, px + float(dx), py + float(dy), 0.5f);
                return everywhere ? count == 4 : count > 0;
            };
            const bool isInWires =
                !(world.support->GetViewMode() & 1) && seen && dynamic_cast<ZelVizVoxelRep*>(seen->rep);
            if (isInWires && IsKnown("voxels in wire views")) continue;
            // A symbol covers more than the point that it is picked by.
            const bool mayLieBelow = seen && seen->reach > 2;
            if (picked && !mayLieBelow && !picture.HasNear(picked->color, x, y, picked->reach) &&
                isFoundAround(*picked, true))
                return Breach{std::string(picked->rep->IsA()) + " is picked, but not seen", At(x, y), picture, picture};
            if (seen && !world.Finds(*seen, px, py, float(std::min(seen->reach, 8)) + 0.5f) &&
                !isFoundAround(*seen, false))
                return Breach{std::string(seen->rep->IsA()) + " is seen, but not picked", At(x, y), picture, picture};
        }
    return {};
}

static const Law law("picks", HoldPicks,
                     {
                         "bounds of slanted boxes",

                         "sizes below scaled bags",

                         "custom reps without bounds",

                         "voxels in wire views",
                     });
