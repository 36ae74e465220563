// A wall of four windows, each with a view of its own, shows what one shows.
#include "tests/support/Desktop.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"

static Found HoldWalls(Scene& scene, Desktop& desktop)
{
    if (scene.seed % 4) return {}; // so many windows take their time
    constexpr int width = Stage::Width / 2, height = Stage::Height / 2;
    scene.settings &= ~InSurroundings; // backgrounds have the size of the window
    KeepChanges(scene, [](const Change& change) { return change.name.find("surroundings") == change.name.npos; });
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    Comparison comparison{stage.Draw()};
    const ZelFrustum whole = stage.viewpoint->GetView().GetFrustum(stage.GetSupport().GetScreen());
    const float w = (whole.right - whole.left) / 2, h = (whole.top - whole.bottom) / 2;
    struct Window {
        ZelRef<ZelGraphicWindow> window;
        std::unique_ptr<Changed> changed;
    };
    std::vector<Window> windows;
    for (int part = 0; part < 4; ++part) {
        const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(width, height));
        stage.Show(*window);
        window->RemoveViewpoint(stage.viewpoint);
        Zel3DViewpoint* const view = stage.viewpoint->Clone(); // goes with the window
        const list<ZelRep>& reps = *stage.viewpoint->GetMainBag()->GetChildren();
        for (int i = 0; i < reps.Count(); ++i) view->AddRep(static_cast<Zel3DRep*>(reps[i]));
        const float x = whole.left + float(part % 2) * w, y = whole.bottom + float(part / 2) * h;
        view->SetFrustum(x, x + w, y, y + h, whole.nearDistance, whole.farDistance);
        window->AddViewpoint(view, 1);
        windows.push_back({window, std::make_unique<Changed>(scene, stage, *window, false)});
        window->Create(desktop.area);
    }
    desktop.Settle();
    Picture wall = comparison.expected;
    for (int part = 0; part < 4; ++part)
        wall.Put(Draw(*windows[size_t(part)].window), part % 2 * width, (1 - part / 2) * height);
    comparison.With("in four windows", wall, IsKnown("walls cut thick lines and restart dashes") ? 500 : 0);
    for (const Window& each : windows) stage.Leave(*each.window);
    return comparison.breach;
}

static const Law law("walls", Spaces, HoldWalls);
