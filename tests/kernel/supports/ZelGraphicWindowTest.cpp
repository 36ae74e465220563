#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisuAnimation.h"

#include <X11/Shell.h>
#include <X11/StringDefs.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <Xm/DrawingA.h>

#include <functional>
#include <string>
#include <vector>
#undef Expose // an event of X, and an operation of windows

namespace {

class Window : public ZelGraphicWindow {
public:
    Window() : ZelGraphicWindow(200, 100) {}
    ~Window() override { --s_alive; }
    void Expose() override { ++exposures; }
    void ResizeWindow() override { ++resizes; }
    using ZelGraphicWindow::ResizeWindow;
    int exposures = 0, resizes = 0;
    static inline int s_alive = 0;
};

// Writes down what a window sends, and does what the test wants to happen meanwhile.
class Listener : public ZelEventSubscriber {
public:
    explicit Listener(ZelGraphicWindow& window)
    {
        for (const char* event : {ZelGraphicWindow::DEVICE_ACTION(), ZelGraphicWindow::KEYBD_EVENT(),
                                  ZelGraphicWindow::GRAPHICWINDOW_RESIZE(), ZelGraphicWindow::GRAPHICWINDOW_UPDATE()})
            AddCallback(&window, event, &Listener::Hear);
    }
    std::string Take() { return std::exchange(log, {}); }
    std::string log;
    std::function<void(ZelNotification*)> then;

private:
    void Hear(const char*, void*, ZelNotification* event, void*, long)
    {
        if (auto* press = As<ZelPressEvent>(event)) Note("press", press->_button);
        if (auto* release = As<ZelReleaseEvent>(event)) Note("release", release->_button);
        if (auto* twice = As<ZelDoubleClick>(event)) Note("double", twice->_button);
        if (auto* wheel = As<ZelWheelEvent>(event)) Note("wheel", int(wheel->_delta));
        if (auto* key = As<ZelKeybdEvent>(event)) Note("key", key->_type);
        if (auto* motion = As<ZelMotionEvent>(event))
            log += "move" + std::to_string(motion->_buttons) + "@" + std::to_string(int(motion->_x)) + "," +
                   std::to_string(int(motion->_y)) + (motion->_fresh ? "" : "?") + (motion->_replayed ? "!" : "") + " ";
        if (As<ZelLongPressEvent>(event)) log += "long-press ";
        if (As<ZelResizeEvent>(event)) log += "resize ";
        if (auto* update = As<ZelUpdateEvent>(event)) Note("update", update->_updateSign);
        if (then) then(event);
    }
    template<class T> static T* As(ZelNotification* event)
    {
        return event->IsAKindOf(T::ClassName()) ? static_cast<T*>(event) : nullptr;
    }
    void Note(const char* what, int value) { log += what + std::to_string(value) + " "; }
};

class GraphicWindow : public testing::Test {
public:
    GraphicWindow() { window = Open(); }
    ~GraphicWindow() override
    {
        if (window) window->Release();
        EXPECT_EQ(Window::s_alive, 0);
    }

    Window* Open()
    {
        Desktop::UseDefaultVisual(desktop.display);
        auto* opened = new Window;
        ++Window::s_alive;
        opened->Create(desktop.area);
        desktop.Settle();
        return opened;
    }

