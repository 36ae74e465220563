// Traps drawn with a pointer that the test moves, alone and through the indicator of a viewer.
#include "kernel/images/ZelPixelImage.h"
#include "kernel/interaction/Zel3DIndicator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/selection/ZelVizSelectionTrapManager.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <gtest/gtest.h>

#include <array>
#include <string>

#include "tests/support/User.h" // X after the others: it defines common words

namespace {

using Trap = ZelVizSelectionTrapManager;

class Pointer { // one button of the mouse, in a viewer
public:
    explicit Pointer(ZelVizViewer& viewer) { m_event.SetVizViewer(&viewer); }
    ZelViewerEvent* At(float x, float y)
    {
        m_mouse._position = {x, y};
        return &m_event;
    }

private:
    ZelMouseEvent m_mouse;
    ZelViewerEvent m_event{&m_mouse, nullptr};
};

class Listener : public ZelEventSubscriber {
public:
    void Completed(const char*, void*, ZelNotification* notification, void*, ZelCallback)
    {
        const auto& event = static_cast<ZelVizSelectionTrapDefinitionEvent&>(*notification);
        points += '|';
        for (int i = 0; i < 2 * event.GetNbControlPoints(); ++i)
            points += std::to_string(int(event.GetControlPoints()[i])) + (i % 2 ? " " : ",");
        if (toRelease) toRelease->Release();
    }
    std::string points;
    Trap* toRelease = nullptr;
};

class SelectionTraps : public testing::Test {
protected:
    SelectionTraps()
    {
        viewer->SetLocalTransformation(1);
        viewer->Create(desktop.area);
        desktop.Settle();
    }
    ~SelectionTraps() override
    {
        viewer = {};
        ZelCleaner::Flush();
    }
    Trap* Make(unsigned int style)
    {
        Trap* const trap = Trap::CreateSelectionTrapManager(style);
        listener.AddCallback(trap, Trap::TRAP_COMPLETED(), &Listener::Completed);
        return trap;
    }
    void Press(Trap& trap, float x, float y)
    {
        trap.Activate(viewer.Get(), pointer.At(x, y));
        trap.BeginManipulate(pointer.At(x, y));
    }
    std::string TakePoints() { return std::exchange(listener.points, ""); }

    Desktop desktop;
    ZelRef<ZelViz3DViewer> viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 200, 100, 0));
    Pointer pointer{*viewer};
    Listener listener;
};

TEST_F(SelectionTraps, ARectangleStaysInTheViewpointWhereItBegan)
{
    EXPECT_EQ(Trap::CreateSelectionTrapManager(0), nullptr);
    Zel3DViewpointEditor editor("Editor", *viewer->GetMain3DViewpoint());
    viewer->SetViewpointEditor(&editor);
    editor.SetTransformationsEventsLocks(ZelZoomLocked);
    viewer->GetMain3DViewpoint()->SetStretchRectangle({10, 10, 100, 80}); // from the bottom
    const auto trap = ZelRef<Trap>::Take(Make(Trap::Rectangular));

    Press(*trap, 20, 30);
    EXPECT_EQ(editor.GetTransformationsEventsLocks(), ZelZoomLocked | ZelRotationLocked | ZelTranslationLocked);
    trap->Manipulate(pointer.At(50, 60));
    trap->EndManipulate(pointer.At(190, 5));
    EXPECT_EQ(TakePoints(), "|20,30 110,10 ");
    EXPECT_EQ(editor.GetTransformationsEventsLocks(), ZelZoomLocked);

    Press(*trap, 20, 30); // a click
    trap->EndManipulate(pointer.At(20, 30));
    EXPECT_EQ(TakePoints(), "|20,30 ");

    auto* const inset = new Zel3DViewpoint; // in front of the other one
    viewer->AddViewpoint(inset, ZelForegroundPlacement);
    inset->SetStretchRectangle({40, 40, 30, 30});
    Press(*trap, 50, 50);
    trap->Manipulate(pointer.At(45, 45));
    trap->EndManipulate(pointer.At(12, 12));
    EXPECT_EQ(TakePoints(), "|50,50 40,30 ");
    viewer->SetViewpointEditor(nullptr);
}

