// A user in a hurry, who doesn't wait for frames, has the same in the end as one who does: each click takes what lies
// under the pointer, each drag ends there, and nothing stays lit.
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/interaction/Zel3DManipulator.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelTransformationNotifications.h"
#include "kernel/reps/Zel3DBagRep.h"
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

// Cubes of one size. The one under the pointer lights up, a click selects it, a drag moves it.
class Cubes : public ZelCommand {
public:
    // The manipulators refer to bags inside the scene, so they go before it.
    ~Cubes() override
    {
        for (ZelManipulator* cube : m_all) cube->Destroy();
        scene->Destroy();
    }
    void Add(char name, const ZelMathPointf& center)
    {
        auto* const bag = new Zel3DBagRep;
        // The cuboid starts at a corner, 5 below the centre on each axis, so that center really is
        // its middle.
        bag->AddChild(*new Zel3DCuboidRep(center - ZelMathVectorf(5, 5, 5), {10, 0, 0}, {0, 10, 0}, {0, 0, 10}, 1));
        scene->AddChild(*bag);
        constexpr auto style = Zel3DManipulator::TranslationOnFacingPlane;
        const char text[] = {name, 0};
        // As parent of the manipulators, this object receives their notifications in
        // AnalyseNotification.
        m_all.push_back(new Zel3DManipulator(this, text, bag, style, style));
    }
    Zel3DBagRep& Get(char name) const
    {
        for (const ZelManipulator* cube : m_all)
            if (GetName(*cube) == name) return static_cast<Zel3DBagRep&>(*cube->GetRep());
        // A name that no cube has yields the whole scene.
        return *scene;
    }
    std::string GetLit() const
    {
        std::string lit;
        for (const ZelManipulator* cube : m_all)
            if (cube->GetRep()->GetGraphicAttributes().IsHighlighted()) lit += GetName(*cube);
        return lit;
    }
    static void Redraw()
    {
        const list<ZelVizViewer>& viewers = ZelVizViewer::GetViewerClassList();
        for (int i = 0; i < viewers.Count(); ++i) viewers[i]->Draw();
    }
    void Hide(char name) const
    {
        // Here 1 hides and 0 shows, which is how the tests bring a cube back.
        Get(name).SetShowMode(1, 0);
        Redraw();
    }
    void AnalyseNotification(ZelCommand* from, ZelNotification* step) override
    {
        auto& cube = static_cast<ZelManipulator&>(*from);
        auto& bag = static_cast<Zel3DBagRep&>(*cube.GetRep());
        const bool isPointedAt = step->IsAKindOf(ZelPreactivate::MetaObject());
        if (isPointedAt || step->IsAKindOf(ZelEndPreactivate::MetaObject())) {
            bag.SetHighlightMode(isPointedAt, 1);
            if (givesWay) bag.SetShowMode(isPointedAt, 0);
        }
        if (step->IsAKindOf(ZelActivate::MetaObject())) {
            selected += GetName(cube);
            // The light goes out with the click, so a selected cube doesn't stay lit.
            bag.SetHighlightMode(0, 1);
            if (hides) bag.SetShowMode(1, 0);
            // Emptied before it is called: the question may handle further events, and a click
            // among them must not ask again.
            if (const auto ask = std::exchange(asks, nullptr)) ask();
        }
        if (step->IsAKindOf(ZelEdit::MetaObject())) selected += '!';
        // Steps that don't move anything yield null here and leave the cube in place.
        if (const auto move = ZelRef<ZelBaseUnknown>::Take(
                cube.SendCommandSpecificObject(ZelTransformationNotification::ClassName(), step))) {
            const auto& way = static_cast<ZelTransformationNotification&>(*move).GetTransformation();
            const Zel4x4Matrix place = bag.GetMatrix() ? *bag.GetMatrix() : Zel4x4Matrix();
            // Applying the transformation to the origin leaves just its translation, which is
            // added to the place the cube already has.
            bag.SetMatrix(place * Zel4x4Matrix(ZelMathVectorf(ZelMathVector(way * ZelMathPoint()))));
        }
        Redraw();
    }

    Zel3DBagRep* const scene = new Zel3DBagRep;
    std::string selected;       // one after the other; !: it is edited
    bool hides = false;         // what is clicked
    std::function<void()> asks; // something when a part is clicked, and waits for the answer
    bool givesWay = false;      // what is pointed at shows what lies behind it

private:
    static char GetName(const ZelManipulator& cube) { return static_cast<const char*>(cube.GetName())[0]; }
    std::vector<ZelManipulator*> m_all;
};

class Moving : public ZelEventSubscriber { // a view that asks for the next frame after each one
public:
    explicit Moving(ZelVizViewer& viewer) : m_viewer(viewer)
    {
        m_update = AddCallback(&viewer, ZelVizViewer::VIEWER_UPDATE(), &Moving::Go);
        // The first frame starts the chain; from then on each update asks for the next one.
        viewer.Draw();
    }

private:
    void Go(const char*, void*, ZelNotification*, void*, ZelCallback) { m_viewer.Draw(); }
    ZelVizViewer& m_viewer;
    ZelSubscription m_update;
};

