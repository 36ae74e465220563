// A highlight through a picked path lies over that part alone, also where others hide it, and leaves nothing.
#include "kernel/core/ZelViewMode.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/supports/ZelSupport.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Colored.h"

static Found HoldHighlights(Scene& scene, Desktop&)
{
    Color(scene);
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    const Changed changed(scene, *stage, stage->GetSupport());
    const Picture before = stage->Draw();
    const bool isCut = changed.cuts || scene.HasLook(Cut);
    Values values(scene.seed, 63);
    for (int i = 0; i < 10; ++i) {
        const int x = int(values.OneOf(Stage::Width)), y = int(values.OneOf(Stage::Height));
        ZelPickPathList found;
        stage->Pick(float(x) + 0.5f, float(y) + 0.5f, 0.5f, found);
        const Stage::Shown* const part = stage->GetShown(found.GetPickPathList()[0]);
        if (!part) continue;
        const Picture during = stage->DrawHighlighted(*found.GetPickPathList()[0]);
        const Picture after = stage->Draw();
        const auto say = [&](const char* what, const Picture& found) {
            return Breach{part->part->name + what, At(x, y), before, found};
        };
        if (before != after) return say(" leaves a trace", after);
        if (before == during && before.At(x, y) == part->color && !isCut) // or its border is cut away
            return say(" shows no highlight", during);
        stage->GetSupport().SetViewMode(ZelViewFaces, 1); // in views of edges alone, tubes also get their outlines
        const Picture alone = DrawAlone(*stage, *part);
        stage->GetSupport().SetViewMode(ZelViewFaces, int(scene.viewMode) & ZelViewFaces);
        for (size_t p = 0; p < before.pixels.size(); ++p)
            if (during.pixels[p] != before.pixels[p] &&
                !alone.HasNear(part->color, int(p) % Stage::Width, int(p) / Stage::Width, GetReach(*part)))
                return say(" changes others", during);
    }
    return {};
}

static const Law law("highlights", Scenes, HoldHighlights);
