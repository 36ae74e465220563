#include "tests/laws/Story.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {
const char* const environments[] = {"Default", "None", "Neon", "LightBlue", "Shiny"};
constexpr int modeBits[] = {ZelViewMaterials, ZelViewEdges, ZelViewHiddenLineRemoval, ZelViewEdgesInFaceColors,
                            ZelViewTransparentScene};

struct Action {
    const char* name;
    int weight;
    void (*run)(Bench& bench, int pane, unsigned value); // value: any number
};

#define SETTING(...)                                                                                                   \
    [](Bench& b, int pane, [[maybe_unused]] unsigned v) {                                                              \
        b.panes[pane]->Set([v](Pane& p) {                                                                              \
            (void)v;                                                                                                   \
            __VA_ARGS__;                                                                                               \
        });                                                                                                            \
    }
const Action actions[] = {
    {"move", 30,
     [](Bench& b, int i, unsigned v) {
         const Bench::Hand& hand = b.hands[i];
         b.Move(i, std::clamp(hand.x + int(v % 81) - 40, 0, 319), std::clamp(hand.y + int(v / 81 % 81) - 40, 0, 239));
     }},
    {"leave", 3, [](Bench& b, int i, unsigned) { b.Leave(i); }},
    {"press", 14,
     [](Bench& b, int i, unsigned v) {
         if (!b.hands[i].isInside || b.hands[i].held >> v % 3 & 1) return;
         b.hands[i].held |= 1 << v % 3;
         b.panes[i]->user->Press(1 + v % 3);
     }},
    {"release", 10,
     [](Bench& b, int i, unsigned v) {
         if (b.hands[i].held >> v % 3 & 1) b.Release(i, v % 3);
     }},
    {"double click", 1,
     [](Bench& b, int i, unsigned v) {
         if (b.hands[i].isInside && !b.hands[i].held) b.panes[i]->user->DoubleClick(1 + v % 3);
     }},
    {"wheel", 3, [](Bench& b, int i, unsigned v) { b.panes[i]->user->TurnWheel(v % 2 ? 1 : -1); }},
    {"modifier", 3,
     [](Bench& b, int i, unsigned v) {
         b.panes[i]->user->Hold(v % 3 == 1 ? ShiftMask : v % 3 ? ControlMask : 0);
     }},
    {"key", 4,
     [](Bench& b, int i, unsigned v) {
         constexpr KeySym keys[] = {XK_Up, XK_Down, XK_Left, XK_Right, XK_Prior, XK_Next};
         b.hands[i].hasChosen |= v % 6 < 2;
         b.panes[i]->user->Strike(keys[v % 6], v / 6 % 2 ? ControlMask : 0);
     }},
    {"3D mouse", 3, [](Bench& b, int i, unsigned v) { b.Push(i, float(v % 7), float(v % 5) * 0.02f); }},
    {"let 3D mouse go", 2, [](Bench& b, int i, unsigned) { b.Push(i, 0, 0); }},
    {"previous", 2, [](Bench& b, int i, unsigned) { b.panes[i]->viewer->DisplayPreviousViewpoint(); }},
    {"next", 1, [](Bench& b, int i, unsigned) { b.panes[i]->viewer->DisplayNextViewpoint(); }},
    {"reframe", 2, [](Bench& b, int i, unsigned) { b.panes[i]->viewer->Reframe(); }},
    {"go to a view", 2,
     [](Bench& b, int i, unsigned v) {
         const float x = float(v % 50);
         b.panes[i]->viewer->AnimateViewpoint({x, 0, 0}, {x + 30, 10, 0}, {x, 40, 10});
     }},
    {"3D or drawing", 3,
     [](Bench& b, int i, unsigned) {
         ZelVizViewer& viewer = *b.panes[i]->viewer;
         ZelViewpoint* const drawing = viewer.GetMain2DViewpoint();
         viewer.SetMainViewpoint(viewer.GetMainViewpoint() == drawing ? viewer.GetMain3DViewpoint() : drawing);
     }},
    {"motion from the menu", 2,
     [](Bench& b, int i, unsigned v) {
         if (ZelViz3DViewer* viewer = b.panes[i]->Get3D())
             viewer->StartViewpointManipulation(ViewpointManipulationType(v % 7));
     }},
    {"call off", 2,
     [](Bench& b, int i, unsigned) {
         if (ZelViz3DViewer* viewer = b.panes[i]->Get3D()) viewer->StopViewpointManipulation();
     }},
    {"style", 1,
     [](Bench& b, int i, unsigned v) {
         if (b.panes[i]->Get3D()) b.SetStyle(i, ZelViz3DViewer::NavigationStyle(v % 3));
     }},
    {"wait", 3, [](Bench& b, int, unsigned v) { b.desktop.RunFor(int(v % 100)); }},
    {"close", 1,
     [](Bench& b, int i, unsigned) {
         if (b.panes[!i]) b.Close(i);
     }},
    {"view mode", 3,
     [](Bench& b, int i, unsigned v) {
         b.panes[i]->Set([v](Pane& p) { p.viewer->SetViewMode(modeBits[v % 5], v / 5 % 2), p.viewer->Draw(); });
     }},
    {"environment", 2,
     [](Bench& b, int i, unsigned v) {
         b.panes[i]->Set([v](Pane& p) { p.viewer->SetInfiniteEnvironment(environments[v % 5]); });
     }},
    {"ambient light", 1,
     [](Bench& b, int i, unsigned v) {
         if (!b.panes[i]->viewer->GetMainViewpoint()->Is3D()) return; // drawings dim earlier light, not later one
         b.panes[i]->Set(
             [v](Pane& p) { p.viewer->SetGlobalAmbientLight(float(v % 4) / 4, 0.2f, 0.2f), p.viewer->Draw(); });
     }},
    {"ruler", 1, SETTING(if (p.Get3D()) p.Get3D()->ActivateScalePlane(v % 2, 1, 100, 60, 1, 10, 10))},
    {"scale text", 1, SETTING(if (p.Get3D()) p.Get3D()->SetCurrentScaleDisplay(v % 2); p.viewer->Draw())},
    {"axis", 1, SETTING(if (p.Get3D()) p.Get3D()->SetReferenceAxis(v % 2); p.viewer->Draw())},
    {"trap", 1, SETTING(p.viewer->GetDefaultBackgroundIndicator()->SetMultiSelBehavior(int(v % 3)))},
    {"gradient", 1, SETTING(p.viewer->SetGraduatedBackground(v % 2); p.viewer->Draw())},
    {"cut", 1, // beside the axis of a gear
     SETTING(const float point[] = {1, 0, 0}; const float normal[] = {1, 0, 0};
             if (p.Get3D()) v % 2 ? p.Get3D()->AddClippingPlane(1, point, normal, 0) : p.Get3D()->RemoveClippingPlane();
             p.viewer->Draw())},
    {"shadows", 1, SETTING(p.SetShadows(v % 2))},
    {"mirrors", 1,
     [](Bench& b, int i, unsigned v) {
         b.parts.HangMirror();
         b.panes[i]->Set([v](Pane& p) { p.viewer->GetSupport()->ActivateMirroring(v % 2), p.viewer->Draw(); });
     }},
    {"samples", 1, SETTING(p.viewer->GetSupport()->SetNbJitteringSamples(v % 2 ? 4 : 0); p.viewer->Draw())},
    {"occlusion culling", 1, SETTING(p.viewer->SetOcclusionMode(v % 2); p.viewer->Draw())},
    {"projection", 2, SETTING(p.viewer->GetMain3DViewpoint()->SetProjectionType(v % 2 ? ZelParallel : ZelPerspective))},
    {"size", 2,
     [](Bench& b, int i, unsigned v) {
         b.panes[i]->Set([v](Pane& p) { p.SetSize(320 + int(v % 3) * 40, 240 + int(v / 3 % 3) * 30); });
     }},
};
}

