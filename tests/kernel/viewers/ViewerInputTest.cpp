// What a user does in the window of a viewer, and what the reps and the view make of it.
#include "kernel/interaction/Zel3DIndicator.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/interaction/ZelVizHandlers.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/ZelBasic3DViewpointEditor.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/l_ZelSupport.h"
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelDragNotification.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <tuple>
#include <vector>

#include "tests/support/User.h" // X after the others: it defines common words

#include <X11/keysym.h>

namespace {

class Father : public ZelCommand { // writes down what its manipulators tell, by their names
public:
    void AnalyseNotification(ZelCommand* from, ZelNotification* n) override
    {
        log += std::string(from->GetName()) + "." + std::string(n->IsA()).substr(3) + " ";
        if (const auto now = then) now(static_cast<ZelVueNotification&>(*n)); // it may replace itself
    }
    std::string Take() { return std::exchange(log, {}); }
    std::string log;
    std::function<void(ZelVueNotification&)> then;
};

class ViewerInput : public testing::Test {
protected:
    explicit ViewerInput(unsigned char withEditors = 0)
    {
        viewer->SetLocalTransformation(withEditors);
        viewer->Create(desktop.area);
        desktop.Settle();
    }
    ~ViewerInput() override
    {
        viewer = {};
        ZelCleaner::Flush();
    }

    Desktop desktop;
    ZelRef<ZelViz3DViewer> viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 200, 150, 0));
    User user{desktop, *viewer};
};

TEST_F(ViewerInput, StepsThroughStackedRepsAndDragsTheChosenOne)
{
    const auto father = ZelRef<Father>::Take(new Father);
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    const ZelMathDirectionf sight = viewpoint.GetSightDirection();
    Zel3DRep* reps[3];
    ZelRef<ZelManipulator> manipulators[3];
    for (int i = 0; i < 3; ++i) {
        const ZelMathPointf corner = ZelMathPointf(-5, -5, -5) + sight * float(30 * i);
        reps[i] = new Zel3DCuboidRep(corner, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
        const char name[] = {char('a' + i), 0};
        manipulators[i] = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), name, reps[i]));
        viewer->AddRep(reps[i]);
    }
    viewer->Reframe();

    const struct {
        std::function<void()> act;
        const char* told;
    } steps[] = {
        {[&] { user.MoveTo(10, 10); }, ""},
        {[&] { user.MoveTo(100, 75); }, "a.Preactivate "},
        {[&] { user.Strike(XK_Up); }, "a.EndPreactivate b.Preactivate "},
        {[&] { user.Strike(XK_Up); }, "b.EndPreactivate c.Preactivate "},
        {[&] { user.Strike(XK_Up); }, "c.EndPreactivate a.Preactivate "},
        {[&] { user.Strike(XK_Down); }, "a.EndPreactivate c.Preactivate "},
        {[&] { user.Strike(XK_Down); }, "c.EndPreactivate b.Preactivate "},
        {[&] { user.Press(1); }, "b.Activate b.BeginManipulate "},
        {[&] { user.MoveTo(110, 75); }, "b.Manipulate "},
        {[&] { user.Release(1); }, "b.EndManipulate a.Preactivate "},
        {[&] { user.MoveTo(10, 10); }, "a.EndPreactivate "},
    };
    for (int i = 0; const auto& step : steps) {
        step.act();
        EXPECT_EQ(father->Take(), step.told) << "step " << i;
        ++i;
    }

    ZelMouseDevice& mouse = *viewer->GetMouseDevice();
    father->then = [&](ZelVueNotification& step) {
        const ZelPickPath* const chosen = step.GetPickPath();
        std::vector<const ZelRep*> found;
        for (step.InitElementList(); step.MoveToNextElement();) {
            const ZelPickPath& path = *step.GetPickPath();
            EXPECT_EQ(mouse.GetCurrentEvent()->GetPickPathUnder(), &path);
            const ZelRep* const rep = path[path.Size() - 1];
            if (found.empty() || found.back() != rep) found.push_back(rep); // one may be hit in several places
            if (rep == reps[2]) break;
        }
        EXPECT_EQ(found, (std::vector<const ZelRep*>{reps[0], reps[1], reps[2]}));
        father->then = [&, chosen](ZelVueNotification& next) {
            EXPECT_EQ(next.GetPickPath(), chosen);
            father->then = nullptr;
        };
    };
    user.MoveTo(100, 75);
    user.Press(1);
    user.Release(1);
    EXPECT_FALSE(father->then);
    const auto getUnder = [&] {
        const ZelPickPath& path = *mouse.GetCurrentEvent()->GetPickPathUnder();
        return path[path.Size() - 1];
    };
    EXPECT_EQ(getUnder(), reps[0]);
    EXPECT_TRUE(mouse.StickToNextObject());
    EXPECT_EQ(getUnder(), reps[1]);
    EXPECT_TRUE(mouse.StickToNextObject());
    EXPECT_EQ(getUnder(), reps[2]);
    EXPECT_FALSE(mouse.StickToNextObject());
    viewer = {};
    for (Zel3DRep* rep : reps) rep->Destroy();
}

TEST_F(ViewerInput, PointsAtPartsThatWereDrilledForButNotAtEndedOnes)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    auto* const manipulator = new ZelManipulator(father.Get(), "m", part);
    viewer->AddRep(part);
    viewer->Reframe();
    const auto click = [&] {
        user.MoveTo(100, 75);
        user.Press(1);
        user.MoveTo(110, 75);
        user.Release(1);
        user.MoveTo(10, 10);
        return father->Take();
    };
    user.MoveTo(100, 75);
    viewer->DrillActivate(manipulator, viewer->GetMouseDevice());
    user.MoveTo(10, 10);
    EXPECT_EQ(father->Take(), "m.Preactivate m.DrillActivate ");
    const std::string drag = "m.Preactivate m.EndActivate m.Activate m.BeginManipulate m.Manipulate m.EndManipulate ";
    EXPECT_EQ(click(), drag + "m.Preactivate m.EndPreactivate ");

    viewer->SetFather(father.Get());
    father->then = [&](ZelVueNotification& step) {
        if (step.IsAKindOf(ZelActivate::MetaObject())) viewer->GetMouseDevice()->StartDrill(), father->then = nullptr;
    };
    EXPECT_EQ(click(), "m.Preactivate m.EndActivate m.Activate m.BeginManipulate m.EndManipulate m.Preactivate "
                       "Viewer.DrillStartNotif m.EndPreactivate ");
    EXPECT_EQ(click(), drag + "m.Preactivate m.EndPreactivate ");
    viewer->SetFather(nullptr);

    father->then = [&](ZelVueNotification& step) {
        if (step.IsAKindOf(ZelEndManipulate::MetaObject())) manipulator->Destroy(); // as a command that is over
    };
    EXPECT_EQ(click(), drag + "m.EndActivate ");
    viewer = {};
    part->Destroy();
}

TEST_F(ViewerInput, TellsPartsWhatIsDraggedOverThem)
{
    const auto father = ZelRef<Father>::Take(new Father);
    Zel3DRep* parts[2];
    ZelRef<ZelManipulator> manipulators[2];
    for (int i = 0; i < 2; ++i) {
        parts[i] = new Zel3DCuboidRep({float(30 * i - 20), -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
        manipulators[i] = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), i ? "b" : "a", parts[i]));
        viewer->AddRep(parts[i]);
    }
    Zel3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    const ZelMathPoint2Df a = camera.GetView().ToPixel({-15, 0, 0}, viewer->GetSupport()->GetScreen());
    const struct {
        ZelMouseDevice::DragKind kind;
        float x;
        const char* told;
    } steps[] = {
        {ZelMouseDevice::DragEnter, a.x, "a.BeginPreDrop "},
        {ZelMouseDevice::DragOver, a.x + 2, "a.PreDrop "},
        {ZelMouseDevice::DragOver, 200 - a.x, "a.EndPreDrop b.BeginPreDrop "},
        {ZelMouseDevice::DragLeave, 200 - a.x, "b.EndPreDrop "},
        {ZelMouseDevice::DragEnter, 200 - a.x, "b.BeginPreDrop "},
        {ZelMouseDevice::DragDrop, 200 - a.x, "b.Drop b.Preactivate "},
    };
    for (const auto& step : steps) {
        const auto drag = ZelRef<ZelDragNotification>::Take(new ZelDragNotification(int(step.x), 75));
        viewer->GetMouseDevice()->DragAndDropInformation(nullptr, drag.Get(), reinterpret_cast<void*>(step.kind));
        EXPECT_EQ(father->Take(), step.told);
    }
    parts[1]->SetShowMode(1, 0); // as after a drop that replaces it
    viewer->Draw();
    desktop.Settle();
    EXPECT_EQ(father->Take(), "b.EndPreactivate ");
    viewer = {};
    for (Zel3DRep* part : parts) part->Destroy();
}

