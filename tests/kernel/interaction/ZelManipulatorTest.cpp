/*
 * Leads manipulators through their states, first by direct calls and then through the mouse device
 * of a viewer, and compares what they tell their father with expected words. The father keeps one
 * log, and in the mouse tests the viewpoint editor writes into it too, so a single line shows who
 * got the events and in which order. Taking the log empties it, so a check sees only what was told
 * since the last one. A function hung on the father runs inside a notification; with it the tests
 * end manipulators and viewers that are still in the middle of a step.
 */
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelManipulatorNotifications.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

namespace {

// The father of manipulators: writes down what they tell, without "Zel".
class Father : public ZelCommand {
public:
    void AnalyseNotification(ZelCommand*, ZelNotification* n) override
    {
        // The name goes into the log before the function below runs, so a step is on record even
        // when that function destroys its sender.
        log += std::string(n->IsA()).substr(3) + " ";
        if (const auto now = then) now(n); // it may replace itself
    }
    std::string Take() { return std::exchange(log, {}); }
    std::string log;
    // Runs in every notification while it is set. The tests let it refer to their local variables,
    // so it must be empty again before those go.
    std::function<void(ZelNotification*)> then;
};

class Manipulators : public testing::Test {
protected:
    // The body runs before the members go, so whatever the cleaner still holds ends while the
    // father is alive to be told.
    ~Manipulators() override { ZelCleaner::Flush(); }
    const ZelRef<Father> father = ZelRef<Father>::Take(new Father);
};

// --- One manipulator ---

// Steps by letters: p preactivate, o move over, m move, P end preactivate, a activate, A end activate, b begin to
// manipulate, d manipulate, D end to manipulate, e edit, c context, C end context, r reset. A refused step: !
std::string Lead(ZelManipulator& manipulator, Father& father, const char* steps)
{
    const auto event = ZelRef<ZelMouseEvent>::Take(new ZelMouseEvent);
    ZelNotification* e = event.Get();
    for (const char* step = steps; *step; ++step) {
        // Stays 1 for the reset, which returns nothing and therefore can't count as refused.
        int taken = 1;
        switch (*step) {
        case 'p': taken = manipulator.Preactivate(e, nullptr); break;
        case 'o': taken = manipulator.MoveOver(e, nullptr); break;
        case 'm': taken = manipulator.Move(e, nullptr); break;
        case 'P': taken = manipulator.EndPreactivate(e, nullptr); break;
        case 'a': taken = manipulator.Activate(e, nullptr); break;
        case 'A': taken = manipulator.EndActivate(e, nullptr); break;
        case 'b': taken = manipulator.BeginManipulate(e, nullptr); break;
        case 'd': taken = manipulator.Manipulate(e, nullptr); break;
        case 'D': taken = manipulator.EndManipulate(e, nullptr); break;
        case 'e': taken = manipulator.Edit(e, nullptr); break;
        case 'c': taken = manipulator.Context(e, nullptr); break;
        case 'C': taken = manipulator.EndContext(e, nullptr); break;
        case 'r': manipulator.ResetState(); break;
        default: ADD_FAILURE() << *step;
        }
        // The mark follows whatever the step has told, so a step that told something and was
        // refused all the same would show both.
        if (!taken) father.log += "! ";
    }
    return father.Take();
}

TEST_F(Manipulators, TellTheirFatherTheStepsThatFitTheirState)
{
    // In oP the move over preactivates by itself. A reset closes from the inside out: pabr tells
    // EndManipulate, then EndActivate, but no EndPreactivate. In parp no drag had begun, so
    // EndActivate comes alone, and the p after it is taken because the manipulator is back at its
    // start.
    const struct {
        const char *steps, *told;
    } cases[] = {
        {"pmoP", "Preactivate Move MoveOver EndPreactivate "},
        {"oP", "Preactivate MoveOver EndPreactivate "},
        {"abdDPC", "! ! ! ! ! ! "},
        {"pabddDe", "Preactivate Activate BeginManipulate Manipulate Manipulate EndManipulate Edit "},
        {"paAA", "Preactivate Activate EndActivate ! "},
        {"paADp", "Preactivate Activate EndActivate Preactivate "}, // a click without a drag ends in silence
        {"pap", "Preactivate Activate ! "},
        {"pcmC", "Preactivate Context ! EndContext "},
        {"pabr", "Preactivate Activate BeginManipulate EndManipulate EndActivate "},
        {"parp", "Preactivate Activate EndActivate Preactivate "},
    };
    for (const auto& [steps, told] : cases) {
        // A new one for each line, because the state would otherwise carry over from the line
        // before.
        const auto manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "m", nullptr));
        EXPECT_EQ(Lead(*manipulator, *father, steps), told) << steps;
    }
}