// Drawn only after each frame, they would flicker over a scene that moves.
TEST_F(SelectionTraps, ShowInEachFrameUntilTheyEnd)
{
    constexpr unsigned none = 150;
    const auto findLine = [](ZelPixelImage* picture) { // in the middle row, from the left
        const auto owner = ZelRef<ZelPixelImage>::Take(picture);
        const auto getColor = [&](unsigned x) {
            std::array<unsigned, 4> color{};
            picture->GetColorAtPixel(x, 50, &color[0], &color[1], &color[2], &color[3]);
            return color;
        };
        unsigned x = 1;
        while (x < none && getColor(x) == getColor(0)) ++x;
        return x;
    };
    const auto drawFrame = [&] { return viewer->GrabPixelImage(0, 0, 200, 100, nullptr); };
    const auto lookAtWindow = [&] { return viewer->GetSupport()->GrabPixelImage(0, 0, 200, 100, nullptr, 0); };

    auto trap = ZelRef<Trap>::Take(Make(Trap::Rectangular));
    for (int turns = 0; turns < 4; ++turns) { // the button goes up before, while and after a frame is made
        Press(*trap, 20, 30);
        trap->Manipulate(pointer.At(140, 80));
        EXPECT_NEAR(findLine(drawFrame()), 20, 1);
        viewer->Draw();
        for (int i = 0; i < turns; ++i) {
            XSync(desktop.display, False);
            if (XtAppPending(desktop.app)) XtAppProcessEvent(desktop.app, XtIMAll);
        }
        trap->EndManipulate(pointer.At(140, 80));
        desktop.Settle();
        EXPECT_EQ(findLine(lookAtWindow()), none) << turns;
    }

    Zel3DViewpoint& view = *viewer->GetMain3DViewpoint();
    view.SetProjectionType(ZelParallel);
    trap = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    Press(*trap, 20, 20);
    Press(*trap, 20, 80);
    ZelMathPointf from, to, behind;
    viewer->GetViewpointCoordinatesFromPixel(from, behind, view, 20, 50);
    viewer->GetViewpointCoordinatesFromPixel(to, behind, view, 60, 50);
    desktop.Settle();
    viewer->LockDrawRequest(1);
    view.SetOrigin(view.GetOrigin() + (from - to));
    EXPECT_NEAR(findLine(lookAtWindow()), 20, 1) << "it moves with the scene, not before";
    viewer->LockDrawRequest(0);
    EXPECT_NEAR(findLine(drawFrame()), 60, 1);
}

// The user gives one polygon up for another, while the application changes editors.
TEST_F(SelectionTraps, LeaveTheViewFreeInWhateverOrderTheyEnd)
{
    const auto isFree = [](const ZelViewpointEditor& editor) { return editor.GetTransformationsEventsLocks() == 0; };
    Zel3DViewpointEditor editor("Editor", *viewer->GetMain3DViewpoint());
    auto other = ZelRef<Zel3DViewpointEditor>::Take(new Zel3DViewpointEditor("Other", *viewer->GetMain3DViewpoint()));
    ZelViewpointEditor* const former = viewer->SetViewpointEditor(&editor);
    auto first = ZelRef<Trap>::Take(Make(Trap::Polygonal)), second = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    Press(*first, 20, 20);
    Press(*second, 30, 30);
    first = {};
    EXPECT_FALSE(isFree(editor));
    second = {};
    EXPECT_TRUE(isFree(editor));

    first = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    Press(*first, 20, 20);
    viewer->SetViewpointEditor(other.Get());
    Press(*first, 30, 20);
    EXPECT_FALSE(isFree(*other));
    first = {};
    EXPECT_TRUE(isFree(editor));
    EXPECT_TRUE(isFree(*other));

    first = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    Press(*first, 20, 20);
    viewer->SetViewpointEditor(former);
    other = {};
    first = {};
}