TEST_F(ViewerInput, OutlivesTheViewThatThePointerComesTo)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const view = new Zel3DViewpoint;
    viewer->AddViewpoint(view, ZelForegroundPlacement);
    view->SetStretchRectangle({100, 0, 100, 150});
    Zel3DRep* parts[2];
    for (Zel3DRep*& part : parts) {
        const bool isOther = &part == &parts[1];
        part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
        new Zel3DManipulator(father.Get(), isOther ? "b" : "a", part, Zel3DManipulator::TranslationOnFacingPlane,
                             Zel3DManipulator::NoMotion);
        Zel3DViewpoint& camera = isOther ? *view : *viewer->GetMain3DViewpoint();
        camera.AddRep(part);
        camera.SetProjectionType(ZelParallel);
        camera.Set({isOther ? 0.f : 8, 0, 100}, {0, 0, -1}, {0, 1, 0});
        camera.SetZoom(0.05f);
    }
    father->then = [&](ZelVueNotification& step) {
        if (!step.IsAKindOf(ZelEndPreactivate::MetaObject())) return;
        step.InitElementList();
        step.MoveToNextElement();
        viewer->RemoveViewpoint(view);
        view->Release();
        do {
            EXPECT_EQ(step.GetPickPath()->GetViewpoint(), nullptr);
        } while (step.MoveToNextElement());
        father->then = nullptr;
    };
    user.MoveTo(70, 75);
    user.MoveTo(150, 75);
    EXPECT_EQ(father->Take().substr(0, 32), "a.Preactivate a.EndPreactivate b");
    EXPECT_FALSE(father->then);
    EXPECT_EQ(viewer->GetMouseDevice()->GetCurrentEvent()->GetPickPath()->GetViewpoint(), nullptr);
    EXPECT_EQ(viewer->GetCurrentPath()->GetViewpoint(), nullptr);
    viewer = {};
    for (Zel3DRep* part : parts) {
        part->GetManipulator()->Destroy();
        part->Destroy();
    }
}

// While a question waits for its answer, the pointer moves, and the button goes up.
TEST_F(ViewerInput, EndsADragThatAsksTheUserSomething)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    const auto manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "m", part));
    viewer->AddRep(part);
    viewer->Reframe();
    for (const ZelMetaClass* const asking :
         {ZelActivate::MetaObject(), ZelBeginManipulate::MetaObject(), ZelManipulate::MetaObject()}) {
        user.MoveTo(100, 75);
        father->then = [&](ZelVueNotification& step) {
            if (!step.IsAKindOf(asking)) return;
            EXPECT_FALSE(l_ZelSupport::IsDynamicMode()) << "a picture that is taken as the drag begins is a fine one";
            father->then = nullptr;
            father->Take();
            user.MoveTo(120, 75);
            const bool hasBegun = asking == ZelManipulate::MetaObject();
            EXPECT_EQ(father->Take(), hasBegun ? "m.Manipulate " : "") << asking->GetName();
            user.Release(1);
        };
        user.Press(1);
        user.MoveTo(110, 75);
        EXPECT_FALSE(father->then);
        EXPECT_EQ(viewer->GetMouseDevice()->GetState(), ZelMouseDevice::Idle) << asking->GetName();
        EXPECT_FALSE(l_ZelSupport::IsDynamicMode()) << asking->GetName();
    }
    viewer = {};
    part->Destroy();
}

// One that a click has made takes the drag over, even if it is released before it has.
TEST_F(ViewerInput, HandsADragOverToWhoeverComesWithTheClick)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    const auto first = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "a", part));
    viewer->AddRep(part);
    viewer->Reframe();
    for (const ZelMetaClass* const releasing :
         {ZelEndManipulate::MetaObject(), ZelPreactivate::MetaObject(), ZelEndActivate::MetaObject()}) {
        user.MoveTo(10, 10);
        user.MoveTo(100, 75);
        ZelRef<ZelManipulator> next;
        father->then = [&](ZelVueNotification& step) {
            if (next && step.IsAKindOf(releasing)) {
                next = {};
                father->then = nullptr;
            } else if (!next && step.IsAKindOf(ZelActivate::MetaObject())) {
                next = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "b", nullptr));
                viewer->SetManipulatorToActive(next.Get());
            }
        };
        father->Take();
        user.Press(1);
        EXPECT_FALSE(father->then) << releasing->GetName();
        EXPECT_TRUE(father->Take().ends_with("b.BeginManipulate ")) << releasing->GetName();
        user.Release(1);
        EXPECT_EQ(viewer->GetMouseDevice()->GetState(), ZelMouseDevice::Idle) << releasing->GetName();
    }
    viewer = {};
    part->Destroy();
}

// Some act on clicks by themselves, without the base's Activate.
TEST_F(ViewerInput, LightsUpWhereADragHasEnded)
{
    struct Quiet : ZelManipulator {
        using ZelManipulator::ZelManipulator;
        int Activate(ZelNotification*, ZelManipulator*) override { return 1; }
    };
    const auto father = ZelRef<Father>::Take(new Father);
    Zel3DRep* parts[2];
    ZelRef<ZelManipulator> manipulators[2];
    for (int i = 0; i < 2; ++i) {
        parts[i] = new Zel3DCuboidRep({float(30 * i - 20), -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
        manipulators[i] = ZelRef<ZelManipulator>::Take(new Quiet(father.Get(), i ? "b" : "a", parts[i]));
        viewer->AddRep(parts[i]);
    }
    Zel3DViewpoint& camera = *viewer->GetMain3DViewpoint();
    camera.Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    const int a = int(camera.GetView().ToPixel({-15, 0, 0}, viewer->GetSupport()->GetScreen()).x);
    user.MoveTo(a, 75);
    user.Press(1);
    user.MoveTo(200 - a, 75);
    user.Release(1);
    EXPECT_EQ(manipulators[1]->GetInteractiveState(), ZelManipulator::Preactivated);
    viewer = {};
    for (Zel3DRep* part : parts) part->Destroy();
}

// Whether the manipulator hangs on the last rep of a path or on one in between.
TEST_F(ViewerInput, KnowsWhichRepOfThePathIsManipulated)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const outer = new Zel3DBagRep;
    auto* const inner = new Zel3DBagRep;
    auto* const cuboid = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    outer->AddChild(*inner);
    inner->AddChild(*cuboid);
    viewer->AddRep(outer);
    viewer->Reframe();
    {
        const auto manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "bag", inner));
        user.MoveTo(100, 75);
        EXPECT_EQ(viewer->GetCurrentPath()->GetManipulatedRep(), inner);
        user.MoveTo(10, 10);
    }
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(viewer->GetMain3DViewpoint()));
    for (ZelRep* rep : {static_cast<ZelRep*>(outer), static_cast<ZelRep*>(inner), static_cast<ZelRep*>(cuboid)})
        path->AddRep(rep, 0);
    ZelVizBasePathElementRep element(path.Get(), 1), later(path.Get(), 1);
    const auto manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "path", &element)),
               laterOne = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "later", &later));
    for (auto* const added : {&element, &later, &element}) viewer->AddManipOnRepPath(added);
    user.MoveTo(100, 75);
    EXPECT_EQ(viewer->GetCurrentPath()->GetManipulatedRep(), cuboid);
    EXPECT_EQ(manipulator->GetInteractiveState(), ZelManipulator::Preactivated) << "it keeps its turn";
    user.MoveTo(10, 10);
    for (auto* const added : {&element, &later}) viewer->RemoveManipOnRepPath(added);
    viewer = {};
    outer->Destroy();
}

// Hears keys, and counts drags.
class Editor : public Zel3DViewpointEditor {
public:
    explicit Editor(Zel3DViewpoint* viewpoint) : Zel3DViewpointEditor("Editor", *viewpoint) {}
    void HandleKeyboardEvent(const ZelNotification* key, ZelVizViewer*) override
    {
        keys += static_cast<const ZelKeybdEvent*>(key)->_type == ZelKeybdPress;
    }
    void BeginManipulate(ZelNotification*) override { ++begun; }
    void EndManipulate(ZelNotification*) override { ++ended; }
    int keys = 0, begun = 0, ended = 0;
};