Story MakeStory(unsigned seed)
{
    std::mt19937 random(seed);
    Story story{seed, {random() % 3 != 0, random() % 3 != 0}, {}};
    int total = 0;
    for (const Action& action : actions) total += action.weight;
    int pane = 0;
    for (int i = 0; i < 40; ++i) {
        int at = int(random() % unsigned(total)), chosen = 0;
        while ((at -= actions[chosen].weight) >= 0) ++chosen;
        if (random() % 12 == 0) pane = !pane;
        story.steps.push_back({chosen, pane, unsigned(random() % 100000)});
    }
    return story;
}

size_t Story::TakeAway(size_t from, size_t count)
{
    const size_t all = steps.size();
    if (from < all) steps.erase(steps.begin() + long(from), steps.begin() + long(std::min(from + count, all)));
    return all;
}

std::string Describe(const Story& story)
{
    std::string text = std::string("  ") + (story.is3D[0] ? "3D" : "2D") + " and " + (story.is3D[1] ? "3D" : "2D");
    for (const Story::Step& step : story.steps)
        text += std::string("\n  ") + actions[step.action].name + " " + std::to_string(step.value) +
                (step.pane ? ", second" : "");
    return text + "\n";
}

Bench::Bench(const Story& story, Desktop& desktop) : desktop(desktop)
{
    for (int i = 0; i < 2; ++i) panes[i] = std::make_unique<Pane>(desktop, parts, story.is3D[i]);
}

