// However a scene is drawn, it looks the same.
#include "tests/support/Desktop.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/reps/ChildIndex.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

using namespace zel;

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
    for (int i = 0; i < 2; ++i) comparison.With("culled on several threads", stage->Draw());
    support.SetMultiThreadCullingMode(-1);
    support.SetOcclusionMode(1);
    for (int i = 0; i < 2; ++i) comparison.With("occlusion culling", stage->Draw());
    support.SetOcclusionMode(0);
    support.ActivateSprites(1);
    for (int i = 0; i < 2; ++i) comparison.With("kept picture", stage->Draw());
    support.ActivateSprites(0);

    const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(Stage::Width, Stage::Height));
    stage->Show(*window);
    {
        const Changed same(scene, *stage, *window, false);
        window->Create(desktop.area);
        desktop.Settle();
        comparison.With("in a window", Draw(*window));
    }
    stage->Leave(*window);
    return comparison.breach;
}

static const Law law("ways", Scenes, HoldWays);