TEST_F(SelectionTraps, OutliveTheEditorsThatTheyLock)
{
    Zel2DViewpoint& drawing = *viewer->GetMain2DViewpoint();
    auto flat = ZelRef<Zel2DViewpointEditor>::Take(new Zel2DViewpointEditor("2D", drawing, Zel2DViewpointEditor::Pan));
    auto solid = ZelRef<Zel3DViewpointEditor>::Take(new Zel3DViewpointEditor("3D", *viewer->GetMain3DViewpoint()));
    viewer->SetViewpointEditor(&drawing, flat.Get());
    viewer->SetViewpointEditor(flat.Get());
    viewer->SetViewpointEditor(solid.Get());
    const ZelSubscription locked = ZelSubscribe(
        viewer.Get(), viewer.Get(), ZelVizViewer::VIEWER_TRANSFO_MODE_CHANGED(),
        [&](const char*, void*, ZelNotification*, void*, ZelCallback) { flat = {}, solid = {}; }, nullptr);
    const auto trap = ZelRef<Trap>::Take(Make(Trap::Rectangular));
    Press(*trap, 20, 20);
    EXPECT_FALSE(solid);
}

TEST_F(SelectionTraps, AFreeHandWayHasPointsWhereItLeavesThePickWindow)
{
    const auto size = float(viewer->GetPickWindowSize());
    const auto trap = ZelRef<Trap>::Take(Make(Trap::FreeHand));
    Press(*trap, 10, 10);
    for (int i = 1; i <= 6; ++i) trap->Manipulate(pointer.At(10 + float(i) * size * 0.6f, 10));
    trap->EndManipulate(pointer.At(10 + 6.1f * size * 0.6f, 10));
    const std::string at[] = {std::to_string(int(10 + 1.2f * size)), std::to_string(int(10 + 2.4f * size)),
                              std::to_string(int(10 + 3.6f * size))};
    EXPECT_EQ(TakePoints(), "|10,10 " + at[0] + ",10 " + at[1] + ",10 " + at[2] + ",10 ");
}

TEST_F(SelectionTraps, APolygonTakesNoCornerThatCrossesItsSides)
{
    const auto trap = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    const auto press = [&](float x, float y) {
        trap->Move(pointer.At(x, y));
        Press(*trap, x, y);
    };
    EXPECT_EQ(trap->Move(pointer.At(1, 1)), S_OK);
    press(20, 20);
    press(80, 20);
    EXPECT_EQ(trap->Edit(pointer.At(80, 20)), E_FAIL);
    EXPECT_EQ(TakePoints(), "") << "two corners are no polygon";
    press(80, 80);
    press(81, 79); // on the corner before
    press(50, 5);  // across the first side
    press(20, 80);
    trap->Edit(pointer.At(20, 80));
    EXPECT_EQ(TakePoints(), "|20,80 80,80 80,20 20,20 ") << "from the bottom";

    press(20, 20);
    press(80, 20);
    press(80, 80);
    trap->Edit(pointer.At(120, 50)); // the way back would cross
    EXPECT_EQ(TakePoints(), "");
    EXPECT_EQ(trap->Move(pointer.At(1, 1)), S_OK) << "ended all the same";
}

TEST_F(SelectionTraps, APolygonStaysInItsPaneAndEndsWithIt)
{
    auto* const pane = new Zel3DViewpoint;
    viewer->AddViewpoint(pane, ZelForegroundPlacement);
    pane->SetStretchRectangle({10, 10, 100, 80}); // from the bottom
    const auto trap = ZelRef<Trap>::Take(Make(Trap::Polygonal));
    const auto press = [&](float x, float y) {
        trap->Move(pointer.At(x, y));
        Press(*trap, x, y);
    };
    press(20, 30);
    press(190, 30);
    press(190, 99);
    trap->Edit(pointer.At(20, 99));
    EXPECT_EQ(TakePoints(), "|20,70 110,70 110,10 20,10 ");

    press(20, 30);
    press(60, 30);
    viewer->RemoveViewpoint(pane);
    pane->Release();
    desktop.Settle();
    EXPECT_EQ(trap->Move(pointer.At(60, 60)), S_OK);
    EXPECT_EQ(TakePoints(), "");
}