TEST_F(ViewerInput, GoesToTheViewerUnderThePointerAndItsEditor)
{
    const auto other = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Other", 100, 100, 0));
    const auto editor = ZelRef<Editor>::Take(new Editor(viewer->GetMain3DViewpoint()));
    viewer->SetViewpointEditor(editor.Get());
    ZelVizViewer::SetCurrentViewer(other.Get());
    user.MoveTo(20, 20);
    EXPECT_EQ(ZelVizViewer::GetCurrentViewer(), other.Get());
    user.Press(2);
    EXPECT_EQ(ZelVizViewer::GetCurrentViewer(), viewer.Get());

    ZelVizViewer::SetCurrentViewer(other.Get());
    user.Strike(XK_a);
    EXPECT_EQ(ZelVizViewer::GetCurrentViewer(), viewer.Get());
    EXPECT_EQ(editor->keys, 1);

    // Another editor in the middle of a drag: the old one ends it, and the new one hears nothing of it.
    const auto next = ZelRef<Editor>::Take(new Editor(viewer->GetMain3DViewpoint()));
    viewer->SetViewpointEditor(next.Get());
    EXPECT_EQ(editor->ended, 1);
    user.MoveTo(40, 40);
    user.Release(2);
    EXPECT_EQ(next->ended, 0);

    user.Press(2);
    viewer = {}; // and so does the end of the viewer
    EXPECT_EQ(next->begun, 1);
    EXPECT_EQ(next->ended, 1);
}

TEST_F(ViewerInput, EndsWithTheViewer)
{
    const auto window = ZelRef<ZelGraphicWindow>::Share(viewer->GetSupport());
    user.MoveTo(20, 20);
    viewer = {};
    ZelPressEvent press;
    press.Fill(nullptr, 5000, 1, 20, 20);
    window->SendButtonPressed(press); // another one still shows the window
    EXPECT_EQ(press._device, nullptr);
}

// What the application shows on its own.
struct Surroundings : ZelVizCursor, ZelVizStatusBarHandler {
    ZelVizStyle ChangeCursor(ZelVizStyle style) override { return std::exchange(cursor, style); }
    void ShowTemporaryText(ZelUnicodeString text) override { hasHint = !text.IsEmpty(); }
    ZelVizStyle cursor = Default;
    bool hasHint = false;
};

TEST_F(ViewerInput, KnowsWhenThePointerLeaves)
{
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const part = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    const auto manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "p", part));
    Surroundings surroundings;
    viewer->SetCursorHandler(&surroundings);
    viewer->AddRep(part);
    viewer->Reframe();
    user.MoveTo(100, 75);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Hand);
    manipulator->EndPreactivate(nullptr, nullptr); // as when another window that shows the part closes
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Default);
    user.MoveTo(105, 75);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Hand);
    EXPECT_EQ(father->Take().find("p.Preactivate p.EndPreactivate p.Preactivate "), 0u);
    user.Leave();
    EXPECT_EQ(father->Take(), "p.EndPreactivate ");
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Default);
    user.MoveTo(100, 75); // back to the same place
    EXPECT_EQ(father->Take(), "p.Preactivate ");
    user.Press(1);
    user.MoveTo(120, 75);
    user.Leave(); // a drag goes on outside
    EXPECT_EQ(father->Take(), "p.Activate p.BeginManipulate p.Manipulate ");
    user.Release(1);

    // Over the background, the application's own cursor comes back.
    viewer->SetSaveIndicatorCursor(1);
    user.MoveTo(10, 10);
    viewer->SetCursor(ZelVizCursor::Target);
    user.MoveTo(100, 75);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Hand);
    user.MoveTo(10, 10);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Target);
    viewer = {};
    part->Destroy();
}

TEST_F(ViewerInput, OutlivesTheIndicatorsOfItsViewpoints)
{
    const auto own = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint),
               late = ZelRef<Zel3DViewpoint>::Take(own->Clone());
    own->AddRef();
    late->AddRef(); // the window's
    auto* const indicator = new Zel3DIndicator(nullptr, "Of the application", *own);
    viewer->AddViewpoint(own.Get(), ZelForegroundPlacement);
    own->AttachIndicator(indicator);
    late->AttachIndicator(indicator);
    indicator->Destroy();
    ZelCleaner::Flush();
    viewer->AddViewpoint(late.Get(), ZelForegroundPlacement);
    for (Zel3DViewpoint* viewpoint : {own.Get(), late.Get()}) {
        viewer->SetMainViewpoint(viewpoint);
        user.MoveTo(50, 50);
        user.MoveTo(90, 50);
        EXPECT_EQ(viewer->GetBackgroundIndicator(), viewer->GetDefaultBackgroundIndicator());
    }
}

TEST_F(ViewerInput, FollowsTheMainViewpoint)
{
    user.MoveTo(20, 20);
    ZelManipulator* background = viewer->GetMouseDevice()->GetPointedManip();
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    EXPECT_NE(viewer->GetMouseDevice()->GetPointedManip(), background);
    const ZelManipulator* own = viewer->GetDefaultBackgroundIndicator();
    EXPECT_EQ(viewer->GetMouseDevice()->GetPointedManip(), own);
}

// --- The camera ---

class Navigation : public ViewerInput {
protected:
    Navigation() : ViewerInput(1) { viewer->Reframe(); }
    Zel3DViewpoint& Camera() { return *viewer->GetMain3DViewpoint(); }
    ZelMathPoint2Df GetPixel(const ZelMathPointf& point)
    {
        const ZelGraphicWindow& window = *viewer->GetSupport();
        ZelMathPoint2Df pixel;
        Camera().ComputePixelFromModel(point, pixel, window.GetWidth(), window.GetHeight(), window.GetPixelDensity(),
                                       window.GetPixelAspect());
        return pixel;
    }
    int CountMarkers() { return Camera().GetDialogRepList()->Count() + Camera().GetFurtiveRepList()->Count(); }
};

TEST_F(Navigation, PansTurnsAndZoomsWithTheSecondButton)
{
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel})
        for (const ZelViewpointGravityMode gravity : {ZelNoGravity, ZelGravityAtOnce, ZelGravityInSteps}) {
            SCOPED_TRACE(testing::Message() << type << " " << gravity);
            Camera().SetProjectionType(type);
            Camera().SetGravityMode(gravity);
            viewer->Reframe();
            const ZelMathPointf target = Camera().GetTarget(), eye = Camera().GetOrigin();
            const float focus = Camera().GetFocus();

            user.MoveTo(100, 75);
            user.Press(2);
            user.MoveTo(120, 85);
            user.MoveTo(130, 65);
            EXPECT_NEAR(GetPixel(target).x, 130, 1); // the scene follows the pointer
            EXPECT_NEAR(GetPixel(target).y, 65, 1);

            const ZelMathPointf center = Camera().GetTarget(); // of the window
            const ZelMathDirectionf sight = Camera().GetSightDirection();
            user.Press(1);
            user.MoveTo(150, 70);
            user.MoveTo(140, 90);
            EXPECT_GT(sight.AngleTo(Camera().GetSightDirection()), 0.1);
            EXPECT_NEAR(GetPixel(center).x, 100, 1);
            EXPECT_NEAR(GetPixel(center).y, 75, 1);

            user.Release(1);
            user.MoveTo(140, 190);
            EXPECT_NEAR(Camera().GetFocus(), 2 * focus, 0.1 * focus);
            EXPECT_NEAR(GetPixel(center).x, 100, 1);
            EXPECT_NEAR(GetPixel(center).y, 75, 1);
            user.Release(2);

            EXPECT_EQ(CountMarkers(), 0);
            EXPECT_FALSE(Camera().IsAnimated());
            for (const unsigned button : {2, 1}) user.Press(button); // and no motion: nothing to go back from
            for (const unsigned button : {1, 2}) user.Release(button);
            viewer->DisplayPreviousViewpoint();
            EXPECT_LT(Camera().GetOrigin().DistanceTo(eye), 1e-3 * focus);
        }
}