    XEvent Event(int type, int x, int y, unsigned int state, Time time)
    {
        XEvent event = {};
        event.xbutton.type = type;
        event.xbutton.display = desktop.display;
        event.xbutton.window = XtWindow(window->GetWidget());
        event.xbutton.root = DefaultRootWindow(desktop.display);
        event.xbutton.same_screen = True;
        event.xbutton.x = x;
        event.xbutton.y = y;
        event.xbutton.state = state;
        event.xbutton.time = time;
        return event;
    }
    void Button(int type, unsigned int button, Time time, unsigned int state = 0, int x = 50, int y = 50)
    {
        XEvent event = Event(type, x, y, state, time);
        event.xbutton.button = button;
        XtDispatchEvent(&event);
    }
    void Press(unsigned int button, Time time, unsigned int state = 0) { Button(ButtonPress, button, time, state); }
    void Release(unsigned int button, Time time, unsigned int state = 0) { Button(ButtonRelease, button, time, state); }
    void Move(int x, int y, Time time, unsigned int state = 0)
    {
        XEvent event = Event(MotionNotify, x, y, state, time);
        XtDispatchEvent(&event);
    }
    void Key(int type, KeySym symbol)
    {
        XEvent event = Event(type, 50, 50, 0, 1);
        event.xkey.keycode = XKeysymToKeycode(desktop.display, symbol);
        ZelGraphicWindow::InterpretKeyboardEvent(window->GetWidget(), window, &event); // without the keyboard's focus
    }

