// What is done and undone leaves the view as it was, and a drag takes along what was grabbed.
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/ZelVizCamera.h"
#include "tests/laws/Story.h"

#include <algorithm>
#include <cmath>
#include <random>

using namespace zel;

namespace {
std::vector<float> GetView(const Pane& pane) // in shares of what is seen
{
    const View3D& view = pane.viewer->GetMain3DViewpoint()->GetView();
    const Zel2DViewpoint& drawing = *pane.viewer->GetMain2DViewpoint();
    const ZelMathVectorf eye = (view.eye - ZelMathPointf()) / view.focus;
    const ZelMathPoint2Df origin = drawing.GetOrigin();
    const float zoom = drawing.GetZoom();
    return {eye.x,          eye.y,           eye.z,          view.sight.x,         view.sight.y, view.sight.z,
            view.up.x,      view.up.y,       view.up.z,      std::log(view.focus), view.angle,   float(view.type),
            std::log(zoom), origin.x * zoom, origin.y * zoom};
}

using Way = std::vector<std::pair<int, int>>; // of the pointer
void Follow(Bench& b, const Way& way)         // in small steps
{
    for (const auto& [x, y] : way) {
        const int fromX = b.hands[0].x, fromY = b.hands[0].y,
                  steps = 1 + std::max(std::abs(x - fromX), std::abs(y - fromY)) / 16;
        for (int i = 1; i <= steps; ++i) b.Move(0, fromX + (x - fromX) * i / steps, fromY + (y - fromY) * i / steps);
    }
}

struct Trip {
    const char* name;
    void (*go)(Bench& bench, const Way& there, const Way& back);
};
template<unsigned First, unsigned Chord, bool IsClick> void Drag(Bench& b, const Way& there, const Way& back)
{
    User& user = *b.panes[0]->user;
    Follow(b, {there[0]});
    user.Press(First);
    if (Chord) user.Press(Chord);
    if (IsClick) user.Release(Chord);
    Follow(b, there);
    Follow(b, back);
    if (Chord && !IsClick) user.Release(Chord);
    user.Release(First);
}

// Viewers of drawings have no history of scenes.
bool KeepsViews(const Pane& pane) { return pane.Get3D() || !pane.viewer->GetMainViewpoint()->Is3D(); }

const Trip trips[] = {
    {"pan", Drag<2, 0, false>},
    {"turn", Drag<2, 1, false>},
    {"zoom", Drag<2, 1, true>},
    {"left and right",
     [](Bench& b, const Way&, const Way&) {
         b.panes[0]->user->Strike(XK_Left, ControlMask);
         b.panes[0]->user->Strike(XK_Right, ControlMask);
     }},
    {"wheel",
     [](Bench& b, const Way& way, const Way&) {
         b.panes[0]->user->TurnWheel(int(way.size()));
         b.panes[0]->user->TurnWheel(-int(way.size()));
     }},
    {"a pan, and the view before it",
     [](Bench& b, const Way& there, const Way&) {
         if (!KeepsViews(*b.panes[0])) return;
         Drag<2, 0, false>(b, there, {});
         b.panes[0]->viewer->DisplayPreviousViewpoint();
     }},
    {"previous and next",
     [](Bench& b, const Way&, const Way&) {
         if (!KeepsViews(*b.panes[0]) || !b.panes[0]->viewer->IsPreviousViewpoint()) return;
         b.panes[0]->viewer->DisplayPreviousViewpoint();
         b.WaitForRest(0);
         b.panes[0]->viewer->DisplayNextViewpoint();
     }},
    {"a camera of the view",
     [](Bench& b, const Way& there, const Way&) {
         ZelVizViewer& viewer = *b.panes[0]->viewer;
         if (viewer.GetMain3DViewpoint()->GetView().focus < 1) return; // cameras look at something farther away
         ZelVizCamera* camera = nullptr;
         ZelVizCreateCameraFromViewpoint(viewer.GetMainViewpoint(), camera);
         Drag<2, 1, false>(b, there, {});
         b.WaitForRest(0);
         ZelVizApplyCameraToViewer(&viewer, camera);
         if (camera) camera->Release();
     }},
    {"the drawing and back",
     [](Bench& b, const Way&, const Way&) {
         ZelVizViewer& viewer = *b.panes[0]->viewer;
         ZelViewpoint* const main = viewer.GetMainViewpoint();
         viewer.SetMainViewpoint(main->Is3D() ? static_cast<ZelViewpoint*>(viewer.GetMain2DViewpoint())
                                              : viewer.GetMain3DViewpoint());
         b.desktop.Settle();
         viewer.SetMainViewpoint(main);
     }},
};

// What lies under the pointer: of a view the point at the distance looked at, of a part the one that was grabbed.
Found HoldGrip(Bench& b, const Way& way)
{
    Pane& pane = *b.panes[0];
    ZelVizViewer& viewer = *pane.viewer;
    ZelViewpoint& main = *viewer.GetMainViewpoint();
    const zel::Screen s = viewer.GetSupport()->GetScreen();
    const auto getPoint = [&](int x, int y) {
        ZelMathPointf point, other;
        main.ComputeModelFromPixel(float(x), float(y), point, other, s.width, s.height, s.density, s.aspect);
        const View3D& view = viewer.GetMain3DViewpoint()->GetView();
        if (!main.Is3D()) return point;
        const ZelMathVectorf ray = other - point;
        return point + ray * ((view.GetTarget() - point) * view.sight / (ray * view.sight));
    };
    b.Move(0, way[0].first, way[0].second);
    const ZelMathPointf grabbed = getPoint(way[0].first, way[0].second);
    pane.user->Press(2);
    Found breach;
    for (size_t i = 1; i < way.size(); ++i) {
        b.Move(0, way[i].first, way[i].second);
        ZelMathPoint2Df pixel;
        main.ComputePixelFromModel(grabbed, pixel, s.width, s.height, s.density, s.aspect);
        const float off = std::hypot(pixel.x - float(way[i].first), pixel.y - float(way[i].second));
        const bool isNoticed = std::hypot(way[i].first - way[0].first, way[i].second - way[0].second) > 6;
        if (!breach && isNoticed && off > 2)
            breach = Breach{"a pan loses what was grabbed", "by " + std::to_string(off) + " pixels"};
    }
    pane.user->Release(2);
    return breach;
}

// A dragged part keeps the point by which it is taken under the pointer, and comes back with it.
Found HoldPart(Bench& b, const Way& there, const Way& back)
{
    Pane& pane = *b.panes[0];
    ZelVizViewer& viewer = *pane.viewer;
    const zel::Screen s = viewer.GetSupport()->GetScreen();
    ZelViewpoint* view = nullptr;
    ZelMathPointf taken;
    const auto start = std::ranges::find_if(there, [&](const std::pair<int, int>& place) {
        const auto isIn = [&](const ZelViewpoint* each) {
            return viewer.PickPoint(*each, float(place.first), float(place.second), taken);
        };
        view = viewer.GetMain2DViewpoint(); // drawings lie above
        if (!isIn(view)) view = viewer.GetMain3DViewpoint();
        b.Move(0, place.first, place.second);
        return isIn(view) && !b.parts.GetLit().empty();
    });
    if (start == there.end()) return {};
    const auto getPixel = [&] {
        ZelMathPoint2Df pixel;
        view->ComputePixelFromModel(taken + b.parts.moved, pixel, s.width, s.height, s.density, s.aspect);
        return pixel;
    };
    b.parts.moved = {};
    const ZelMathPoint2Df from = getPixel();
    pane.user->Press(1);
    Found breach;
    for (const Way& way : {there, back, Way{*start}})
        for (const auto& [x, y] : way) {
            b.Move(0, x, y);
            const ZelMathPoint2Df pixel = getPixel();
            const float off =
                std::hypot(pixel.x - from.x - float(x - start->first), pixel.y - from.y - float(y - start->second));
            if (!breach && off > 6) // a drag begins when somebody can notice it
                breach = Breach{"a part slips", "by " + std::to_string(off) + " pixels"};
        }
    pane.user->Release(1);
    if (!breach && b.parts.moved.Norm() > 0.02f)
        breach = Breach{"a part doesn't come back", std::to_string(b.parts.moved.Norm())};
    return breach;
}
}