TEST_F(Navigation, EndsWellWhenTheViewerOrItsEditorGoesDuringADrag)
{
    const auto drag = [&](bool turn) {
        user.MoveTo(100, 75);
        user.Press(2);
        user.MoveTo(120, 85);
        if (turn) user.Press(1);
        user.MoveTo(130, 65);
        EXPECT_GT(CountMarkers(), 0);
    };
    for (const bool turn : {false, true}) {
        drag(turn);
        viewer->SetNavigationStyle(ZelViz3DViewer::TurnAround); // installs other actions
        EXPECT_EQ(CountMarkers(), 0);
        EXPECT_FALSE(Camera().IsAnimated());
        user.MoveTo(140, 65);
        if (turn) user.Release(1);
        user.Release(2);

        drag(turn);
        viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
        EXPECT_EQ(CountMarkers(), 0);
        EXPECT_FALSE(Camera().IsAnimated());
        if (turn) user.Release(1);
        user.Release(2);
        viewer->RestoreLastMainViewpoint();
    }
    drag(true);
    const auto camera = ZelRef<Zel3DViewpoint>::Share(&Camera());
    viewer = {};
    ZelCleaner::Flush();
    EXPECT_TRUE(camera->IsEmpty());
}

TEST_F(Navigation, LooksBesideTheSceneWithoutSteppingBack)
{
    const float focus = Camera().GetFocus();
    for (int click = 0; click < 5; ++click) {
        user.MoveTo(190 - click % 2, 10);
        user.Press(2);
        user.Release(2);
        EXPECT_NEAR(Camera().GetFocus(), focus, 1e-3 * focus);
    }
}

TEST_F(Navigation, BeginsWithoutAJumpInObliqueViews)
{
    Camera().SetProjectionDirection(
        ZelMathDirectionf(Camera().GetSightDirection() + 0.3f * Camera().GetRightDirection()));
    ZelMathPointf point;
    GetVizAssymTarget(Camera(), point);
    const ZelMathPoint2Df start = GetPixel(point);
    user.MoveTo(100, 75);
    user.Press(2);
    user.MoveTo(110, 75);
    EXPECT_NEAR(GetPixel(point).x, start.x + 10, 1);
    EXPECT_NEAR(GetPixel(point).y, start.y, 1);
    user.Release(2);
}

TEST_F(Navigation, GivesEachGestureItsCursorAndTheOneBeforeBack)
{
    Surroundings surroundings;
    viewer->SetCursorHandler(&surroundings);
    for (const unsigned int modifiers : {0u, unsigned(ShiftMask), unsigned(ControlMask)}) {
        viewer->SetCursor(ZelVizCursor::Hand); // an old one, of a part that was dragged
        user.MoveTo(100, 75);
        user.Press(2);
        user.Release(2);
        viewer->SetCursor(ZelVizCursor::Default);
        user.Hold(modifiers);
        user.MoveTo(60, 75);
        user.Press(2);
        EXPECT_NE(surroundings.cursor, ZelVizCursor::Default) << modifiers;
        user.Release(2);
        EXPECT_EQ(surroundings.cursor, ZelVizCursor::Default) << modifiers;
        user.Hold(0);
    }
    viewer->SetCursorHandler(nullptr);
}

TEST_F(Navigation, MovesScenesInViewersForDrawings)
{
    const auto other = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawings", 200, 150, 0));
    other->SetLocalTransformation(1);
    other->Create(desktop.area);
    desktop.Settle();
    Zel3DViewpoint& camera = *other->GetMain3DViewpoint();
    const ZelMathPointf eye = camera.GetOrigin();
    const ZelMathPoint2Df origin = other->GetMain2DViewpoint()->GetOrigin();
    User there(desktop, *other);
    const auto drag = [&] {
        there.MoveTo(100, 75);
        there.Press(2);
        there.MoveTo(130, 65);
        there.Release(2);
    };
    other->SetMainViewpoint(&camera);
    drag();
    EXPECT_GT(camera.GetOrigin().DistanceTo(eye), 0);
    EXPECT_EQ(other->GetMain2DViewpoint()->GetOrigin(), origin);
    other->RestoreLastMainViewpoint();
    drag();
    EXPECT_FALSE(other->GetMain2DViewpoint()->GetOrigin() == origin);
}

TEST_F(Navigation, AnswersToShortcuts)
{
    const ZelMathPointf target = Camera().GetTarget();
    const struct {
        KeySym key;
        unsigned int modifiers;
        float x, y, distance; // where the target goes, in tenths of the picture's width, and how far away it is then
    } cases[] = {
        {XK_Prior, ControlMask, 0, 0, 0.9f}, {XK_Next, ControlMask, 0, 0, 1.1f},
        {XK_Left, ControlMask, -1, 0, 1},    {XK_Down, ControlMask, 0, 1, 1},
        {XK_Left, ShiftMask, 0, 0, 1},       {XK_Up, ControlMask | ShiftMask, 0, 0, 1},
    };
    for (const auto& c : cases) {
        viewer->Reframe();
        const float focus = Camera().GetFocus();
        const ZelMathDirectionf sight = Camera().GetSightDirection();
        user.Strike(c.key, c.modifiers);
        EXPECT_NEAR(GetPixel(target).x, 100 + c.x * 20, 1) << c.key;
        EXPECT_NEAR(GetPixel(target).y, 75 + c.y * 20, 1) << c.key;
        EXPECT_NEAR(Camera().GetFocus() / focus, c.distance, 1e-3) << c.key;
        EXPECT_EQ(sight.AngleTo(Camera().GetSightDirection()) > 0.1, c.modifiers == ShiftMask) << c.key;
    }

    // Keys without them belong to a drag, which goes on from where they lead.
    const auto measure = [&](const std::function<void()>& act) {
        const ZelMathPointf eye = Camera().GetOrigin();
        act();
        return Camera().GetOrigin().DistanceTo(eye) / Camera().GetFocus();
    };
    viewer->Reframe();
    user.MoveTo(100, 75);
    user.Press(2);
    for (int x = 110; const char* drag : {"pan", "turn", "zoom"}) {
        if (drag == std::string("turn")) user.Press(1);
        if (drag == std::string("zoom")) user.Release(1);
        user.MoveTo(x += 5, 75);
        for (const KeySym key : {XK_Left, XK_Up, XK_Prior, XK_Next}) {
            EXPECT_GT(measure([&] { user.Strike(key); }), 0.05) << drag << key;
            EXPECT_LT(measure([&] { user.MoveTo(++x, 75); }), 0.03) << drag << key;
        }
    }
    user.Release(2);
    EXPECT_EQ(measure([&] { user.Strike(XK_Left); }), 0);
    EXPECT_EQ(CountMarkers(), 0);
}

TEST_F(Navigation, HasOtherGesturesWhereTheUserFlies)
{
    viewer->SetNavigationStyle(ZelViz3DViewer::Fly);
    user.MoveTo(100, 75);
    const struct {
        std::function<void()> act;
        const char* changed; // the eye's place, the target's, the direction between them
    } steps[] = {
        {[&] { user.Hold(ControlMask), user.Press(2), user.Release(2); }, "eye "}, // a step back
        {[&] { user.Press(2), user.MoveTo(105, 75), user.MoveTo(105, 85); }, "eye "},
        {[&] { user.MoveTo(125, 85); }, "eye sight "}, // around the target
        {[&] { user.Strike(XK_Prior); }, "eye "},
        {[&] { user.Release(2), user.Hold(0); }, ""},
        {[&] { user.Press(2), user.Press(1), user.MoveTo(115, 80), user.MoveTo(105, 75); }, "target sight "},
        {[&] { user.Strike(XK_Left); }, "target sight "},
        {[&] { user.Strike(XK_Down); }, "target sight "},
        {[&] { user.Strike(XK_Next); }, "eye target "},
        {[&] { user.Release(1), user.Release(2); }, ""},
    };
    for (const auto& step : steps) {
        const zel::View3D before = Camera().GetView();
        step.act();
        const zel::View3D after = Camera().GetView();
        const float slack = 1e-4f * before.focus;
        std::string changed;
        if (after.eye.DistanceTo(before.eye) > slack) changed += "eye ";
        if (after.GetTarget().DistanceTo(before.GetTarget()) > slack) changed += "target ";
        if (after.sight.AngleTo(before.sight) > 1e-3) changed += "sight ";
        EXPECT_EQ(changed, step.changed) << &step - steps;
    }
    EXPECT_FALSE(Camera().IsAnimated());
    EXPECT_EQ(CountMarkers(), 0);
}

TEST_F(Navigation, RollsTheSceneWithThePointer)
{
    Zel3DViewpointEditor& editor = static_cast<Zel3DViewpointEditor&>(*viewer->Get3DViewpointEditor());
    ZelMouseEvent event;
    event._position = {150, 75};
    editor.StartAndDisplayTarget(event);
    const ZelMathPointf eye = Camera().GetOrigin(),
                        point = Camera().GetTarget() + Camera().GetRightDirection() * (1 / Camera().GetZoom());
    const float distance = GetPixel(point).x - 100;
    event._position = {100, 125};
    editor.DriveRoll(event);
    editor.StopRoll(event);
    EXPECT_NEAR(GetPixel(point).x, 100, 0.1);
    EXPECT_NEAR(GetPixel(point).y, 75 + distance, 0.1);
    EXPECT_LT(Camera().GetOrigin().DistanceTo(eye), 1e-3 * Camera().GetFocus());
}