TEST_F(SelectionTraps, TellNothingOnceTheyAreGivenUp)
{
    for (const unsigned int style : {Trap::Rectangular, Trap::FreeHand}) {
        const auto trap = ZelRef<Trap>::Take(Make(style));
        Press(*trap, 10, 10);
        trap->Manipulate(pointer.At(50, 50));
        trap->TerminateTrap(false);
        trap->EndManipulate(pointer.At(50, 50)); // the button has been held
        EXPECT_EQ(TakePoints(), "") << style;
    }
}

TEST_F(SelectionTraps, EndWithTheirViewerOrInsideTheirEvent)
{
    Trap* const released = Make(Trap::Rectangular);
    listener.toRelease = released;
    Press(*released, 1, 1);
    released->EndManipulate(pointer.At(1, 1));
    EXPECT_EQ(TakePoints(), "|1,1 ");

    for (const unsigned int style : {Trap::Rectangular, Trap::Polygonal, Trap::FreeHand}) {
        const auto other = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Other", 200, 100, 0));
        const auto trap = ZelRef<Trap>::Take(Trap::CreateSelectionTrapManager(style));
        auto brief = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Brief", 200, 100, 0));
        {
            Pointer inside(*brief);
            trap->Activate(brief.Get(), inside.At(5, 5));
            trap->BeginManipulate(inside.At(5, 5));
            trap->Manipulate(inside.At(50, 50));
        }
        brief = {};
        EXPECT_EQ(trap->EraseTrap(), E_FAIL);
        trap->Activate(other.Get(), pointer.At(1, 1));
    }
}

// --- Multi-selection ---

class Father : public ZelCommand {
public:
    Father() : ZelCommand(nullptr, "Father") {}
    void AnalyseNotification(ZelCommand*, ZelNotification* notification) override
    {
        if (!notification->IsAKindOf(ZelMultiSel::MetaObject())) return;
        ++selections;
        chosen.clear();
        auto* const event =
            static_cast<ZelMultiSelEvent*>(static_cast<ZelMultiSel*>(notification)->GetDataNotification());
        const ZelPickPathList& list = *event->GetContainedObject();
        for (int i = 0; i < list.GetPathCount(); ++i) chosen.push_back(list.GetPickPathList()[i]->GetTopRep());
    }
    int selections = 0;
    std::vector<ZelRep*> chosen;
};