const char* Bench::GetName(const Story::Step& step) const { return actions[step.action].name; }
void Bench::Do(const Story::Step& step) { actions[step.action].run(*this, step.pane, step.value); }

void Bench::Move(int pane, int x, int y)
{
    hands[pane].x = x;
    hands[pane].y = y;
    hands[pane].isInside = true;
    hands[pane].hasChosen = false;
    panes[pane]->user->MoveTo(x, y);
}

void Bench::Leave(int pane)
{
    if (std::exchange(hands[pane].isInside, false)) panes[pane]->user->Leave();
}

void Bench::Release(int pane, unsigned button)
{
    Hand& hand = hands[pane];
    hand.held &= ~(1u << button);
    panes[pane]->user->Release(button + 1);
    if (!hand.held && !hand.isInside && panes[pane]) panes[pane]->user->Leave(NotifyUngrab); // it has held the pointer
}

void Bench::Push(int pane, float way, float turn)
{
    SetNeverRests(&Hand::pushes, pane, way != 0 || turn != 0);
    Zel4x4Matrix motion(ZelMathVectorf(way, way / 2, 0));
    motion.m[0][0] = motion.m[1][1] = std::cos(turn);
    motion.m[0][1] = std::sin(turn);
    motion.m[1][0] = -std::sin(turn);
    panes[pane]->viewer->GetSupport()->HandleSpaceEvent(motion, 0, 0, 1);
}

void Bench::SetStyle(int pane, ZelViz3DViewer::NavigationStyle style)
{
    SetNeverRests(&Hand::flies, pane, style != ZelViz3DViewer::TurnAround);
    panes[pane]->Get3D()->SetNavigationStyle(style);
}

void Bench::Close(int pane)
{
    panes[pane] = nullptr;
    hands[pane] = {};
    SetNeverRests(&Hand::pushes, pane, false);
}

void Bench::SetNeverRests(bool Hand::*why, int pane, bool on)
{
    hands[pane].*why = on;
    const auto rests = [](const Hand& hand) { return !hand.pushes && !hand.flies; };
    for (const auto& each : panes)
        if (each) each->user->m_waits = rests(hands[0]) && rests(hands[1]);
}

void Bench::LetGo(int pane)
{
    User& user = *panes[pane]->user;
    Hand& hand = hands[pane];
    for (unsigned button = 0; button < 3; ++button)
        if (hand.held >> button & 1) Release(pane, button);
    user.Hold(0);
    if (hand.pushes) Push(pane, 0, 0);
    if (ZelViz3DViewer* const viewer = panes[pane]->Get3D()) viewer->StopViewpointManipulation();
    if (hand.flies) SetStyle(pane, ZelViz3DViewer::TurnAround);
}

void Bench::WaitForRest(int pane)
{
    for (int turn = 0; turn < 300 && !panes[pane]->IsAtRest(); ++turn) desktop.RunFor(10);
    desktop.Settle();
}