TEST_F(Navigation, RollsUntilThePointerComesIntoTheBall)
{
    static_cast<Zel3DViewpointEditor*>(viewer->Get3DViewpointEditor())->SetRotateAxis({}); // for other drags
    user.MoveTo(5, 75);
    user.Press(2);
    user.Press(1);
    user.MoveTo(5, 76);
    const struct {
        int x, y;
        bool isInside;
    } steps[] = {{5, 90, false}, {60, 95, false}, {70, 95, true}, {80, 90, true}}; // where each begins
    for (const auto& [x, y, isInside] : steps) {
        const zel::View3D before = Camera().GetView();
        user.MoveTo(x, y);
        const float turned = before.sight.AngleTo(Camera().GetSightDirection());
        EXPECT_EQ(turned > 1e-3f, isInside) << x;
        EXPECT_LT(turned, 0.3f) << x;
        EXPECT_GT(before.up.AngleTo(Camera().GetUpDirection()), 1e-3f) << x;
        EXPECT_EQ(Camera().GetFurtiveRepList()->Count(), 0) << "the ball is shown, and no axis";
    }
    user.Release(1);
    user.Release(2);
}

TEST_F(Navigation, DoesWhatWasChosenFromAMenuWithTheNextDrag)
{
    const ZelMathPointf target = Camera().GetTarget();
    const auto drag = [&] {
        user.MoveTo(100, 75);
        user.Press(1);
        user.MoveTo(130, 65);
    };
    user.MoveTo(100, 75);
    viewer->StartViewpointManipulation(ZelZoomViewpoint);
    viewer->StartViewpointManipulation(ZelPanViewpoint); // he has changed his mind
    drag();
    user.Release(1);
    EXPECT_NEAR(GetPixel(target).x, 130, 1);
    EXPECT_NEAR(GetPixel(target).y, 65, 1);
    EXPECT_EQ(viewer->GetManipulatedViewpointEditor(), nullptr);
    EXPECT_EQ(viewer->GetForegroundIndicator(), nullptr);
    drag();
    user.Release(1);
    EXPECT_NEAR(GetPixel(target).x, 130, 1); // once only

    Surroundings surroundings;
    viewer->SetCursorHandler(&surroundings);
    viewer->SetStatusBarHandler(&surroundings);
    viewer->StartViewpointManipulation(ZelExamineViewpoint);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Rotate);
    drag();
    EXPECT_TRUE(l_ZelSupport::IsDynamicMode());
    viewer->StopViewpointManipulation(); // called off in the middle
    EXPECT_EQ(CountMarkers(), 0);
    EXPECT_FALSE(Camera().IsAnimated());
    EXPECT_FALSE(l_ZelSupport::IsDynamicMode()) << "all windows draw finely again";
    EXPECT_FALSE(surroundings.hasHint);
    user.MoveTo(10, 10);
    user.Release(1);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Default);
    viewer->StartViewpointManipulation(ZelPanViewpoint);
    EXPECT_TRUE(surroundings.hasHint);
    viewer->StopViewpointManipulation(); // before it has begun
    EXPECT_FALSE(surroundings.hasHint);
    EXPECT_EQ(surroundings.cursor, ZelVizCursor::Default);

    // About an axis of the application's, else the vertical.
    const float height = Camera().GetSightDirection().z;
    const ZelMathDirectionf sight = Camera().GetSightDirection();
    viewer->StartViewpointManipulation(ZelTurnViewpointAboutAxis);
    drag();
    user.Release(1);
    EXPECT_GT(sight.AngleTo(Camera().GetSightDirection()), 0.1);
    EXPECT_NEAR(Camera().GetSightDirection().z, height, 1e-4);

    const ZelMathPointf eye = Camera().GetOrigin();
    viewer->StartViewpointManipulation(ZelTiltViewpoint);
    drag();
    user.Release(1);
    EXPECT_LT(Camera().GetOrigin().DistanceTo(eye), 1e-3 * Camera().GetFocus());
    EXPECT_GT(sight.AngleTo(Camera().GetSightDirection()), 0.01);

    const float focus = Camera().GetFocus();
    const ZelMathPointf middle = Camera().GetView().ToModel({115, 70}, viewer->GetSupport()->GetScreen(), focus);
    ZelSetViewpointAnimationMode(0);
    Camera().SetClippingMode(1); // so close that the eye and the near plane are one, but for rounding
    Camera().SetMinimumNear(1e-5f);
    Camera().SetClippingValue(1e-5f, 0);
    viewer->StartViewpointManipulation(ZelZoomIntoArea);
    drag(); // marks a rectangle with 3 twentieths of the width
    user.Release(1);
    desktop.Settle();
    ZelSetViewpointAnimationMode(1);
    Camera().SetClippingMode(0);
    EXPECT_NEAR(Camera().GetFocus() / focus, 0.15, 1e-3);
    EXPECT_NEAR(GetPixel(middle).x, 100, 1);
    EXPECT_NEAR(GetPixel(middle).y, 75, 1);

    for (const ViewpointManipulationType type : {ZelFlyViewpoint, ZelWalkViewpoint}) {
        const ZelMathPointf start = Camera().GetOrigin();
        viewer->StartViewpointManipulation(type);
        user.MoveTo(100, 75);
        user.Press(1);
        user.m_waits = false;
        user.MoveTo(130, 65);
        EXPECT_TRUE(desktop.RunUntil([&] { return Camera().GetOrigin().DistanceTo(start) > 0; })) << type;
        user.Release(1);
        user.m_waits = true;
        EXPECT_FALSE(Camera().IsAnimated()) << type;
        EXPECT_EQ(CountMarkers(), 0) << type;
    }
    viewer->SetCursorHandler(nullptr);
    viewer->SetStatusBarHandler(nullptr);

    auto* const indicator = new Zel3DIndicator(nullptr, "Of the application", Camera());
    viewer->SetForegroundIndicator(indicator);
    viewer->StartViewpointManipulation(ZelExamineViewpoint);
    indicator->Destroy(); // it won't be there again
    viewer->StopViewpointManipulation();
    EXPECT_EQ(viewer->GetForegroundIndicator(), nullptr);

    viewer->StartViewpointManipulation(ZelExamineViewpoint);
    drag();
    viewer = {};
    ZelCleaner::Flush();
}

TEST_F(Navigation, ZoomsIntoAreasWhoeverHearsThatTheViewRests)
{
    const float focus = Camera().GetFocus();
    viewer->StartViewpointManipulation(ZelZoomIntoArea);
    const ZelSubscription rests = ZelSubscribe(
        viewer.Get(), &Camera(), ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { viewer->StopViewpointManipulation(); },
        nullptr);
    user.MoveTo(100, 75);
    user.Press(1);
    user.MoveTo(130, 65);
    user.Release(1);
    viewer->AbortAllAnimations(1);
    EXPECT_NEAR(Camera().GetFocus() / focus, 0.15, 1e-3);
}

TEST_F(Navigation, EndsWellWhateverATextLeadsTo)
{
    struct : ZelVizStatusBarHandler {
        void ShowTemporaryText(ZelUnicodeString) override
        {
            if (--textsToGo == 0) act();
        }
        std::function<void()> act;
        int textsToGo = 0;
    } bar;
    viewer->SetStatusBarHandler(&bar);
    bar.act = [&] { viewer->StopViewpointManipulation(); };
    for (int texts = 1; bar.textsToGo <= 0; ++texts) {
        viewer->StartViewpointManipulation(ZelPanViewpoint);
        bar.textsToGo = texts;
        user.MoveTo(100, 75);
        user.Press(1);
        user.MoveTo(130, 65);
        user.Release(1);
        EXPECT_EQ(viewer->GetManipulatedViewpointEditor(), nullptr) << texts;
        EXPECT_FALSE(l_ZelSupport::IsDynamicMode()) << texts;
    }

    ZelViewpointEditor* const editor = viewer->Get3DViewpointEditor();
    const std::function<void()> acts[] = {[&] { viewer->SetViewpointEditor(nullptr); }, [&] { user.MoveTo(120, 85); }};
    for (const auto& act : acts) {
        bar.act = act;
        bar.textsToGo = 0;
        for (int texts = 1; bar.textsToGo <= 0; ++texts) {
            SCOPED_TRACE(testing::Message() << "act " << &act - acts << ", text " << texts);
            viewer->SetViewpointEditor(editor);
            bar.textsToGo = texts;
            user.MoveTo(100, 75);
            user.Press(2);
            user.Press(1); // the chord turns the view
            user.MoveTo(130, 65);
            user.Release(1);
            user.Release(2);
            EXPECT_FALSE(Camera().IsAnimated());
            EXPECT_FALSE(l_ZelSupport::IsDynamicMode());
        }
    }
    viewer->SetStatusBarHandler(nullptr);
}