TEST_F(Manipulators, LetGoOfTheirReps)
{
    auto *first = new Zel3DBagRep, *second = new Zel3DBagRep, *third = new Zel3DBagRep;
    auto* manipulator = new ZelManipulator(father.Get(), "m", first);
    manipulator->AddRepToManipulate(second);
    manipulator->AddRepToManipulate(second);
    // Entered twice and destroyed while still entered: the manipulator has to drop it by itself,
    // since the steps below go on working with its reps.
    second->Destroy();
    manipulator->AddRepToManipulate(third);
    manipulator->RemoveRepToManipulate(third);
    EXPECT_EQ(third->GetManipulator(), nullptr);
    // Takes the place of all earlier reps, unlike AddRepToManipulate: first loses its manipulator
    // here.
    manipulator->AssociateToRep(third);
    EXPECT_EQ(first->GetManipulator(), nullptr);
    EXPECT_EQ(third->GetManipulator(), manipulator);
    // The rep to be replaced comes first, the new one second.
    manipulator->ReplaceRep(*third, *first);
    EXPECT_EQ(first->GetManipulator(), manipulator);
    EXPECT_EQ(third->GetManipulator(), nullptr);
    manipulator->Destroy();
    EXPECT_EQ(first->GetManipulator(), nullptr);
    first->Destroy();
    third->Destroy();
}

TEST_F(Manipulators, EndAfterTheStepsThatAskForIt)
{
    auto *rep = new Zel3DBagRep, *other = new Zel3DBagRep;
    auto *manipulator = new ZelManipulator(father.Get(), "m", rep),
         *second = new ZelManipulator(father.Get(), "n", other);
    // Called from within MoveOver, at Preactivate. The inner Unlock leaves the outer lock in
    // place, so neither manipulator may end yet, although one was destroyed twice: rep still has
    // its manipulator, and MoveOver goes on to tell its second word.
    father->then = [&](ZelNotification*) {
        father->then = nullptr;
        ZelManipulator::Lock(); // nested, as by another viewer
        manipulator->Destroy();
        manipulator->Destroy();
        second->Destroy();
        ZelManipulator::Unlock(second);
        EXPECT_EQ(rep->GetManipulator(), manipulator);
    };
    ZelManipulator::Lock();
    manipulator->MoveOver(ZelRef<ZelMouseEvent>::Take(new ZelMouseEvent).Get(), nullptr);
    EXPECT_EQ(father->Take(), "Preactivate MoveOver ");
    // The last lock goes, and the manipulator takes leave with EndPreactivate. Its rep is looked
    // at only after the flush.
    ZelManipulator::Unlock(manipulator);
    EXPECT_EQ(father->Take(), "EndPreactivate ");
    ZelCleaner::Flush();
    EXPECT_EQ(rep->GetManipulator(), nullptr);
    EXPECT_EQ(other->GetManipulator(), nullptr);
    rep->Destroy();
    other->Destroy();
}

// --- The mouse between manipulators and viewpoint editor ---

