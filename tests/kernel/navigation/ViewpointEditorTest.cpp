// Which gesture begins, turns into another one, and ends.
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelVizHandlers.h"
#include "kernel/navigation/ZelBasic3DViewpointEditor.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/navigation/ZelViewpointIndicator.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <gtest/gtest.h>

#include <string>

namespace {

constexpr const char* slotNames = "cdhCk-KsA"; // click, drag, hook, chord, control drag, control click, shift, always

class Editor : public ZelViewpointEditor {
public:
    Editor(ZelViewpoint& viewpoint, const std::string& slots) : ZelViewpointEditor("Editor", &viewpoint)
    {
        Fill<Click>(slots), Fill<Drag>(slots), Fill<ChordHook>(slots), Fill<ChordDrag>(slots), Fill<ControlDrag>(slots);
        Fill<ControlClick>(slots), Fill<ShiftDrag>(slots), Fill<EveryGesture>(slots);
    }
    std::string log;

private:
    template<int slot> void Begin(ZelMouseEvent& event)
    {
        if (slot != EveryGesture) Start(event);
        Note(slot, '<');
    }
    template<int slot> void Go(ZelMouseEvent&) { Note(slot, '='); }
    template<int slot> void Type(ZelKeyboardEvent&) { Note(slot, '#'); }
    template<int slot> void End(ZelMouseEvent& event)
    {
        if (slot != EveryGesture) Stop(event);
        Note(slot, '>');
    }
    void Note(int slot, char what) { log += std::string{slotNames[slot], what, ' '}; }
    template<int slot> void Fill(const std::string& slots)
    {
        if (slots.find(slotNames[slot]) == std::string::npos) return;
        _actions[slot] = {slot,
                          ZelVizCursor::Default,
                          &Editor::Begin<slot>,
                          &Editor::Go<slot>,
                          &Editor::Type<slot>,
                          &Editor::End<slot>};
    }
};

class ViewpointEditor : public testing::Test {
protected:
    ~ViewpointEditor() override { ZelCleaner::Flush(); }

    // p presses, with C or S before it under Control or Shift; m moves, + and - are a second button, k a key, r
    // releases.
    static std::string Lead(Editor& editor, const char* steps)
    {
        Send(editor, steps);
        return std::exchange(editor.log, {});
    }
    static void Send(ZelViewpointEditor& editor, const char* steps)
    {
        ZelMouseEvent mouse;
        ZelKeyboardEvent key;
        for (const char* step = steps; *step; ++step) switch (*step) {
            case 'C': mouse._modifiers = ZelControlHeld; break;
            case 'S': mouse._modifiers = ZelShiftHeld; break;
            case 'p': editor.BeginManipulate(&mouse); break;
            case '+':
                mouse._flags = ZelMouseEvent::FirstChord;
                editor.Manipulate(&mouse);
                break;
            case '-':
                mouse._flags = 0;
                editor.Manipulate(&mouse);
                break;
            case 'm': editor.Manipulate(&mouse); break;
            case 'k': editor.Manipulate(&key); break;
            case 'r': editor.EndManipulate(&mouse); break;
            default: ADD_FAILURE() << *step;
            }
    }