class HastyUser : public testing::Test {
protected:
    HastyUser()
    {
        // a covers b, which covers c; d stands beside them.
        cubes->Add('a', {-30, 0, 0});
        cubes->Add('b', {-30, 0, -20});
        cubes->Add('c', {-30, 0, -40});
        cubes->Add('d', {30, 0, 0});
        for (const auto& each : {viewer, other}) {
            each->Create(desktop.area);
            each->AddRep(cubes->scene);
            View(*each).SetProjectionType(ZelParallel);
            // Looking straight down the z axis in parallel projection, a, b and c fall on the same
            // pixel with a in front.
            View(*each).Set({0, 0, 100}, {0, 0, -1}, {0, 1, 0});
            View(*each).SetZoom(0.02f);
        }
        // The windows must be up and drawn before the user stops waiting. Tests that need a
        // patient user set m_waits again.
        desktop.Settle();
        user.m_waits = false;
        // The stack at x = -30 mirrors d at x = 30 about the middle of a window 200 pixels wide.
        stackX = 200 - int(GetPixel('d').x);
    }
    ~HastyUser() override
    {
        // The viewers let go of the scene before the cubes that own it are released, and all of
        // this happens while the desktop still exists.
        viewer = other = {};
        cubes = {};
        ZelCleaner::Flush();
    }
    static Zel3DViewpoint& View(ZelVizViewer& viewer) { return *viewer.GetMain3DViewpoint(); }
    void Pass(int events) // of the event loop, frames among them
    {
        for (int i = 0; i < events; ++i) {
            // Brings in the events caused by earlier requests without discarding those already
            // queued.
            XSync(desktop.display, False);
            // Asking first keeps this from blocking, since XtAppProcessEvent waits when nothing is
            // pending. The number of events is therefore an upper limit.
            if (const XtInputMask pending = XtAppPending(desktop.app)) XtAppProcessEvent(desktop.app, pending);
        }
    }
    ZelMathPoint2Df GetPixel(char name)
    {
        const Zel4x4Matrix* const place = cubes->Get(name).GetMatrix();
        // The point is where d was added, and its matrix carries that point to wherever drags have
        // taken it since.
        return View(*viewer).GetView().ToPixel((place ? *place : Zel4x4Matrix()) * ZelMathPointf(30, 0, 0),
                                               viewer->GetSupport()->GetScreen());
    }

    // Declared first and so destroyed last, after the viewers and the user that need it.
    Desktop desktop;
    ZelRef<ZelViz3DViewer> viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Viewer", 200, 150, 0)),
                           other = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Other", 100, 100, 0));
    ZelRef<Cubes> cubes = ZelRef<Cubes>::Take(new Cubes);
    User user{desktop, *viewer};
    int stackX = 0;
};

TEST_F(HastyUser, ChoosesAndDragsWhatLiesUnderThePointer)
{
    // With a pause of 0, Pass handles no events at all, so the user runs ahead of the viewer.
    const auto click = [&](int pause) {
        user.Press(1);
        Pass(pause);
        user.Release(1);
        Pass(pause);
    };
    const auto moveTo = [&](const ZelMathPoint2Df& pixel, int pause) {
        user.MoveTo(int(pixel.x), int(pixel.y));
        Pass(pause);
    };
    const ZelMathPoint2Df stack(float(stackX), 75);
    // Each pause is tried with nothing moving, with the other view redrawing all the time, and
    // with the clicked view itself doing so.
    for (ZelVizViewer* const moving : {static_cast<ZelVizViewer*>(nullptr), static_cast<ZelVizViewer*>(other.Get()),
                                       static_cast<ZelVizViewer*>(viewer.Get())})
        for (const int pause : {0, 1, 2, 3, 5, 50}) {
            SCOPED_TRACE(testing::Message() << pause << (moving ? moving == other.Get() ? ", beside" : ", in" : ""));
            const auto motion = ZelRef<Moving>::Take(moving ? new Moving(*moving) : nullptr);
            // Measured anew in each round, because d stays where the last drag left it.
            const ZelMathPoint2Df alone = GetPixel('d');
            moveTo(stack, pause);
            // The pointer has just crossed the stack, so a click that used an outdated target
            // would take a instead of d.
            moveTo(alone, pause);
            click(pause);
            moveTo(stack, pause);
            click(pause);
            cubes->Hide('a');
            click(pause);
            cubes->Hide('b');
            Pass(pause);
            click(pause);
            moveTo(alone, pause);
            user.Press(1);
            // The drag goes right and then back; only its last position, 5 to the left and 4 down,
            // may count.
            moveTo({alone.x + 10, alone.y}, pause);
            moveTo({alone.x - 10, alone.y + 7}, pause);
            moveTo({alone.x - 5, alone.y + 4}, pause);
            user.Release(1);
            Pass(pause);
            // One letter per press: d alone, a on the stack, b once a is hidden, c once b is
            // hidden too, and d again as its drag begins.
            EXPECT_EQ(std::exchange(cubes->selected, {}), "dabcd");
            EXPECT_NEAR(GetPixel('d').x, alone.x - 5, 0.5);
            EXPECT_NEAR(GetPixel('d').y, alone.y + 4, 0.5);
            moveTo({10, 10}, pause);
            // Lets the remaining events through even when the pause is 0, before looking for a
            // cube left lit.
            Pass(20);
            EXPECT_EQ(cubes->GetLit(), "");
            cubes->Get('a').SetShowMode(0, 0);
            cubes->Get('b').SetShowMode(0, 0);
        }
}

