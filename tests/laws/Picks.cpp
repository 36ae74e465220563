// What a pick names is what the picture shows.
#include "kernel/core/ZelInheritance.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelDecodeFacesInSelectionTrapRender.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/primitives/Zel3DImagePixelGP.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/ZelRep.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Colored.h"

#include <algorithm>

static bool ShowsImage(const Stage::Shown& part) // in its own colours
{
    const auto* const rep = dynamic_cast<const Zel3DCustomRep*>(part.rep);
    for (int i = 0; rep && i < rep->GetGPSize(); ++i)
        if (dynamic_cast<const Zel3DImagePixelGP*>(rep->GetGP(i))) return true;
    return false;
}

// What is found at or below the end of a path: the reps down to it, and its element.
using Hits = std::vector<std::vector<const void*>>;
static Hits GetHits(const ZelPickPathList& found, const ZelRepPath& below)
{
    Hits hits;
    for (int i = 0; i < found.GetPathCount(); ++i) {
        const ZelPickPath& path = *found.GetPickPathList()[i];
        std::vector<const void*> hit;
        for (int k = 0; k < path.Size(); ++k) hit.push_back(path[k]);
        bool isBelow = path.Size() >= below.Size();
        for (int k = 0; k < below.Size() && isBelow; ++k) isBelow = hit[size_t(k)] == below[k];
        for (const int number : {path.GetCurrentSubElement(), path.GetPriority()})
            hit.push_back(reinterpret_cast<const void*>(intptr_t(number)));
        if (isBelow) hits.push_back(std::move(hit));
    }
    std::ranges::sort(hits); // what lies beside the path may change the order
    return hits;
}

// Along a path lies what lies there in the whole scene, but for what is beside it.
static Found FollowPaths(Stage& stage, Values values, const Picture& picture)
{
    const ZelSupport& support = stage.GetSupport();
    for (int pick = 0; pick < 60; ++pick) {
        const float x = values.Between(1, Stage::Width - 1), y = values.Between(1, Stage::Height - 1);
        const float reach = pick % 3 ? 3 : 40;
        const auto find = [&](ZelPickPathList& found, ZelRepPath* path) {
            const auto walk = [&](auto render) {
                render.SetContentLevel(-1);
                render.SetViewModeWord(unsigned(support.GetViewMode()));
                path ? render.DrawPath(*path, stage.GetViewpoint(), 0) : stage.Walk(render);
            };
            switch (pick % 5) {
            case 0: return walk(ZelPickingInsideRender(support, x, y, reach, reach, found));
            case 1: return walk(ZelPickingNoOutsideRender(support, x, y, reach, reach, found));
            case 2: return walk(ZelDecodeFacesInSelectionTrapRender(support, x, y, reach, reach, found));
            default: return walk(ZelPickingRender(support, x, y, reach, reach, found));
            }
        };
        ZelPickPathList whole, along, elements;
        find(whole, nullptr);
        if (whole.GetPathCount() == 0) continue;
        const ZelPickPath& chosen = *whole.GetPickPathList()[int(values.OneOf(unsigned(whole.GetPathCount())))];
        const auto say = [&](const char* what, const ZelRepPath& path) {
            return Breach{what + std::string(path[path.Size() - 1]->IsA()) + ", style " + std::to_string(pick % 5),
                          At(int(x), int(y)), picture, picture};
        };

        ZelRepPath path(&stage.GetViewpoint());
        for (int i = 0, end = 1 + int(values.OneOf(unsigned(chosen.Size()))); i < end; ++i) path.AddRep(chosen[i], 0);
        find(along, &path);
        if (GetHits(along, path) != GetHits(whole, path) || GetHits(along, path) != GetHits(along, ZelRepPath()))
            return say("other picks along a path to ", path);

        if (pick % 5 < 3 || !chosen.HasSubElement()) continue;
        ZelRepPath toElement(chosen); // which names it
        toElement.SetViewpoint(&stage.GetViewpoint());
        find(elements, &toElement);
        const Hits hits = GetHits(elements, toElement), expected = GetHits(whole, toElement);
        if (!std::ranges::includes(expected, hits) || hits.empty())
            return say("other picks of an element of ", toElement);
    }
    return {};
}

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
            const bool isLine = !(scene.viewMode & ZelViewFaces); // it may lie in the cut, as outlines and crumbs may
            if (seen && isCut && (isLine || std::ranges::count(picture.pixels, seen->color) < 100)) continue;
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
                !ShowsImage(*picked) && isFoundAround(*picked, true))
                return say(*picked, " is picked, but not seen");
            if (seen && !stage->Finds(*seen, px, py, float(std::min(GetReach(*seen), 8)) + 0.5f) &&
                !isFoundAround(*seen, false))
                return say(*seen, " is seen, but not picked");
        }
    for (const Stage::Shown& part : stage->shown)
        if (part.color & 2) part.place->SetInheritanceMode(ZelInheritPickPriority);
    return FollowPaths(*stage, Values(scene.seed, 63), picture);
}

static const Law law("picks", Scenes, HoldPicks);