    ZelRef<ZelVizViewer> viewer = ZelRef<ZelVizViewer>::Take(new ZelVizViewer("Viewer", 100, 100, 0));
    Zel3DViewpoint& viewpoint = *viewer->GetMain3DViewpoint();
};

TEST_F(ViewpointEditor, LeadsFromGestureToGesture)
{
    const struct {
        const char *slots, *steps, *told;
    } cases[] = {
        {"d", "pmmr", "d< d= d= d> "},
        {"cd", "pr", "c< "},
        {"cd", "pmr", "d< d= d> "},
        {"cd", "pkr", "d< d# d> "},
        {"cdA", "pmr", "A< d< d= A> d> "},
        {"cd", "Cpr", "c< "}, // modifiers without a gesture of their own
        {"dCk", "pm+m-mr", "d< d= d> C< C= C> k< k= k> "},
        {"dCk", "pm+r", "d< d= d> C< C> "},
        {"dC", "pm+-mr", "d< d= d> C< C= C> "},
        {"dk", "pm+-mr", "d< d= d= d> "}, // no chord is known
        {"dhk", "p+mr", "d< d> h< k< k= k> "},
        {"dhCk", "p+-mr", "d< d> h< k= k> "},
        {"dhCk", "p+mm-r", "d< d> C< C= C> k< k> "},
        {"dhCk", "p+r", "d< d> "},
        {"dkK", "Cpr", "K< "},
        {"dkK", "Cpmmr", "k< k= k> "},
        {"dK", "Cpmr", ""},
        {"dk", "Cpmr", "k< k= k> "},
        {"dC", "Cpmr", "C< C= C> "},
        {"ds", "Spmkr", "s< s= s# s> "},
        {"", "pm+-kr", ""},
    };
    for (const auto& c : cases) {
        const auto editor = ZelRef<Editor>::Take(new Editor(viewpoint, c.slots));
        EXPECT_EQ(Lead(*editor, c.steps), c.told) << c.slots << " " << c.steps;
    }
}

TEST_F(ViewpointEditor, TellsInAWalkWhatFollows)
{
    struct Walker : ZelBasic3DViewpointEditor {
        explicit Walker(Zel3DViewpoint& viewpoint) : ZelBasic3DViewpointEditor("Walker", viewpoint, Walk) {}
        void StartThisTilt(ZelMouseEvent& event) override
        {
            ZelBasic3DViewpointEditor::StartThisTilt(event);
            if (isCalledOff) EndManipulate(nullptr);
        }
        bool isCalledOff = false;
    };
    struct : ZelVizStatusBarHandler {
        void ShowTemporaryText(ZelUnicodeString text) override { hint = text.ConvertToChar(); }
        std::string hint;
    } bar;
    viewer->SetStatusBarHandler(&bar);
    const auto walker = ZelRef<Walker>::Take(new Walker(viewpoint));
    walker->SetVizViewer(viewer.Get());
    Send(*walker, "pm+m");
    EXPECT_EQ(bar.hint, "Drag: look around.  Release the second button: zoom.");
    Send(*walker, "-m+-");
    EXPECT_EQ(bar.hint, "Drag: walk.  Second button: fly backwards.");
    Send(*walker, "r");
    EXPECT_EQ(bar.hint, "");

    walker->isCalledOff = true;
    Send(*walker, "pm+m");
    EXPECT_EQ(bar.hint, "") << "nothing follows";
    viewer->SetStatusBarHandler(nullptr);
}

TEST_F(ViewpointEditor, LeavesItsViewpointAtRestWhateverEndsTheDrag)
{
    auto editor = ZelRef<Editor>::Take(new Editor(viewpoint, "d"));
    editor->SetVizViewer(viewer.Get());
    EXPECT_EQ(Lead(*editor, "pm"), "d< d= ");
    EXPECT_TRUE(viewpoint.IsAnimated());
    editor->EndManipulate(nullptr);
    EXPECT_FALSE(viewpoint.IsAnimated());
    EXPECT_EQ(Lead(*editor, "m"), "d> ");

    Lead(*editor, "pm");
    editor = {};
    EXPECT_FALSE(viewpoint.IsAnimated());

    // An indicator that dies during its drag has no event to give.
    editor = ZelRef<Editor>::Take(new Editor(viewpoint, "d"));
    auto* indicator = new ZelViewpointIndicator(viewer.Get(), "Indicator", viewpoint, *editor);
    viewer->SetForegroundIndicator(indicator);
    for (const char* step : {"move", "press", "drag"}) {
        ZelMotionEvent motion;
        motion._x = motion._y = *step == 'm' ? 20 : 40;
        motion._buttons = *step == 'd';
        ZelPressEvent press;
        press.Fill(nullptr, 0, 1, 20, 20);
        viewer->GetMouseDevice()->InterpretDeviceEvent(*step == 'p' ? static_cast<ZelNotification*>(&press) : &motion,
                                                       nullptr);
    }
    EXPECT_EQ(editor->log, "d< d= ");
    indicator->Destroy();
    EXPECT_EQ(editor->log, "d< d= d> ");
    EXPECT_FALSE(viewpoint.IsAnimated());
}

} // namespace