TEST_F(SelectionTraps, IndicatorsSelectWhatTheUserSeesInThem)
{
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    viewpoint.Set({0, 0, 100}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    viewpoint.SetFocus(100);
    const auto addBox = [&](float x, float z) {
        auto* const box = new Zel3DCuboidRep({x - 3, -3, z - 3}, {6, 0, 0}, {0, 6, 0}, {0, 0, 6}, 1);
        ZelGraphicAttributeSet look;
        look.SetGeometryKind(ZelKindVolume);
        box->SetGraphicAttributes(look);
        viewer->AddRep(box);
        return box;
    };
    Zel3DRep *const left = addBox(-20, 0), *const right = addBox(20, 0), *const behind = addBox(20, -10);

    const auto father = ZelRef<Father>::Take(new Father);
    auto* const indicator = new Zel3DIndicator(father.Get(), "Indicator", viewpoint);
    const auto draw = [&](std::initializer_list<ZelMathPointf> places) {
        float x = 0, y = 0;
        const auto at = [&](const ZelMathPointf& place) {
            ZelMathPoint2Df pixel;
            const ZelGraphicWindow& window = *viewer->GetSupport();
            viewpoint.ComputePixelFromModel(place, pixel, 200, 100, window.GetPixelDensity(), window.GetPixelAspect());
            x = pixel.x, y = pixel.y;
            return pointer.At(x, y);
        };
        indicator->Preactivate(at(*places.begin()), indicator);
        indicator->Activate(at(*places.begin()), indicator);
        indicator->BeginManipulate(at(*places.begin()), indicator);
        for (const ZelMathPointf& place : places) indicator->Manipulate(at(place), indicator);
        indicator->EndManipulate(pointer.At(x, y), indicator);
    };
    const std::initializer_list<ZelMathPointf> aroundLeft = {{-26, -6, 0}, {-14, 6, 0}};
    draw(aroundLeft);
    EXPECT_EQ(father->selections, 0);
    indicator->SetTrapStyle(Trap::FreeHand);
    EXPECT_EQ(indicator->GetTrapStyle(), 0u);

    indicator->SetMultiSelBehavior(1);
    draw(aroundLeft);
    EXPECT_EQ(father->chosen, std::vector<ZelRep*>{left});
    indicator->SetMultiSelBehavior(3);
    draw(aroundLeft);
    EXPECT_EQ(father->chosen, (std::vector<ZelRep*>{right, behind}));
    indicator->SetTrapStyle(Trap::FreeHand);
    draw({{-30, 0, 0}, {30, 0, 0}});
    EXPECT_EQ(father->chosen, (std::vector<ZelRep*>{left, right})) << "what stands behind isn't seen";
    EXPECT_EQ(father->selections, 3);
    indicator->SetMultiSelBehavior(0);
    draw(aroundLeft);
    EXPECT_EQ(father->selections, 3);
    indicator->Destroy();
    for (Zel3DRep* rep : {left, right, behind}) {
        viewer->RemoveRep(rep);
        rep->Destroy();
    }
}

// With the events of a window, where clicks come as presses, motions and releases.
TEST_F(SelectionTraps, AUserDrawsThemWithTheMouse)
{
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
    auto* const box = new Zel3DCuboidRep({-5, -5, -5}, {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1);
    viewer->AddRep(box);
    viewpoint.Set({0, 0, 100}, ZelMathDirectionf(0, 0, -1), ZelMathDirectionf(0, 1, 0));
    const auto father = ZelRef<Father>::Take(new Father);
    auto* const indicator = new Zel3DIndicator(father.Get(), "Indicator", viewpoint);
    ZelIndicator* const former = viewer->SetIndicator(indicator, ZelBackgroundPlacement);
    indicator->SetMultiSelBehavior(1);

    User user(desktop, *viewer);
    const auto drag = [&](int x1, int y1, int x2, int y2) {
        user.MoveTo(x1, y1);
        user.Press(1);
        user.MoveTo((x1 + x2) / 2, (y1 + y2) / 2);
        user.MoveTo(x2, y2);
        user.Release(1);
    };
    drag(20, 5, 190, 95);
    EXPECT_EQ(father->selections, 1);
    EXPECT_EQ(father->chosen, std::vector<ZelRep*>{box});
    drag(5, 5, 15, 95);
    EXPECT_EQ(father->selections, 2);
    EXPECT_TRUE(father->chosen.empty());

    indicator->SetTrapStyle(Trap::Polygonal);
    const auto click = [&](int x, int y) {
        user.MoveTo(x, y);
        user.Press(1);
        user.Release(1);
    };
    // A drag in between pans parallel views, and the corners go along with the scene. Perspective views stay.
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel}) {
        viewpoint.SetProjectionType(type);
        const int pan = type == ZelParallel ? 40 : 0;
        if (pan) viewpoint.SetZoom(0.04f); // the box is as large as before
        click(80, 30);
        click(120, 30);
        user.MoveTo(60, 50);
        user.Press(2);
        user.MoveTo(100, 50);
        user.Release(2);
        EXPECT_NEAR(viewpoint.GetView().ToPixel({}, viewer->GetSupport()->GetScreen()).x, 100 + pan, 1);
        click(120 + pan, 70);
        click(80 + pan, 70);
        user.DoubleClick(1);
        EXPECT_EQ(father->selections, pan ? 4 : 3);
        EXPECT_EQ(father->chosen, std::vector<ZelRep*>{box});
    }

    // A larger window takes the corners along, too.
    click(80, 30);
    click(160, 30);
    viewer->Resize(300, 150);
    click(240, 105);
    click(120, 105);
    user.DoubleClick(1);
    EXPECT_EQ(father->selections, 5);
    EXPECT_EQ(father->chosen, std::vector<ZelRep*>{box});

    viewer->SetIndicator(former, ZelBackgroundPlacement);
    indicator->Destroy();
    viewer->RemoveRep(box);
    box->Destroy();
}

} // namespace