class Editor : public Zel3DViewpointEditor {
public:
    // Keeps a reference to the log, so the father must outlive the editor. In Mouse he does, as a
    // member of the base class.
    Editor(Zel3DViewpoint* viewpoint, std::string& log) : Zel3DViewpointEditor("editor", *viewpoint), m_log(log) {}
    void BeginManipulate(ZelNotification* event) override { Note("begin", event); }
    void Manipulate(ZelNotification* event) override { Note("drag", event); }
    void EndManipulate(ZelNotification* event) override { Note("end", event); }

private:
    void Note(const char* what, ZelNotification* event)
    {
        // The cast holds only for mouse events. Flags of zero are left out: "drag", but "drag+1".
        const int flags = static_cast<ZelMouseEvent*>(event)->_flags;
        m_log += what + (flags ? "+" + std::to_string(flags) : std::string()) + " ";
    }
    std::string& m_log;
};

class Mouse : public Manipulators {
protected:
    Mouse()
    {
        viewer->SetMainViewpoint(viewer->GetMain3DViewpoint());
        editor = ZelRef<Editor>::Take(new Editor(viewer->GetMain3DViewpoint(), father->log));
        viewer->SetViewpointEditor(editor.Get());
        manipulator = ZelRef<ZelManipulator>::Take(new ZelManipulator(father.Get(), "m", rep));
        auto* path = new ZelPickPath(rep);
        under += *path;
    }
    ~Mouse() override
    {
        // The order matters: the viewer goes while the manipulator that its device may be leading
        // still lives, and the fixture gives up the manipulator before it destroys the rep.
        viewer = {};
        manipulator = {};
        rep->Destroy();
    }
    ZelMouseDevice& Device() { return *viewer->GetMouseDevice(); }

    // m: moves by ten pixels, M: with a button held; 1: presses the button, -1: releases it.
    std::string Do(const char* steps)
    {
        for (const char* step = steps; *step; ++step) {
            ZelMotionEvent motion;
            ZelPressEvent press;
            ZelReleaseEvent release;
            if (*step == 'm' || *step == 'M') {
                motion._x = motion._y = x += 10;
                motion._buttons = *step == 'M';
                Device().InterpretDeviceEvent(&motion, nullptr);
            } else if (*step == '-') {
                release.Fill(nullptr, 0, *++step - '0', int(x), int(x));
                Device().InterpretDeviceEvent(&release, nullptr);
            } else {
                press.Fill(nullptr, 0, *step - '0', int(x), int(x));
                Device().InterpretDeviceEvent(&press, nullptr);
            }
        }
        return father->Take();
    }
    // Has the device choose from a list with a single path, the one to rep. The first call
    // preactivates the manipulator, a second one moves it.
    void PointAtRep()
    {
        viewer->DontPickNextTime(); // the list says what is under the pointer
        Device().ElectionManipulator(&under, 0);
    }

    ZelRef<ZelVizViewer> viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("v", 100, 100, 0));
    ZelRef<Editor> editor;
    Zel3DBagRep* const rep = new Zel3DBagRep;
    ZelRef<ZelManipulator> manipulator;
    ZelPickPathList under;
    float x = 0;
};

TEST_F(Mouse, DragsTheViewpointWithTheSecondButton)
{
    EXPECT_EQ(Do("m2MM-2"), "begin drag drag end ");
    // Pressing or releasing the first button during the drag tells a drag of its own, without a
    // motion: after the first drag, 1 and M give drag+1 each, -1 and M a plain drag each.
    EXPECT_EQ(Do("m2M1M-1M-2"), "begin drag drag+1 drag+1 drag drag end ");
    // The third button adds 2. It is never released here, yet the flag is gone before the end.
    EXPECT_EQ(Do("m23-2"), "begin drag+2 drag end ");
    // The fourth button makes a whole drag without any motion.
    EXPECT_EQ(Do("m4-4"), "begin drag+1 drag end ");
    EXPECT_EQ(Do("m2Mm"), "begin drag end "); // the release went elsewhere
    EXPECT_EQ(Do("m7-7-2"), "");
    EXPECT_EQ(Device().GetState(), ZelMouseDevice::Idle);
}

