// Without hidden lines one sees the lines of what is seen with faces, and all around it.
#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Colored.h"

#include <algorithm>

static Found HoldLines(Scene& scene, Desktop&)
{
    Color(scene);
    scene.changes = 0;
    scene.settings &= ~CutByPlane;
    scene.RemoveLooks(Cut);
    scene.RemoveParts("Zel3DCloudOfPointsRep Zel3DPointRep"); // lines are seen between points
    // Faces without light lie over all others, and hide lines by their depth alone.
    scene.RemoveParts("ZelSurfacicRep ZelVizSurfacicRepProxy ZelVizVertexBufferRep ZelVizUV3DRep Zel3DCustomRep "
                      "Zel2DPerforatedPolygonRep Zel3DLodRep Zel3DSemanticBagRep sphere pipe text");
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const auto draw = [&](int mode) {
        stage->GetSupport().SetViewMode(0xFFFFF, 0);
        stage->GetSupport().SetViewMode(mode, 1);
        return stage->Draw();
    };
    const Picture faces = draw(ZelViewDefault), lines = draw(ZelViewHiddenLineRemoval);
    const auto isNear = [](const Picture& picture, int x, int y, const auto& isMeant) {
        for (int j = std::max(y - 2, 0); j <= std::min(y + 2, Stage::Height - 1); ++j)
            for (int i = std::max(x - 2, 0); i <= std::min(x + 2, Stage::Width - 1); ++i)
                if (isMeant(picture.At(i, j))) return true;
        return false;
    };
    const auto hasOutline = [&](uint32_t color) {
        const Stage::Shown* const part = stage->GetShown(color);
        return part && static_cast<Zel3DRep*>(part->rep)->GetOutlineBuilder();
    };
    int hidden = 0, missing = 0;
    for (int y = 0; y + 1 < Stage::Height; ++y)
        for (int x = 0; x + 1 < Stage::Width; ++x) {
            const auto say = [&](uint32_t color, const char* what) {
                return Breach{stage->GetShown(color)->part->name + what, At(x, y), faces, lines};
            };
            const uint32_t line = lines.At(x, y);
            const bool isAtBorder = std::min({x, y, Stage::Width - 1 - x, Stage::Height - 1 - y}) < 2;
            if (stage->GetShown(line) && !isAtBorder &&
                !isNear(faces, x, y, [=](uint32_t color) { return color == line; }) &&
                ++hidden > 12) // some parts are too thin for faces, and some faces lie beyond the border
                return say(line, " shows hidden lines");
            const uint32_t face = faces.At(x, y), beside = faces.At(x + 1, y), below = faces.At(x, y + 1);
            const uint32_t other = !face != !beside ? beside : below, seen = face ? face : other;
            if (!face != !other && hasOutline(seen) &&
                !isNear(lines, x, y, [](uint32_t color) { return color != 0; }) && ++missing > 2)
                return say(seen, " lacks lines");
        }
    return {};
}

static const Law law("lines", Spaces, HoldLines);
