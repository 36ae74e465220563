// What a pick names is what the picture shows.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/ZelRep.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Colored.h"

#include <algorithm>

static Found HoldPicks(Scene& scene, Desktop&)
{
    Color(scene);
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const Changed changed(scene, *stage, stage->GetSupport());
    const Picture picture = stage->Draw();
    for (const Stage::Shown& part : stage->shown) // glass is picked as well
        if (part.color & 1) part.place->SetInheritanceMode(ZelInheritColor | ZelInheritTransparency);
    const bool isOutlined = changed.cuts & Change::Outline, isCut = changed.cuts || scene.HasLook(Cut);
    for (int y = 3; y < Stage::Height; y += 7)
        for (int x = 1 + y % 3; x < Stage::Width; x += 5) {
            const Stage::Shown* const seen = stage->GetShown(picture.At(x, y));
            if (picture.At(x, y) && !seen) continue;                 // two colours in one pixel
            if (seen && isOutlined && GetReach(*seen) > 2) continue; // the middle of a symbol may be cut away
            const float px = float(x) + 0.5f, py = float(y) + 0.5f;
            ZelPickPathList found;
            stage->Pick(px, py, 0.5f, found);
            const Stage::Shown* const picked = stage->GetShown(found.GetPickPathList()[0]);
            if (picked == seen) continue;
            const bool isLine = !(scene.viewMode & ZelViewFaces); // it may lie in the cut; else there may be crumbs
            if (seen && isCut && (isLine || std::ranges::count(picture.pixels, seen->color) < 40)) continue;
            // Near a border, rounding may tell either side, and lines are wider than what they bound.
            const auto isFoundAround = [&](const Stage::Shown& part, bool everywhere) {
                int count = 0;
                for (const auto& [dx, dy] : {std::pair(-2, 0), {2, 0}, {0, -2}, {0, 2}})
                    count += stage->Finds(part, px + float(dx), py + float(dy), 0.5f);
                return everywhere ? count == 4 : count > 0;
            };
            const auto say = [&](const Stage::Shown& part, const char* what) {
                return Breach{part.part->name + what, At(x, y), picture, picture};
            };
            // A symbol covers more than the point that it is picked by; the box of a text may be all that cuts leave.
            const bool mayLieBelow = seen && GetReach(*seen) > 2;
            const bool mayBeEmpty = picked && isCut && GetReach(*picked) > 8;
            if (picked && !mayLieBelow && !mayBeEmpty && !picture.HasNear(picked->color, x, y, GetReach(*picked)) &&
                isFoundAround(*picked, true))
                return say(*picked, " is picked, but not seen");
            if (seen && !stage->Finds(*seen, px, py, float(std::min(GetReach(*seen), 8)) + 0.5f) &&
                !isFoundAround(*seen, false))
                return say(*seen, " is seen, but not picked");
        }
    return {};
}

static const Law law("picks", Scenes, HoldPicks);