TEST_F(Mouse, LeadsTheManipulatorUnderIt)
{
    Do("m");
    PointAtRep();
    PointAtRep();
    EXPECT_EQ(father->Take(), "Preactivate Move ");
    EXPECT_EQ(Do("1MM-1"), "Activate BeginManipulate Manipulate Manipulate EndManipulate ");
    EXPECT_EQ(viewer->GetInteractiveState(), ZelViewerPreactivated); // the background's indicator
    EXPECT_EQ(manipulator->GetDeviceState(), 1);
    PointAtRep();
    // The rep is only in the list made by hand, not in the viewer, so an ordinary motion leads the
    // pointer off it.
    EXPECT_EQ(Do("m"), "Preactivate EndPreactivate ");
}

TEST_F(Mouse, IgnoresPressesWhereNobodyHasPointed)
{
    Do("m");
    // The pointer was last seen at 10, the press comes at 15: with no motion to that place,
    // nothing may begin.
    x += 5;
    EXPECT_EQ(Do("2-2"), "");
}

TEST_F(Mouse, IsIdleWhenItsManipulatorEndsDuringTheDrag)
{
    Do("m");
    PointAtRep();
    Do("1M");
    // The fixture's own reference keeps the manipulator alive, but the device must let go of it:
    // the motion and release that follow have to leave it idle.
    viewer->UnreferenceManipulator(manipulator.Get());
    Do("M-1");
    EXPECT_EQ(Device().GetState(), ZelMouseDevice::Idle);
}

TEST_F(Mouse, LeavesWhatItsMenuHasClosedOver)
{
    Do("m");
    PointAtRep();
    const auto notification = ZelRef<ZelNotification>::Take(new ZelNotification);
    Device().InterpretContextEvent(nullptr, notification.Get(), nullptr, ZelMouseDevice::ContextOpens);
    Device().InterpretContextEvent(nullptr, notification.Get(), nullptr, 0);
    EXPECT_EQ(father->Take(), "Preactivate EndPreactivate ");
    viewer = {};
    manipulator->ResetState(); // its viewer is forgotten
    viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("v", 100, 100, 0));
}

TEST_F(Mouse, ViewersMayEndInsideEveryStep)
{
    // A full round tells five things: Preactivate, Activate, BeginManipulate, Manipulate and
    // EndManipulate. In each round the viewer ends inside a later one of them.
    for (int steps = 1; steps <= 5; ++steps) {
        int left = steps;
        auto* ending = new ZelVizViewer("w", 10, 10, 0);
        // Shared, because the device gets the remaining events after its viewer has gone.
        const auto mouse = ZelRef<ZelMouseDevice>::Share(ending->GetMouseDevice());
        father->then = [&](ZelNotification*) {
            // The pointer is cleared before the release, so it is already null if ending the
            // viewer tells the father more. The count then falls below zero and does not strike
            // again.
            if (--left == 0) std::exchange(ending, nullptr)->Release();
        };
        ZelMotionEvent motion;
        motion._x = 50;
        ZelPressEvent press;
        ZelReleaseEvent release;
        press._button = release._button = 1;
        ending->DontPickNextTime();
        mouse->ElectionManipulator(&under, 0);
        for (ZelNotification* event : {static_cast<ZelNotification*>(&press), static_cast<ZelNotification*>(&motion),
                                       static_cast<ZelNotification*>(&release)})
            mouse->InterpretDeviceEvent(event, nullptr);
        // Null only if the round came as far as the chosen notification; the fifth round needs all
        // five.
        EXPECT_EQ(ending, nullptr) << steps;
        // Cleared before the reset, which may tell the father more. The reset makes the shared
        // manipulator ready for the next round, and the last line drops what was told.
        father->then = nullptr;
        manipulator->ResetState();
        father->Take();
    }
}

} // namespace
