// Whoever wants something else while the view is still on its way ends where patient people do.
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelVizCameraToolkit.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/laws/Story.h"

#include <algorithm>

using namespace zel;

static void Fly(ZelVizViewer& viewer, unsigned value)
{
    constexpr const char* inSpace[] = {"* top", "* front", "* iso", "* left"};
    constexpr const char* onSheets[] = {"* center", "* top-left", "* bottom-right", "* top-right"};
    const bool is3D = viewer.GetMainViewpoint()->Is3D();
    const float x = float(value % 50);
    if (is3D && value % 2) {
        viewer.AnimateViewpoint({x, 0, 0}, {x + 30, 10, 0}, {x, 40, 10});
        return;
    }
    ZelUnicodeString name((is3D ? inSpace : onSheets)[value / 2 % 4]);
    ZelVizApplyStandardCamera(&viewer, name);
}

static void Drag(Bench& bench, unsigned value)
{
    const Bench::Hand hand = bench.hands[0];
    User& user = *bench.panes[0]->user;
    user.Press(2);
    user.m_waits = true; // the view rests now
    bench.Move(0, hand.x + 20 + int(value % 40), hand.y + int(value / 40 % 30));
    if (value % 3 == 0) user.Press(1), bench.Move(0, hand.x, hand.y + 20), user.Release(1);
    user.Release(2);
    bench.Move(0, hand.x, hand.y);
}

struct Ends {
    View3D view;
    ZelMathPoint2Df origin;
    float zoom;
};

static Ends Play(const Story& story, Desktop& desktop, bool isHasty)
{
    ZelSetViewpointAnimationMode(isHasty);
    Bench bench(story, desktop);
    ZelVizViewer& viewer = *bench.panes[0]->viewer;
    bench.Move(0, 150, 110);
    for (const Story::Step& step : story.steps) {
        constexpr std::string_view wishes[] = {"wheel",   "key",        "previous",     "next",
                                               "reframe", "projection", "3D or drawing"};
        const std::string_view name = bench.GetName(step);
        const bool isDrag = name == "press";
        if (!isDrag && std::ranges::find(wishes, name) == std::end(wishes)) continue;
        bench.WaitForRest(0); // a view that another one has replaced on the way has no page in the history
        Fly(viewer, step.value / 3);
        if (isHasty)
            desktop.RunFor(int(step.value % 3) * 40);
        else
            bench.WaitForRest(0);
        bench.panes[0]->user->m_waits = false;
        if (isDrag)
            Drag(bench, step.value);
        else
            bench.Do({step.action, 0, step.value});
    }
    bench.WaitForRest(0);
    const Zel2DViewpoint& drawing = *viewer.GetMain2DViewpoint();
    return {viewer.GetMain3DViewpoint()->GetView(), drawing.GetOrigin(), drawing.GetZoom()};
}

static Found HoldHurry(const Story& story, Desktop& desktop)
{
    const int mode = ZelGetViewpointAnimationMode();
    setenv("Zel_Phase2_Local_Transfo", "1", 1); // the wheel moves the camera
    const Ends patient = Play(story, desktop, false), hasty = Play(story, desktop, true);
    unsetenv("Zel_Phase2_Local_Transfo");
    ZelSetViewpointAnimationMode(mode);
    const View3D &a = patient.view, &b = hasty.view;
    const float near = 2e-3f * a.focus;
    if (a.eye.DistanceTo(b.eye) > near || std::abs(a.focus - b.focus) > near) return Breach{"another place"};
    if ((a.sight - b.sight).Norm() > 2e-3f || (a.up - b.up).Norm() > 2e-3f) return Breach{"another direction"};
    if (a.type != b.type || std::abs(a.angle - b.angle) > 1e-2f) return Breach{"another lens"};
    const float pixels = 0.1f / patient.zoom;
    if (std::abs(patient.origin.x - hasty.origin.x) > pixels || std::abs(patient.origin.y - hasty.origin.y) > pixels ||
        std::abs(hasty.zoom / patient.zoom - 1) > 1e-3f)
        return Breach{"another part of the drawing"};
    return {};
}

static const Law law("hurry", HoldHurry);
