// However a scene is drawn, it looks the same.
#include "tests/support/Desktop.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/picking/ZelPickPathList.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/plugins/opengl/Pictures.h"

using namespace zel;

// The parts that lie under some pixels, the nearest first.
static std::string PickAll(Stage& stage, const ZelSupport& support, float left, float top)
{
    std::string names;
    for (int i = 0; i < 12; ++i) {
        ZelPickPathList found;
        stage.Pick(support, left + 10.5f + float(i * 53 % 220), top + 10.5f + float(i * 37 % 160), 2.3f, found);
        for (int k = 0; k < found.GetPathCount(); ++k)
            if (const Stage::Shown* part = stage.GetShown(found.GetPickPathList()[k]))
                names += ' ' + part->part->name + ' ' + std::to_string(part->part->number);
        names += '|';
    }
    return names;
}

// The stage in a part of a larger picture, where all that keeps its size on the screen has the same size.
static void ShowInPart(const Scene& scene, Stage& stage, Comparison& comparison)
{
    constexpr int width = Stage::Width, height = Stage::Height, left = 37, below = 21, above = 50;
    static const ZelRef<ZelSupport> s_larger = CreatePictureSupport(left + width + 140, below + height + above);
    stage.Show(*s_larger);
    s_larger->SetNbJitteringSamples(stage.GetSupport().GetNbJitteringSamples());
    stage.GetViewpoint().SetStretchRectangle({left, below, width, height});
    std::string found;
    {
        const Changed same(scene, stage, *s_larger, false);
        const Picture whole = Draw(*s_larger);
        Picture part{width, height};
        for (int i = 0; i < width * height; ++i) part.pixels.push_back(whole.At(left + i % width, above + i / width));
        constexpr int allowed = 80; // lines and occlusion are rounded in other places
        comparison.With("in a part of a larger picture", part, allowed);
        found = PickAll(stage, *s_larger, left, above);
    }
    stage.GetViewpoint().SetStretchRectangle({});
    stage.Leave(*s_larger);
    if (const std::string expected = PickAll(stage, stage.GetSupport(), 0, 0); !comparison.breach && found != expected)
        comparison.breach = {"picks in a part of a larger picture", found + " for " + expected};
}

static Found HoldWays(Scene& scene, Desktop& desktop)
{
    scene.RemoveWild("Zel3DLodRep"); // some are larger than they say
    const std::unique_ptr<Stage> stage = Stage::Make(scene);
    ZelSupport& support = stage->GetSupport();
    const Changed changed(scene, *stage, support);
    Comparison comparison{stage->Draw()};
    for (const char* how : {"second frame", "third frame", "fourth frame"}) comparison.With(how, stage->Draw());
    ChildIndex::s_isSwitchedOff = true;
    comparison.With("without what walks keep", stage->Draw());
    ChildIndex::s_isSwitchedOff = false;
    support.SetMultiThreadCullingMode(1);
    for (int i = 0; i < 2; ++i) comparison.With("culled on a thread", stage->Draw());
    support.SetMultiThreadCullingMode(-1);
    support.SetOcclusionMode(1);
    for (int i = 0; i < 2; ++i) comparison.With("occlusion culling", stage->Draw());
    support.SetOcclusionMode(0);
    support.ActivateSprites(1);
    for (int i = 0; i < 2; ++i) comparison.With("kept picture", stage->Draw());
    support.ActivateSprites(0);

    ShowInPart(scene, *stage, comparison);

    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(Stage::Width, Stage::Height));
    stage->Show(*window);
    {
        const Changed same(scene, *stage, *window, false);
        window->Create(desktop.area);
        desktop.Settle();
        if (window->GetStereoMode() == support.GetStereoMode()) // else its screen has one picture for both eyes
            comparison.With("in a window", Draw(*window));
    }
    stage->Leave(*window);
    return comparison.breach;
}

static const Law law("ways", Scenes, HoldWays);