static Found HoldBack(const Story& story, Desktop& desktop)
{
    std::mt19937 random(story.seed);
    Bench bench(story, desktop);
    // Rulers keep the scale; effects take time, and no picture is compared.
    constexpr std::string_view leftOut[] = {"close", "ruler", "shadows", "mirrors", "samples"};
    for (const Story::Step& step : story.steps) {
        const std::string_view name = bench.GetName(step);
        if (step.pane == 1 || std::ranges::find(leftOut, name) != std::end(leftOut)) continue;
        bench.Do(step);
    }
    bench.LetGo(0);
    bench.WaitForRest(0);
    bench.panes[0]->viewer->GetMain3DViewpoint()->SetGravityMode(ZelNoGravity); // it rights a view with any motion
    Way there, back;
    const int left = bench.panes[0]->width / 2 - 70, top = bench.panes[0]->height / 2 - 70; // turns begin on the ball
    for (int i = 0; i < 4; ++i) there.push_back({left + int(random() % 140), top + int(random() % 140)});
    back.assign(there.rbegin(), there.rend());
    if (const Found breach = HoldGrip(bench, there)) return breach;
    if (const Found breach = HoldPart(bench, there, back)) return breach;
    for (const Trip& trip : trips) {
        if (random() % 2) continue;
        const std::vector<float> before = GetView(*bench.panes[0]);
        const bool isDrawing = !bench.panes[0]->viewer->GetMainViewpoint()->Is3D();
        trip.go(bench, there, back);
        bench.WaitForRest(0);
        const auto isNear = [](float a, float b) { return std::abs(a - b) < 0.02f; };
        if (!std::ranges::equal(before, GetView(*bench.panes[0]), isNear))
            return Breach{std::string(trip.name) + (isDrawing ? ", drawing" : "")};
    }
    return {};
}

static const Law law("back", HoldBack);