    Desktop desktop;
    Window* window = nullptr;
};

// --- Drawing area ---

TEST_F(GraphicWindow, LearnsItsXWindowFromTheLastExposureOfASeries)
{
    ASSERT_TRUE(window->GetWidget());
    EXPECT_EQ(window->GetWindow(), XtWindow(window->GetWidget()));
    const int before = window->exposures;
    XEvent event = {};
    event.xexpose = {12, 0, False, desktop.display, window->GetWindow(), 0, 0, 10, 10, 1};
    struct {
        int reason;
        XEvent* event;
        XID window;
    } data = {38, &event, window->GetWindow()};
    ZelGraphicWindow::InterpretExposeEvent(window->GetWidget(), window, &data);
    EXPECT_EQ(window->exposures, before);
    event.xexpose.count = 0;
    ZelGraphicWindow::InterpretExposeEvent(window->GetWidget(), window, &data);
    EXPECT_EQ(window->exposures, before + 1);
}

TEST_F(GraphicWindow, SurvivesTheEndOfItsDrawingArea)
{
    XtDestroyWidget(desktop.area);
    desktop.Settle();
    EXPECT_EQ(window->GetWidget(), nullptr);
    EXPECT_EQ(window->GetWindow(), 0u);
    int x = 5, y = 5;
    window->GetMousePosition(&x, &y);
    EXPECT_EQ(x, 0);
    window->ResizeWindow(10, 10);
}

TEST_F(GraphicWindow, TellsANewSizeOnce)
{
    Listener listener(*window);
    window->ResizeWindow(300, 150);
    window->ResizeWindow(300, 150);
    EXPECT_EQ(listener.Take(), "resize ");
    EXPECT_EQ(window->resizes, 1);
    Dimension width;
    XtVaGetValues(window->GetWidget(), XtNwidth, &width, nullptr);
    EXPECT_EQ(width, 300);
    window->ResizeWindow(0, 0); // X knows no empty windows
    desktop.Settle();
}

// --- Input ---

TEST_F(GraphicWindow, SecondPressMakesADoubleClickWhenItIsQuickAndNear)
{
    Listener listener(*window);
    Press(1, 1000);
    Release(1, 1010);
    Press(1, 1020);
    Press(1, 1030);
    EXPECT_EQ(listener.Take(), "press1 release1 double1 press1 ");

    for (const Time time : {1800, 1810}) Press(1, time, ShiftMask);
    EXPECT_EQ(listener.Take(), "key1 press12 press1 key1 press12 double1 ");

    Press(2, 2000);
    Press(1, 2001); // another button
    Press(1, 2601); // too late
    EXPECT_EQ(listener.Take(), "press2 press1 press1 ");
    Press(1, 2600); // times have wrapped around
    EXPECT_EQ(listener.Take(), "press1 ");

    for (const auto& [distance, result] :
         {std::pair(4, "double3 "), std::pair(5, "press3 "), std::pair(65000, "press3 ")}) {
        Press(3, 9000);
        Move(50 + distance, 50, 9001, Button3Mask);
        listener.Take();
        Press(3, 9002);
        EXPECT_EQ(listener.Take(), result) << distance;
    }
}

TEST_F(GraphicWindow, HeldModifiersAndSomeKeysCountAsButtons)
{
    Listener listener(*window);
    Press(1, 1000, ShiftMask);
    Release(1, 1001, ShiftMask);
    EXPECT_EQ(listener.Take(), "key1 press12 press1 release1 key2 release12 ");
    for (const auto& [symbol, expected] :
         {std::pair(XK_Escape, "key1 press11 key2 "), {XK_Left, "key1 press1 key2 release1 "}, {XK_a, "key1 key2 "}}) {
        Key(KeyPress, KeySym(symbol));
        Key(KeyRelease, KeySym(symbol));
        EXPECT_EQ(listener.Take(), expected);
    }
}

TEST_F(GraphicWindow, WheelsTurnUnlessTheirButtonsAreWanted)
{
    Listener listener(*window);
    Press(4, 1000);
    Release(4, 1000);
    Press(5, 1001);
    window->SetWheelMode(0);
    Press(4, 1002);
    EXPECT_EQ(listener.Take(), "wheel1 wheel-1 press4 ");
}

TEST_F(GraphicWindow, FastMotionsAreFollowedByTheLastOneAgain)
{
    const int speed = ZelGetMouseSpeedValue();
    ZelSetMouseSpeedValue(50);
    Listener listener(*window);
    Move(10, 10, 1000);
    Move(20, 10, 1010);
    Move(30, 10, 1020);
    EXPECT_EQ(listener.Take(), "move0@10,10 move0@20,10? move0@30,10? ");
    desktop.RunUntil([&] { return !listener.log.empty(); });
    EXPECT_EQ(listener.Take(), "move0@30,10! ");
    Move(40, 10, 1021, Button1Mask | Button3Mask);
    Move(50, 10, 1022, Button1Mask | Button3Mask);
    EXPECT_EQ(listener.Take(), "move7@40,10 move7@50,10 ");
    ZelSetMouseSpeedValue(speed);
}

TEST_F(GraphicWindow, KeyTranslatorTurnsAPressHeldStillIntoALongOne)
{
    Listener listener(*window);
    window->SetKeyTranslatorMode(1);
    Press(1, 1000);
    EXPECT_EQ(listener.Take(), "");
    desktop.RunUntil([&] { return !listener.log.empty(); });
    EXPECT_EQ(listener.Take(), "long-press ");
}

TEST_F(GraphicWindow, PositionsAreScaledFromTheViewportUnderThePointer)
{
    auto* viewpoint = new Zel3DViewpoint;
    viewpoint->SetStretchRectangle({100, 0, 50, 50}); // the lower right part of a window of 200 x 100
    window->AddViewpoint(viewpoint, 0);
    ZelMotionEvent motion;
    motion._x = 125;
    motion._y = 75;
    window->ComputeMousePositionInVp(&motion, 0);
    EXPECT_FLOAT_EQ(motion._viewportPosition.x, 100); // its middle is the window's middle
    EXPECT_FLOAT_EQ(motion._viewportPosition.y, 50);
    motion._x = 10;
    window->ComputeMousePositionInVp(&motion, 0);
    EXPECT_FLOAT_EQ(motion._viewportPosition.x, 10);

    Listener listener(*window);
    listener.then = [&](ZelNotification* event) { motion = static_cast<ZelMotionEvent&>(*event); };
    window->SetKeyTranslatorMode(1);
    Move(125, 75, 1000);
    EXPECT_FLOAT_EQ(motion._viewportPosition.x, 100) << "as a gesture";
}

// --- Windows that end while they are busy ---

TEST_F(GraphicWindow, MayEndInsideAnyOfItsEvents)
{
    const struct {
        const char* what;
        std::function<void(GraphicWindow&)> act;
    } cases[] = {
        {"press with modifiers", [](GraphicWindow& t) { t.Press(1, 1000, ShiftMask | ControlMask); }},
        {"release with modifiers", [](GraphicWindow& t) { t.Release(1, 1000, ShiftMask); }},
        {"motion", [](GraphicWindow& t) { t.Move(10, 10, 1000); }},
        {"key", [](GraphicWindow& t) { t.Key(KeyPress, XK_Left); }},
        {"resize", [](GraphicWindow& t) { t.window->ResizeWindow(40, 40); }},
        {"translated release",
         [](GraphicWindow& t) {
             t.window->SetKeyTranslatorMode(1);
             t.Press(1, 1000);
             t.Release(1, 1001);
         }},
        {"long press",
         [](GraphicWindow& t) {
             t.window->SetKeyTranslatorMode(1);
             t.Press(1, 1000);
             t.desktop.RunUntil([&] { return !t.window; });
         }},
    };
    for (const auto& [what, act] : cases) {
        SCOPED_TRACE(what);
        if (!window) window = Open();
        Listener listener(*window);
        listener.then = [this](ZelNotification*) {
            if (Window* ended = std::exchange(window, nullptr)) ended->Release();
        };
        act(*this);
        EXPECT_EQ(Window::s_alive, 0);
        desktop.Settle();
    }
}

TEST_F(GraphicWindow, MayEndInAnEarlierCallbackOfItsWidget)
{
    // Xt goes on to our handlers with what it copied before.
    const auto end = [](Widget, XtPointer test, XtPointer) {
        if (Window* ended = std::exchange(static_cast<GraphicWindow*>(test)->window, nullptr)) ended->Release();
    };
    const auto endHandler = [](Widget, XtPointer test, XEvent*, Boolean*) {
        if (Window* ended = std::exchange(static_cast<GraphicWindow*>(test)->window, nullptr)) ended->Release();
    };
    Widget widget = window->GetWidget();
    XtInsertEventHandler(widget, PointerMotionMask, False, endHandler, this, XtListHead);
    Move(10, 10, 1000);
    EXPECT_EQ(Window::s_alive, 0);

    window = Open();
    widget = window->GetWidget();
    XtRemoveAllCallbacks(widget, const_cast<char*>("destroyCallback"));
    XtAddCallback(widget, const_cast<char*>("destroyCallback"), end, this);
    XtAddCallback(widget, const_cast<char*>("destroyCallback"), ZelGraphicWindow::InterpretDestroyEvent, window);
    XtDestroyWidget(widget);
    desktop.Settle();
    EXPECT_EQ(Window::s_alive, 0);
}

TEST_F(GraphicWindow, KeepsItselfWhileWindowsAreLocked)
{
    ++ZelGraphicWindow::_nb_lock;
    std::exchange(window, nullptr)->Release();
    EXPECT_EQ(Window::s_alive, 1);
    EXPECT_EQ(ZelGraphicWindow::DestroyLockedGraphicWindow(), 1);
    EXPECT_EQ(Window::s_alive, 0);
    EXPECT_EQ(ZelGraphicWindow::DestroyLockedGraphicWindow(), 0);
    --ZelGraphicWindow::_nb_lock;
}

// --- Delayed calls ---

struct Target : ZelBaseUnknown {
    std::vector<int> calls;
    void Call(void* data) { calls.push_back(int(reinterpret_cast<intptr_t>(data))); }
    static constexpr auto operation = static_cast<ZelGraphicWindow::DelayedOperation>(&Target::Call);
};

TEST_F(GraphicWindow, DelayedCallsRunOnceUnlessTheyAreCancelled)
{
    Target target;
    Window* other = Open();
    const auto schedule = [&](Window* from, intptr_t value, unsigned int delay) {
        return from->SetDelayedCall(delay, &target, Target::operation, reinterpret_cast<void*>(value));
    };
    schedule(window, 1, 3'600'000);
    const unsigned long cancelled = schedule(window, 2, 1);
    schedule(other, 3, 1);
    schedule(window, 4, 1);
    window->CancelDelayedCall(cancelled);
    window->CancelDelayedCall(cancelled); // Xt has given it up
    other->Release();
    desktop.RunUntil([&] { return !target.calls.empty(); });

    schedule(window, 5, 1);
    std::exchange(window, nullptr)->Release();
    desktop.RunFor(20);
    EXPECT_EQ(target.calls, std::vector{4});
}

// --- Walls ---

TEST_F(GraphicWindow, SlavesHandTheirInputToTheirMaster)
{
    Window* master = Open();
    Listener atMaster(*master), atSlave(*window);
    master->AddSlaveWindow(window);
    master->AddSlaveWindow(window);
    EXPECT_EQ(master->GetNbSlaveWindow(), 1);
    EXPECT_TRUE(master->GetSlaveMode() && window->GetSlaveMode());
    EXPECT_EQ(GetSlaveOGLBehaviour(master), 0);

    Press(1, 1000);
    window->SetWallMode(1);
    Press(2, 1001);
    Move(0, 10, 1002);
    Key(KeyPress, XK_a);
    EXPECT_EQ(atMaster.Take(), "press2 key1 ");
    EXPECT_EQ(atSlave.Take(), "");

    master->RemoveSlaveWindow(master);
    master->Release();
    EXPECT_EQ(window->GetVirtualWindow(), nullptr);
    Press(1, 2000);
    EXPECT_EQ(atSlave.Take(), "press1 ");
}

// --- Without drawing area ---

TEST(ContainerWindow, HoldsViewpointsWithoutDisplay)
{
    auto* window = new ZelGraphicWindow(320, 200);
    {
        Listener listener(*window);
        window->Create(nullptr);
        window->AddViewpoint(new Zel3DViewpoint, 1);
        window->ResizeWindow(100, 50);
        ZelPressEvent press;
        press._button = 2;
        window->SendButtonPressed(press);
        EXPECT_EQ(listener.Take(), "resize press2 ");
    }
    EXPECT_EQ(window->SetDelayedCall(1, window, nullptr, nullptr), 0u);
    EXPECT_EQ(window->GetWindow(), 0u);
    EXPECT_EQ(window->SetContext(), 0);
    window->SetStereoMode(1, 0.5f);
    EXPECT_EQ(window->GetStereoMode(), 0);
    window->Release();
}

// --- Animations ---

class Counting : public ZelVisuAnimation {
public:
    Counting(float duration, int& steps) : ZelVisuAnimation(duration, 0, 1, 0), m_steps(steps) {}
    void GoToStep() override
    {
        ++m_steps;
        last = GetValue();
        if (then) std::exchange(then, nullptr)();
    }
    std::function<void()> then;
    static inline float last;

private:
    int& m_steps;
};

TEST(WindowAnimations, RunToTheirEndAndGo)
{
    auto* window = new ZelGraphicWindow(10, 10);
    const auto add = [&](Counting* animation) {
        ZelVisuAnimationWeakRef* reference = animation->GetWeakRef();
        window->AddAnimation(reference);
        window->AddAnimation(reference);
        reference->Release();
    };
    EXPECT_EQ(window->AlarmClockForAnimations(), -1);
    int steps = 0;
    auto* animation = new Counting(100, steps);
    animation->FirstValuation(25);
    add(animation);
    window->StepAnimations();
    EXPECT_EQ(steps, 1);
    EXPECT_FLOAT_EQ(Counting::last, 25);
    EXPECT_EQ(window->AlarmClockForAnimations(), 0);

    // A subscriber aborts everything inside a step, and starts the next move.
    int later = 0;
    animation->then = [&] {
        window->AbortAllAnimations(1);
        add(new Counting(0, later));
    };
    window->StepAnimations();
    EXPECT_EQ(steps, 3); // its own, and the jump to the end
    EXPECT_FLOAT_EQ(Counting::last, 100);
    window->StepAnimations(); // the first one has no time yet
    window->StepAnimations();
    EXPECT_EQ(later, 2);
    EXPECT_EQ(window->AlarmClockForAnimations(), -1);

    auto* last = new Counting(100, steps);
    last->then = [&] { std::exchange(window, nullptr)->Release(); };
    add(last);
    ZelGraphicWindow* closing = window;
    closing->StepAnimations();
    EXPECT_EQ(window, nullptr);
}

} // namespace