// Listeners may let events through, or ask something: the button goes up before the drag has really begun.
TEST_F(Navigation, EndsDragsWhoseButtonGoesUpWhileTheyBegin)
{
    user.m_waits = false; // for a view that would fly on
    Surroundings surroundings;
    viewer->SetStatusBarHandler(&surroundings);
    unsigned int held = 0;
    const auto letGo = [&](const char*, void*, ZelNotification*, void*, ZelCallback) {
        if (held) user.Release(std::exchange(held, 0));
    };
    const auto drag = [&](unsigned int button, unsigned int chord) {
        user.MoveTo(100, 75);
        if (chord) user.Press(button);
        held = button;
        user.Press(chord ? chord : button);
        user.MoveTo(120, 85);
        user.MoveTo(130, 65);
        EXPECT_EQ(held, 0u);
        EXPECT_FALSE(surroundings.hasHint);
        EXPECT_FALSE(Camera().IsAnimated());
        EXPECT_FALSE(l_ZelSupport::IsDynamicMode());
        EXPECT_EQ(CountMarkers(), 0);
        if (chord) user.Release(chord);
    };
    const std::pair<ZelBaseUnknown*, const char*> events[] = {
        {viewer.Get(), ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION()},
        {&Camera(), ZelViewpoint::VIEWPOINT_ANIMATION_STARTED()}};
    for (const auto& [sender, event] : events) {
        const ZelSubscription begins = ZelSubscribe(viewer.Get(), sender, event, letGo, nullptr);
        for (int style : {ZelViz3DViewer::TurnAround, ZelViz3DViewer::Fly}) {
            SCOPED_TRACE(testing::Message() << event << " " << style);
            viewer->SetNavigationStyle(style);
            drag(2, 0);
            if (sender == &Camera()) drag(2, 1);
        }
        for (int type = ZelExamineViewpoint; type <= ZelWalkViewpoint; ++type) {
            if (type == ZelDefineViewpoint) continue; // the view stays until its end
            SCOPED_TRACE(testing::Message() << event << " from the menu: " << type);
            viewer->StartViewpointManipulation(ViewpointManipulationType(type));
            drag(1, 0);
            viewer->StopViewpointManipulation();
        }
    }
    viewer->SetStatusBarHandler(nullptr);
}

TEST_F(Navigation, EndsDragsWhoseButtonIsPressedAgainWhileTheyBegin)
{
    user.m_waits = false; // for a view that would fly on
    for (const auto mode : {ZelBasic3DViewpointEditor::Pan, ZelBasic3DViewpointEditor::DirectFly}) {
        const auto editor = ZelRef<ZelViewpointEditor>::Take(new ZelBasic3DViewpointEditor("Own", Camera(), mode));
        viewer->SetViewpointEditor(editor.Get());
        bool isAsking = true;
        const ZelSubscription starts = ZelSubscribe(
            viewer.Get(), &Camera(), ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(),
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) {
                if (!std::exchange(isAsking, false)) return;
                user.Release(2);
                user.Press(2);
            },
            nullptr);
        user.MoveTo(100, 75);
        user.Press(2);
        user.MoveTo(120, 85);
        user.Release(2);
        EXPECT_FALSE(isAsking);
        EXPECT_FALSE(Camera().IsAnimated()) << mode;
        EXPECT_FALSE(l_ZelSupport::IsDynamicMode()) << mode;
    }
}

// Else it would count as a click, which sends the view elsewhere.
TEST_F(Navigation, StaysWhereItIsWhenADragIsCalledOffAtOnce)
{
    const ZelMathPointf eye = Camera().GetOrigin();
    for (const bool ends : {false, true}) {
        using Editor = ZelBasic3DViewpointEditor;
        auto editor = ZelRef<ZelViewpointEditor>::Take(new Editor("Own", Camera(), Editor::Fly));
        viewer->SetViewpointEditor(editor.Get());
        const ZelSubscription begins = ZelSubscribe(
            viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_MANIPULATION(),
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) {
                ends ? void(editor = {}) : void(viewer->SetViewpointEditor(nullptr));
            },
            nullptr);
        user.MoveTo(100, 75);
        user.Press(2);
        user.Release(2);
        viewer->AbortAllAnimations(1);
        EXPECT_EQ(Camera().GetOrigin(), eye) << ends;
    }
}

TEST_F(Navigation, EndsADragOfAnEditorThatAsksTheUserFirst)
{
    struct Asking : ZelBasic3DViewpointEditor {
        Asking(Zel3DViewpoint& viewpoint, User& u) : ZelBasic3DViewpointEditor("Asking", viewpoint, Pan), user(u) {}
        void BeginManipulate(ZelNotification* event) override
        {
            user.Release(2);
            ZelBasic3DViewpointEditor::BeginManipulate(event);
        }
        User& user;
    };
    const auto editor = ZelRef<Asking>::Take(new Asking(Camera(), user));
    viewer->SetViewpointEditor(editor.Get());
    user.MoveTo(100, 75);
    user.Press(2);
    EXPECT_FALSE(Camera().IsAnimated());
    EXPECT_FALSE(l_ZelSupport::IsDynamicMode());
}

// Another editor ends the drag of the one before, and who hears of that may end either one.
TEST_F(Navigation, ChangesEditorsWhicheverEndsMeanwhile)
{
    using Editor = ZelBasic3DViewpointEditor;
    ZelRef<ZelViewpointEditor> before, next;
    for (ZelRef<ZelViewpointEditor>* const ending : {&before, &next}) {
        for (auto* const editor : {&before, &next})
            *editor = ZelRef<ZelViewpointEditor>::Take(new Editor("Own", Camera(), Editor::Pan));
        viewer->SetViewpointEditor(before.Get());
        user.MoveTo(100, 75);
        user.Press(2);
        user.MoveTo(120, 85);
        const ZelSubscription ends = ZelSubscribe(
            viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(),
            [&](const char*, void*, ZelNotification*, void*, ZelCallback) { *ending = {}; }, nullptr);
        const ZelViewpointEditor* const answer = viewer->SetViewpointEditor(next.Get());
        EXPECT_EQ(answer, before.Get());
        EXPECT_EQ(viewer->GetMouseDevice()->GetViewpointEditor(), next.Get());
        user.Release(2);
    }

    next = ZelRef<ZelViewpointEditor>::Take(new Editor("Own", Camera(), Editor::Pan));
    viewer->SetViewpointEditor(next.Get());
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    user.Press(2);
    user.MoveTo(100, 75);
    const ZelSubscription ends = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { next = {}; }, nullptr);
    viewer->RestoreLastMainViewpoint();
    EXPECT_FALSE(next);
    EXPECT_EQ(viewer->GetMouseDevice()->GetViewpointEditor(), nullptr);
}

TEST_F(Navigation, LosesItsEditorToWhoeverHearsThatTheViewRests)
{
    using Solid = ZelBasic3DViewpointEditor;
    using Flat = Zel2DViewpointEditor;
    ZelRef<ZelViewpointEditor> editor;
    const auto end = [&](const char*, void*, ZelNotification*, void*, ZelCallback) { editor = {}; };
    const ZelSubscription rests[] = {
        ZelSubscribe(viewer.Get(), &Camera(), ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(), end, nullptr),
        ZelSubscribe(viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_END_VIEWPOINT_MANIPULATION(), end, nullptr)};
    const auto use = [&](auto* own) {
        editor = ZelRef<ZelViewpointEditor>::Take(own);
        viewer->SetViewpointEditor(own);
        user.MoveTo(100, 75);
        return own;
    };
    const auto drag = [&](auto* own) {
        use(own);
        user.Press(2);
        user.MoveTo(120, 85);
        return own;
    };
    drag(new Solid("Own", Camera(), Solid::Pan))->SetMode(Solid::Zoom);
    EXPECT_FALSE(editor);
    user.Release(2);
    drag(new Solid("Own", Camera(), Solid::Pan))->SetVizViewer(nullptr);
    EXPECT_FALSE(editor);
    user.Release(2);

    user.m_waits = false; // it flies on
    auto* const flying = use(new Solid("Own", Camera(), Solid::Fly));
    ZelMathVectorf way(0, 0, 1), turn;
    flying->SpaceMove(way, turn);
    way = {};
    flying->SpaceMove(way, turn);
    EXPECT_FALSE(editor);

    Zel2DViewpoint& drawing = *viewer->GetMain2DViewpoint();
    viewer->SetMainViewpoint(&drawing);
    drag(new Flat("Own", drawing, Flat::Pan))->SetMode(Flat::Zoom);
    EXPECT_FALSE(editor);
}

