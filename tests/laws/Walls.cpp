// A wall of four pictures shows what one shows, also when these are windows with views of their own.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/reps/Zel3DFilterBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/laws/Changes.h"
#include "tests/laws/Law.h"
#include "tests/laws/Stage.h"
#include "tests/plugins/opengl/Pictures.h"

#include "tests/support/Desktop.h" // X after the others: it defines common words

using namespace zel;

namespace {
constexpr int width = Stage::Width / 2, height = Stage::Height / 2;

void ShowPart(Zel3DViewpoint& view, const Frustum& whole, int part) // the first one is the lower left one
{
    const float w = (whole.right - whole.left) / 2, h = (whole.top - whole.bottom) / 2;
    const float x = whole.left + float(part % 2) * w, y = whole.bottom + float(part / 2) * h;
    view.SetFrustum(x, x + w, y, y + h, whole.nearDistance, whole.farDistance);
}

void Put(ZelSupport& support, int part, Picture& wall)
{
    const Picture tile = Draw(support);
    for (int row = 0; row < height; ++row)
        std::copy_n(&tile.pixels[size_t(row * width)], width,
                    &wall.pixels[size_t(((1 - part / 2) * height + row) * wall.width + part % 2 * width)]);
}

void DrawInTurn(Space& stage, const Scene& scene, const Frustum& whole, Picture& wall)
{
    static const ZelRef<ZelSupport> support = CreatePictureSupport(width, height);
    const View3D view = stage.viewpoint->GetView();
    stage.Show(*support);
    {
        const Changed same(scene, stage, *support, false);
        for (int part = 0; part < 4; ++part) {
            ShowPart(*stage.viewpoint, whole, part);
            Put(*support, part, wall);
            stage.viewpoint->SetView(view);
        }
    }
    stage.Leave(*support);
}

void DrawInWindows(Space& stage, const Scene& scene, const Frustum& whole, Desktop& desktop, Picture& wall)
{
    struct Window {
        ZelRef<ZelGraphicWindow> window;
        std::unique_ptr<Changed> same;
    };
    std::vector<Window> windows;
    for (int part = 0; part < 4; ++part) {
        const auto window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(width, height));
        stage.Show(*window);
        window->RemoveViewpoint(stage.viewpoint);
        Zel3DViewpoint* const view = stage.viewpoint->Clone(); // goes with the window
        const list<ZelRep>& reps = *stage.viewpoint->GetMainBag()->GetChildren();
        for (int i = 0; i < reps.Count(); ++i) view->AddRep(static_cast<Zel3DRep*>(reps[i]));
        ShowPart(*view, whole, part);
        window->AddViewpoint(view, 1);
        windows.push_back({window, std::make_unique<Changed>(scene, stage, *window, false)});
        window->Create(desktop.area);
    }
    desktop.Settle();
    for (int part = 0; part < 4; ++part) Put(*windows[size_t(part)].window, part, wall);
    for (const Window& each : windows) stage.Leave(*each.window);
}
}

static Found HoldWalls(Scene& scene, Desktop& desktop)
{
    scene.RemoveWild("Zel3DCustomRep Zel3DLodRep"); // some are larger than they say
    scene.settings &= ~InSurroundings;              // backgrounds have the size of the window
    KeepChanges(scene, [](const Change& change) { return change.name.find("surroundings") == change.name.npos; });
    Space stage(scene);
    const Changed changed(scene, stage, stage.GetSupport());
    Comparison comparison{stage.Draw()};
    constexpr int allowed = 80; // projections are rounded in other places
    const Frustum whole = stage.viewpoint->GetView().GetFrustum(stage.GetSupport().GetScreen());
    Picture wall = comparison.expected;
    DrawInTurn(stage, scene, whole, wall);
    comparison.With("in turn", wall, allowed);
    // So many windows take their time, and their screen may have one picture for both eyes.
    if (scene.seed % 4 || stage.GetSupport().GetStereoMode()) return comparison.breach;
    DrawInWindows(stage, scene, whole, desktop, wall);
    comparison.With("in four windows", wall, allowed);
    return comparison.breach;
}

static const Law law("walls", Spaces, HoldWalls);