TEST_F(HastyUser, ClicksOnceOrTwice)
{
    user.m_waits = true;
    user.m_pause = 10;
    user.MoveTo(stackX, 75);
    user.DoubleClick(1);
    // The double click selects a once and then edits it; it must not select a second time.
    EXPECT_EQ(std::exchange(cubes->selected, {}), "a!");

    const auto click = [&] {
        user.Press(1);
        user.Release(1);
    };
    user.MoveTo(stackX, 80);
    click();
    user.Strike(XK_h);
    cubes->Hide('a');
    click();
    // The second click finds b because a was hidden in between, and without a ! the two don't
    // count as a double click.
    EXPECT_EQ(std::exchange(cubes->selected, {}), "ab");
    cubes->Get('a').SetShowMode(0, 0);

    cubes->hides = true;
    user.MoveTo(stackX, 75);
    click();
    click();
    click();
    // Three quick clicks on one spot stay three single ones, as each hides its cube and the next
    // meets another.
    EXPECT_EQ(cubes->selected, "abc");
}

// "Delete this part?": the button goes up while the question is open, or over the question, unseen by the window.
TEST_F(HastyUser, AnswersAQuestionInsideAClick)
{
    user.m_waits = true;
    for (const bool isReleaseSeen : {true, false}) {
        user.MoveTo(stackX, 75);
        cubes->asks = [&] {
            if (isReleaseSeen) user.Release(1);
        };
        user.Press(1);
        // The release went to the question, so the window never hears of it and has to notice by
        // itself that the button is up.
        if (!isReleaseSeen) user.ForgetButtons();
        // This press must count as a new click. It asks nothing, since the question was used up by
        // the first.
        user.Press(1);
        user.Release(1);
        EXPECT_EQ(std::exchange(cubes->selected, {}), "aa") << isReleaseSeen;
        user.MoveTo(100, 10);
        EXPECT_EQ(cubes->GetLit(), "") << isReleaseSeen;
        EXPECT_FALSE(viewer->GetMouseDevice()->IsButtonHeld());

        user.MoveTo(stackX, 75);
        cubes->asks = [&] {
            if (isReleaseSeen) user.Release(1);
        };
        user.Press(1);
        if (!isReleaseSeen) user.ForgetButtons();
        // Moving on after the question must neither light a cube nor select one again, although no
        // release may have been seen.
        user.MoveTo(100, 10);
        EXPECT_EQ(cubes->GetLit(), "") << isReleaseSeen;
        EXPECT_EQ(std::exchange(cubes->selected, {}), "a") << isReleaseSeen;
    }
}

TEST_F(HastyUser, ComesAndGoesWithoutAMotion)
{
    user.m_waits = true;
    // Entering alone must light the cube, without any motion event.
    user.Enter(stackX, 75);
    EXPECT_EQ(cubes->GetLit(), "a");
    user.Leave();
    viewer->SetMainViewpoint(viewer->GetMain2DViewpoint());
    // Switching to the 2D viewpoint and back while the pointer is away must not light a again from
    // its last known position.
    viewer->RestoreLastMainViewpoint();
    desktop.Settle();
    EXPECT_EQ(cubes->GetLit(), "");
    user.Enter(stackX, 80);
    user.Press(1);
    // The pointer goes above the window while the button is held, so the release arrives from
    // outside.
    user.MoveTo(stackX, -20);
    user.Leave(); // the button holds it
    user.Release(1);
    // X reports the real departure only now, when the grab of the button ends.
    user.Leave(NotifyUngrab);
    EXPECT_EQ(cubes->selected, "a");
    EXPECT_EQ(cubes->GetLit(), "");
}

TEST_F(HastyUser, RestsOverWhatGivesWay)
{
    cubes->givesWay = true;
    user.MoveTo(stackX, 75);
    desktop.Settle(); // and doesn't flicker for ever
    // Hiding a reveals b, which could bring a back and so on without end. Which cube wins is left
    // open, as long as exactly one stays lit.
    EXPECT_EQ(cubes->GetLit().size(), 1u);
}

} // namespace