// The application's own editors go on in another mode under the held button, and start flights without a drag.
TEST_F(Navigation, LetsOwnEditorsGoOnInAnotherMode)
{
    struct Own : ZelBasic3DViewpointEditor {
        explicit Own(Zel3DViewpoint& viewpoint) : ZelBasic3DViewpointEditor("Own", viewpoint, Pan)
        {
            _actions[ChordHook].start = &Own::Switch;
        }
        void Switch(ZelMouseEvent&) { SetMode(FullExamine); }
    };
    const auto editor = ZelRef<Own>::Take(new Own(Camera()));
    viewer->SetViewpointEditor(editor.Get());
    user.MoveTo(100, 75);
    user.Press(2);
    user.MoveTo(110, 75);
    user.Press(1);
    const ZelMathPointf before = Camera().GetOrigin();
    user.MoveTo(120, 95);
    user.MoveTo(130, 115);
    EXPECT_GT(Camera().GetOrigin().DistanceTo(before), 1);
    user.Release(1);
    user.Release(2);
    EXPECT_FALSE(Camera().IsAnimated());
    EXPECT_FALSE(l_ZelSupport::IsDynamicMode());

    ZelMouseEvent event;
    event._position = {100, 75};
    editor->StartDirectFly(event);
    EXPECT_TRUE(editor->IsFlying());
    editor->StopDirectFly(event);
}

// What was chosen from the menu, and not done, leaves no trace when a command takes the clicks, or another view.
TEST_F(Navigation, GivesWayToWhoeverTakesTheFront)
{
    const auto father = ZelRef<Father>::Take(new Father);
    const auto take = [&](const char* name) {
        auto* const indicator = new Zel3DIndicator(father.Get(), name, Camera());
        return std::pair(indicator, viewer->SetForegroundIndicator(indicator));
    };
    const auto giveBack = [&](const std::pair<Zel3DIndicator*, ZelIndicator*>& taken) {
        viewer->SetForegroundIndicator(taken.second);
        taken.first->Destroy();
        ZelCleaner::Flush();
    };
    const auto click = [&] {
        user.MoveTo(100, 75);
        user.Press(1);
        user.Release(1);
        user.MoveTo(50, 50);
        return father->Take().find(".Activate ") != std::string::npos;
    };
    const auto pan = [&] {
        viewer->StartViewpointManipulation(ZelPanViewpoint);
        user.MoveTo(100, 75);
        user.Press(1);
        user.MoveTo(130, 65);
        user.Release(1);
    };
    viewer->StartViewpointManipulation(ZelPanViewpoint);
    const auto first = take("first");
    EXPECT_EQ(first.second, nullptr);
    EXPECT_EQ(viewer->GetManipulatedViewpointEditor(), nullptr);
    EXPECT_TRUE(click());
    pan();
    EXPECT_TRUE(click());
    viewer->StartViewpointManipulation(ZelZoomViewpoint);
    giveBack(first);
    EXPECT_FALSE(click());

    const auto second = take("second");
    pan();
    EXPECT_TRUE(click());
    giveBack(second);
    EXPECT_FALSE(click());
    EXPECT_EQ(viewer->GetForegroundIndicator(), nullptr);

    viewer->StartViewpointManipulation(ZelPanViewpoint);
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    const ZelMathPointf eye = Camera().GetOrigin();
    user.MoveTo(100, 75);
    user.Press(1);
    user.MoveTo(130, 65);
    user.Release(1);
    EXPECT_EQ(Camera().GetOrigin(), eye);
}

// The application starts the motion anew after each drag.
TEST_F(Navigation, EndsMotionsThatStayChosenWhenAnotherViewComesInTheMiddleOfADrag)
{
    struct Sticky : ZelEventSubscriber {
        explicit Sticky(ZelViz3DViewer& viewer) : m_viewer(viewer)
        {
            m_subscription =
                AddCallback(&viewer, ZelViz3DViewer::NAVIGATION_VIEWPOINT_ACTION_ENDED(), &Sticky::StartAnew);
        }
        void StartAnew(const char*, void*, ZelNotification*, void*, ZelCallback)
        {
            m_viewer.StartViewpointManipulation(ZelPanViewpoint);
        }
        ZelViz3DViewer& m_viewer;
        ZelSubscription m_subscription;
    } sticky(*viewer);
    viewer->StartViewpointManipulation(ZelPanViewpoint);
    const auto drag = [&](bool endsInTheMiddle) {
        user.MoveTo(100, 75);
        user.Press(1);
        user.MoveTo(130, 65);
        if (endsInTheMiddle) viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
        user.Release(1);
    };
    drag(false);
    EXPECT_NE(viewer->GetManipulatedViewpointEditor(), nullptr);
    drag(true);
    EXPECT_EQ(viewer->GetManipulatedViewpointEditor(), nullptr);
    const ZelMathPointf eye = Camera().GetOrigin();
    drag(false);
    EXPECT_EQ(Camera().GetOrigin(), eye);
}

TEST_F(Navigation, KeepsTheVerticalThroughWalks)
{
    const ZelMathDirectionf vertical(0, 0, 1), other(0, 1, 0);
    for (const ZelViewpointGravityMode mode : {ZelNoGravity, ZelGravityAtOnce}) {
        SCOPED_TRACE(mode);
        Camera().SetGravityMode(mode);
        Camera().SetGravityDirection(vertical);
        Camera().Set({300, 0, 80}, ZelMathDirectionf(-1, 0, -0.2f), vertical);
        viewer->StartViewpointManipulation(ZelWalkViewpoint);
        const ZelMathDirectionf &up = Camera().GetUpDirection(), &walked = Camera().GetGravityDirection();
        EXPECT_EQ(walked, mode == ZelNoGravity ? up : vertical);
        viewer->StopViewpointManipulation();
        EXPECT_EQ(Camera().GetGravityDirection(), vertical);

        viewer->SetNavigationStyle(ZelViz3DViewer::Walk);
        viewer->StartViewpointManipulation(ZelWalkViewpoint);
        viewer->SetGround(other, {1, 0, 0});
        EXPECT_EQ(viewer->GetVertical(), other);
        viewer->StopViewpointManipulation();
        viewer->SetNavigationStyle(ZelViz3DViewer::TurnAround);
        EXPECT_EQ(viewer->GetVertical(), other);
        EXPECT_EQ(Camera().GetGravityDirection(), other);
    }
}

// At rest and in the midst of a drag.
TEST_F(Navigation, GoesWhereArrowsPoint)
{
    constexpr std::tuple<KeySym, float, float> arrows[] = {
        {XK_Left, -1, 0}, {XK_Right, 1, 0}, {XK_Up, 0, -1}, {XK_Down, 0, 1}};
    const auto strike = [&](unsigned int modifiers = 0) {
        for (const auto& [key, x, y] : arrows) {
            const ZelMathPointf front =
                Camera().GetTarget() - 0.2f * Camera().GetFocus() * Camera().GetSightDirection();
            const ZelMathPoint2Df before = GetPixel(front);
            user.Strike(key, modifiers);
            const ZelMathPoint2Df after = GetPixel(front);
            EXPECT_GT((after.x - before.x) * x + (after.y - before.y) * y, 1) << key << ' ' << modifiers;
        }
    };
    strike(ControlMask);
    strike(ShiftMask);
    user.MoveTo(100, 75);
    user.Press(2);
    user.MoveTo(110, 75);
    strike();
    user.Press(1);
    user.MoveTo(120, 75);
    strike();
    user.Release(1);
    user.Release(2);
}

