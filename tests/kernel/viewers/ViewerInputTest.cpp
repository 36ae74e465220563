// What a user does in the window of a viewer, and what the reps and the view make of it.
#include "kernel/interaction/ZelIndicator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "tests/support/User.h" // X after the others: it defines common words

#include <X11/keysym.h>

namespace {

class Father : public ZelCommand { // writes down what its manipulators tell, by their names
public:
    void AnalyseNotification(ZelCommand* from, ZelNotification* n) override
    {
        log += std::string(from->GetName()) + "." + std::string(n->IsA()).substr(3) + " ";
    }
    std::string Take() { return std::exchange(log, {}); }
    std::string log;
};

class ViewerInput : public testing::Test {
protected:
    ViewerInput()
    {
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

    user.MoveTo(100, 75);
    ZelMouseDevice& mouse = *viewer->GetMouseDevice();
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

// Hears keys, and counts drags.
class Editor : public Zel3DViewpointEditor {
public:
    explicit Editor(ZelViewpoint* viewpoint) : Zel3DViewpointEditor("Editor", viewpoint) {}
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

TEST_F(ViewerInput, FollowsTheMainViewpoint)
{
    user.MoveTo(20, 20);
    ZelManipulator* background = viewer->GetMouseDevice()->GetPointedManip();
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    EXPECT_NE(viewer->GetMouseDevice()->GetPointedManip(), background);
    const ZelManipulator* own = viewer->GetDefaultBackgroundIndicator();
    EXPECT_EQ(viewer->GetMouseDevice()->GetPointedManip(), own);
}

} // namespace
