// Zones hold what lies in them, or around them, whatever stands before it.
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/picking/ZelPickingZoneRender.h"
#include "kernel/reps/ZelRep.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Colored.h"

#include <algorithm>
#include <cmath>

namespace {
using Outline = std::vector<ZelMathPoint2Df>; // in pixels, y downwards

// A circle, or a star with seven points.
Outline DrawFreely(const ZelMathPoint2Df& centre, float radius, bool isStar)
{
    Outline outline;
    for (int i = 0; i < 28; ++i) {
        const float angle = 6.2832f * float(i) / 28, r = isStar && i % 4 == 2 ? 0.4f * radius : radius;
        if (!isStar || i % 2 == 0) outline.push_back({centre.x + r * std::cos(angle), centre.y + r * std::sin(angle)});
    }
    return outline;
}

// How far a point lies inside; less than 0: outside.
float GetDepth(const Outline& outline, float x, float y)
{
    bool isInside = false;
    float nearest = 10000;
    for (size_t i = 0; i < outline.size(); ++i) {
        const ZelMathPoint2Df &a = outline[i], &b = outline[(i + 1) % outline.size()];
        const float dx = b.x - a.x, dy = b.y - a.y;
        const float along = std::clamp(((x - a.x) * dx + (y - a.y) * dy) / (dx * dx + dy * dy), 0.0f, 1.0f);
        nearest = std::min(nearest, std::hypot(a.x + along * dx - x, a.y + along * dy - y));
        if ((a.y > y) != (b.y > y) && x < a.x + (y - a.y) * dx / dy) isInside = !isInside;
    }
    return isInside ? nearest : -nearest;
}
}

static Found HoldZones(Scene& scene, Desktop&)
{
    Color(scene);
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const Changed changed(scene, *stage, stage->GetSupport());
    std::vector<Picture> alone;
    for (const Stage::Shown& part : stage->shown) alone.push_back(DrawAlone(*stage, part));
    const bool isCut = changed.cuts || scene.HasLook(Cut);
    constexpr float width = Stage::Width, height = Stage::Height;
    Values values(scene.seed, 62);
    for (int zone = 0; zone < 18; ++zone) {
        enum Kind { Whole, Touched, Outside, NotWhole, Circle, Star, KindCount };
        constexpr const char* names[] = {"whole in a rectangle", "touched by a rectangle",
                                         "outside a rectangle",  "not whole in it",
                                         "in a circle",          "in a star"};
        const int kind = zone % KindCount;
        const float dx = values.Between(10, 100), dy = values.Between(10, 75), x = values.Between(50, 190),
                    y = values.Between(40, 140);
        const Outline outline = kind >= Circle
                                    ? DrawFreely({x, y}, dy, kind == Star)
                                    : Outline{{x - dx, y - dy}, {x + dx, y - dy}, {x + dx, y + dy}, {x - dx, y + dy}};
        std::vector<float> upwards;
        for (const ZelMathPoint2Df& point : outline) upwards.insert(upwards.end(), {point.x, height - point.y});
        ZelPickPathList found;
        ZelSupport& support = stage->GetSupport();
        const auto pick = [&](auto render) { stage->Walk(render); };
        switch (kind) {
        case Whole: pick(ZelPickingInsideRender(support, x, y, dx, dy, found)); break;
        case Touched: pick(ZelPickingNoOutsideRender(support, x, y, dx, dy, found)); break;
        case Outside: pick(ZelPickingOutsideRender(support, x, y, dx, dy, found)); break;
        case NotWhole: pick(ZelPickingNoInsideRender(support, x, y, dx, dy, found)); break;
        default:
            pick(ZelPickingInsidePolygonRender(support, width / 2, height / 2, width / 2, height / 2, upwards.data(),
                                               int(outline.size()), found));
        }
        for (size_t i = 0; i < alone.size(); ++i) {
            const Stage::Shown& part = stage->shown[i];
            float least = 1000, most = -1000;              // of the depths of its pixels
            const int margin = GetReach(part) > 8 ? 8 : 1; // between letters nothing is seen
            int count = 0, hits = 0;
            for (int row = 0; row < Stage::Height; ++row)
                for (int column = 0; column < Stage::Width; ++column) {
                    if (alone[i].At(column, row) != part.color) continue;
                    const bool isAtBorder = column < margin || column >= Stage::Width - margin || row < margin ||
                                            row >= Stage::Height - margin;
                    const float depth =
                        isAtBorder ? 0 : GetDepth(outline, float(column) + 0.5f, float(row) + 0.5f); // it may go on
                    least = std::min(least, depth);
                    most = std::max(most, depth);
                    ++count;
                }
            for (int k = 0; k < found.GetPathCount(); ++k) hits += stage->GetShown(found.GetPickPathList()[k]) == &part;
            // Sharp ends reach further than their pixels.
            const float depth = kind == Touched ? most : kind == Outside ? -most : kind == NotWhole ? -least : least;
            if (changed.cuts & Change::Outline && GetReach(part) > 2) continue; // its middle may be cut away
            // Cuts leave crumbs that no pixel shows, and what is flat may be as thin.
            constexpr std::string_view flat = "triangle ZelSurfacicRep ZelVizSurfacicRepProxy";
            if (count < (isCut || flat.find(part.part->name) != flat.npos ? 60 : 5)) continue;
            if (std::abs(depth) < float(GetReach(part) + 4) || (hits > 0) == (depth > 0)) continue;
            return Breach{part.part->name + (hits ? " is found " : " isn't found ") + names[kind], At(int(x), int(y)),
                          alone[i], alone[i]};
        }
    }
    return {};
}

static const Law law("zones", Scenes, HoldZones);
