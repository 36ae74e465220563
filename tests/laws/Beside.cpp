// Whatever is opened beside a view and closed again leaves its picture, its place, its history and what lies under the
// pointer as they were.
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "tests/laws/Story.h"

#include <algorithm>
#include <array>
#include <random>

using namespace zel;

namespace {
constexpr const char* surroundings[] = {"None", "LightBlue", "Summer", "DarkGrey", "CrystalLab"};

struct State {
    std::vector<float> views; // the present one and the one before it
    std::array<int, 2> pages;
    std::string lit;
    Picture picture;
};

State GetState(Bench& bench)
{
    Pane& pane = *bench.panes[0];
    ZelVizViewer& viewer = *pane.viewer;
    State state;
    const auto add = [&] {
        const View3D& view = viewer.GetMain3DViewpoint()->GetView();
        for (const float value : {view.eye.x, view.eye.y, view.eye.z, view.sight.x, view.sight.y, view.sight.z,
                                  view.focus, view.angle, float(view.type), float(view.gravityMode)})
            state.views.push_back(value);
    };
    for (const auto& [x, y] : {std::pair(100, 100), std::pair(160, 120), std::pair(200, 90)}) {
        bench.Move(0, x, y);
        state.lit += bench.parts.GetLit() + '|';
    }
    bench.Leave(0);
    bench.WaitForRest(0);
    add();
    state.pages = {viewer.IsPreviousViewpoint(), viewer.IsNextViewpoint()};
    if (viewer.GetMainViewpoint()->Is3D() && state.pages[0]) {
        viewer.DisplayPreviousViewpoint();
        add();
        viewer.DisplayNextViewpoint();
    }
    viewer.Draw();
    bench.WaitForRest(0);
    state.picture = pane.Grab();
    return state;
}

void MakePicture(Bench& bench, const char* environment, int stereo)
{
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(200, 150, ZelPixelImageRGBA));
    const auto picture = ZelRef<ZelSupport>::Take(createSupport(bench.panes[0]->viewer->GetSupport(), image.Get()));
    if (!picture) return;
    picture->SetStereoMode(stereo, 1);
    picture->SetInfiniteEnvironment(environment);
    picture->Draw();
    bench.desktop.Settle(); // the window may have asked for a frame
}

struct Visit {
    const char* name;
    void (*pay)(Bench& bench, const char* environment);
};
const Visit visits[] = {
    {"a picture", [](Bench& b, const char* environment) { MakePicture(b, environment, 0); }},
    {"a picture for two eyes", [](Bench& b, const char* environment) { MakePicture(b, environment, 1); }},
    {"a second window on the view",
     [](Bench& b, const char* environment) {
         Zel3DViewpoint& view = *b.panes[0]->viewer->GetMain3DViewpoint();
         Pane second(b.desktop, b.parts, true);
         second.viewer->AddViewpoint(&view, ZelForegroundPlacement);
         view.AddRef(); // the window's
         second.viewer->SetInfiniteEnvironment(environment);
         second.viewer->Draw();
         b.desktop.Settle();
     }},
    {"a view on top",
     [](Bench& b, const char*) {
         ZelVizViewer& viewer = *b.panes[0]->viewer;
         const auto top = ZelRef<Zel3DViewpoint>::Take(viewer.GetMain3DViewpoint()->Clone());
         top->SetMainViewpoint(0);
         Zel3DCuboidRep cuboid({-50, -50, -50}, {100, 0, 0}, {0, 100, 0}, {0, 0, 100}, ZelColorRed);
         top->AddRep(&cuboid);
         top->SetPriority(ZelVPTop);
         viewer.AddViewpoint(top.Get(), ZelForegroundPlacement);
         top->AddRef(); // the window's
         b.desktop.Settle();
         viewer.RemoveViewpoint(top.Get());
         top->Release();
         top->RemoveRep(&cuboid);
     }},
    {"other surroundings",
     [](Bench& b, const char* environment) {
         ZelVizViewer& viewer = *b.panes[0]->viewer;
         viewer.PushInfiniteEnvironment(environment);
         viewer.Draw();
         b.desktop.Settle();
         viewer.PopInfiniteEnvironment();
     }},
};
}

static Found HoldBeside(const Story& story, Desktop& desktop)
{
    std::mt19937 random(story.seed);
    Bench bench(story, desktop);
    for (const Story::Step& step : story.steps) {
        const std::string_view name = bench.GetName(step);
        if (name == "projection") continue; // surroundings that come back impose their own again
        if (name == "ruler") continue;      // they change parallel views to keep the scale
        if (step.pane == 0 && name != "close") bench.Do(step);
    }
    bench.LetGo(0);
    bench.WaitForRest(0);
    const State before = GetState(bench);
    for (const Visit& visit : visits) {
        const char* const environment = surroundings[random() % std::size(surroundings)];
        visit.pay(bench, environment);
        const State after = GetState(bench);
        const std::string name = visit.name;
        if (after.views != before.views) {
            const auto [was, is] = std::ranges::mismatch(before.views, after.views);
            std::string where = environment + (", value " + std::to_string(was - before.views.begin()));
            if (was != before.views.end() && is != after.views.end())
                where += ": " + std::to_string(*was) + " then " + std::to_string(*is);
            return Breach{name + ": view", where};
        }
        if (after.pages != before.pages) return Breach{name + ": history", environment};
        if (after.lit != before.lit) return Breach{name + ": what is lit", before.lit + " then " + after.lit};
        if (const int count = CountDifferent(before.picture, after.picture); count > 60)
            return Breach{name + ": picture", environment + (' ' + std::to_string(count)), before.picture,
                          after.picture};
    }
    return {};
}

static const Law law("beside", HoldBeside);