TEST_F(Navigation, MovesDrawings)
{
    Zel2DViewpoint& drawing = *viewer->GetMain2DViewpoint();
    viewer->SetMainViewpoint(&drawing);
    const ZelGraphicWindow& window = *viewer->GetSupport();
    const auto getPixel = [&](float x, float y) {
        ZelMathPoint2Df pixel;
        drawing.ComputePixelFromModel(x, y, pixel.x, pixel.y, window.GetWidth(), window.GetHeight(),
                                      window.GetPixelDensity(), window.GetPixelAspect());
        return pixel;
    };
    const auto expectAt = [&](float x, float y) {
        EXPECT_NEAR(getPixel(0, 0).x, x, 0.1);
        EXPECT_NEAR(getPixel(0, 0).y, y, 0.1);
    };
    expectAt(100, 75);
    user.MoveTo(50, 50);
    user.Press(2);
    user.MoveTo(60, 45);
    user.MoveTo(70, 55);
    expectAt(120, 80);
    user.Strike(XK_Left); // by a quarter of the window's height
    user.MoveTo(70, 56);
    expectAt(82.5f, 81);
    user.Strike(XK_Right);
    user.MoveTo(70, 55);
    expectAt(120, 80);
    user.Press(1);
    user.MoveTo(70, 65);
    user.MoveTo(70, 155); // the first motion starts from where it is
    EXPECT_NEAR(drawing.GetZoom(), 0.5, 0.05);
    user.Strike(XK_Up);
    EXPECT_NEAR(drawing.GetZoom(), 1, 0.1);
    user.Strike(XK_Down);
    EXPECT_NEAR(drawing.GetZoom(), 0.5, 0.05);
    user.Release(1);
    user.Release(2);

    const ZelMathPoint2Df clicked = getPixel(0, 0);
    user.MoveTo(int(clicked.x + 0.5f), int(clicked.y + 0.5f));
    user.Press(2);
    user.Release(2);
    EXPECT_NEAR(getPixel(0, 0).x, 100, 1);
    EXPECT_NEAR(getPixel(0, 0).y, 75, 1);

    const float zoom = drawing.GetZoom();
    user.Hold(ShiftMask);
    user.MoveTo(120, 90);
    user.Press(2);
    user.MoveTo(80, 60); // a fifth of the window
    user.Release(2);
    user.Hold(0);
    EXPECT_NEAR(drawing.GetZoom() / zoom, 5, 0.01);
    EXPECT_EQ(drawing.GetFurtiveRepList()->Count(), 0);
    user.Strike(XK_Prior, ControlMask);
    EXPECT_NEAR(drawing.GetZoom() / zoom, 5.5, 0.01);
}

TEST_F(Navigation, GoesWhereTheWheelWantsToGo)
{
    const ZelMathPointf target = Camera().GetTarget();
    const float focus = Camera().GetFocus();
    user.MoveTo(100, 75);
    user.TurnWheel(1);
    EXPECT_EQ(Camera().GetFocus(), focus); // that scrolls the drawing

    const float zoom = viewer->GetMain2DViewpoint()->GetZoom();
    user.Hold(ControlMask); // since the last motion
    user.TurnWheel(1);
    EXPECT_GT(viewer->GetMain2DViewpoint()->GetZoom(), zoom);
    user.Hold(0);

    setenv("Zel_Phase2_Local_Transfo", "1", 1);
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    user.TurnWheel(1);
    EXPECT_EQ(Camera().GetFocus(), focus) << "the user works on the drawing";
    viewer->SetMainViewpoint(viewer->GetMain3DViewpoint());
    user.TurnWheel(1);
    user.TurnWheel(1);
    EXPECT_NEAR(Camera().GetFocus(), focus / 2, 1e-3 * focus);
    EXPECT_LT(Camera().GetTarget().DistanceTo(target), 1e-3 * focus);
    user.TurnWheel(-1);
    user.TurnWheel(-1);
    EXPECT_NEAR(Camera().GetFocus(), focus, 1e-3 * focus);
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
        Camera().SetProjectionType(type);
        const ZelMathPointf under = Camera().GetView().ToModel({150, 30}, viewer->GetSupport()->GetScreen(), focus);
        user.MoveTo(150, 30);
        user.TurnWheel(2);
        EXPECT_NEAR(GetPixel(under).x, 150, 0.5) << type;
        EXPECT_NEAR(GetPixel(under).y, 30, 0.5) << type;
    }

    // Up to the part under the pointer, wherever the target has been, and no further.
    Camera().SetProjectionType(ZelPerspective);
    Camera().Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
    auto* const part = new Zel3DCuboidRep({-500, -500, -1}, {1000, 0, 0}, {0, 1000, 0}, {0, 0, 1}, 1);
    viewer->AddRep(part);
    for (const float before : {10.0f, 1000.0f}) {
        Camera().SetOrigin({0, 0, 100});
        Camera().SetFocus(before);
        user.MoveTo(140, 40);
        const ZelMathPointf under = Camera().GetView().ToModel({140, 40}, viewer->GetSupport()->GetScreen(), 100);
        user.TurnWheel(16);
        EXPECT_GT(Camera().GetOrigin().z, 0) << before;
        EXPECT_LT(Camera().GetOrigin().z, 1) << before;
        EXPECT_NEAR(GetPixel(under).x, 140, 1) << before;
        EXPECT_NEAR(GetPixel(under).y, 40, 1) << before;
    }

    // Parallel views turn about it, too, and show it in perspective.
    Camera().SetProjectionType(ZelParallel);
    for (const float eye : {100.0f, -100.0f}) { // which may lie behind what it shows
        Camera().SetOrigin({0, 0, eye});
        Camera().SetFocus(10);
        const ZelMathPointf under = Camera().GetView().ToModel({140, 40}, viewer->GetSupport()->GetScreen(), eye);
        user.TurnWheel(1);
        EXPECT_NEAR(Camera().GetTarget().z, 0, 1e-3) << eye;
        EXPECT_NEAR(GetPixel(under).x, 140, 0.5) << eye;
        EXPECT_NEAR(GetPixel(under).y, 40, 0.5) << eye;
    }
    unsetenv("Zel_Phase2_Local_Transfo");

    setenv("Zel_Phase2_Local_Transfo_2", "1", 1);
    Camera().SetProjectionType(ZelParallel);
    const float scale = Camera().GetZoom();
    user.TurnWheel(1);
    EXPECT_NEAR(Camera().GetZoom() / scale, 1 / 0.9, 1e-3);
    user.TurnWheel(-1);
    EXPECT_NEAR(Camera().GetZoom() / scale, 1.01, 0.02);
    unsetenv("Zel_Phase2_Local_Transfo_2");
    viewer = {};
    part->Destroy();
}

TEST_F(Navigation, DefinesAViewpointWithOneDrag)
{
    auto* part = new Zel3DCuboidRep({10, 20, 30}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    viewer->AddRep(part);
    viewer->Reframe();
    const ZelMathPointf eye = Camera().GetOrigin();
    user.Hold(ShiftMask);
    user.MoveTo(100, 75);
    user.Press(2);
    user.MoveTo(110, 75);
    user.MoveTo(130, 75);
    EXPECT_EQ(CountMarkers(), 2); // the cross, and the new camera
    EXPECT_EQ(Camera().GetOrigin(), eye);
    ZelSetViewpointAnimationMode(0);
    user.Release(2);
    user.Hold(0);
    while (Camera().GetOrigin() == eye) desktop.RunFor(10); // until the frame that brings it there
    ZelSetViewpointAnimationMode(1);
    EXPECT_EQ(CountMarkers(), 0);
    const float before = Camera().GetTarget().DistanceTo(eye);
    EXPECT_NEAR(Camera().GetFocus(), 0.3f * before, 0.01f * before); // three tenths of the picture fill it

    // A second button turns the new camera.
    const zel::View3D first = Camera().GetView();
    user.Hold(ShiftMask);
    user.MoveTo(100, 75);
    user.Press(2);
    user.MoveTo(110, 75);
    user.MoveTo(130, 75);
    user.Press(1);
    user.MoveTo(150, 95);
    user.MoveTo(160, 95);
    user.Release(1);
    user.MoveTo(140, 75); // and from here on the picture grows again
    ZelSetViewpointAnimationMode(0);
    user.Release(2);
    user.Hold(0);
    EXPECT_TRUE(desktop.RunUntil([&] { return first.sight.AngleTo(Camera().GetSightDirection()) > 0.1; }));
    ZelSetViewpointAnimationMode(1);
    EXPECT_LT(Camera().GetTarget().DistanceTo(first.GetTarget()), 1e-3f * first.focus);
    EXPECT_NEAR(Camera().GetFocus() / first.focus, 0.4, 0.05);
    viewer->RemoveRep(part);
    part->Destroy();
}

} // namespace
