#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"

#include "tests/support/User.h"

#include <cstdlib>
#include <utility>

void User::Send(XEvent event, int type)
{
    if (m_waits) m_desktop.Settle(); // while a frame waits, windows care for the latest motion only
    if (ZelVizViewer::GetViewerClassList().Locate(m_viewer) < 0) return;
    ZelGraphicWindow* window = m_viewer->GetSupport();
    event.xbutton.type = type;
    event.xbutton.display = m_desktop.display;
    event.xbutton.window = window->GetWindow();
    event.xbutton.root = DefaultRootWindow(m_desktop.display);
    event.xbutton.same_screen = True;
    event.xbutton.x = m_x;
    event.xbutton.y = m_y;
    event.xbutton.time = m_time += m_pause;
    event.xbutton.state |= m_buttons | m_modifiers;
    if (type == ButtonPress && event.xbutton.button < Button4)   // wheels aren't held
        m_buttons |= (Button1Mask << event.xbutton.button) >> 1; // first: it may go up inside
    if (type == KeyPress || type == KeyRelease)
        ZelGraphicWindow::InterpretKeyboardEvent(window->GetWidget(), window, &event); // without the keyboard's focus
    else
        XtDispatchEvent(&event);
}

void User::MoveTo(int x, int y)
{
    m_x = x;
    m_y = y;
    Send({}, MotionNotify);
}

void User::Leave(int mode) { Cross(LeaveNotify, mode); }

void User::Enter(int x, int y)
{
    m_x = x;
    m_y = y;
    Cross(EnterNotify, NotifyNormal);
}

void User::Cross(int type, int mode)
{
    XEvent event = {};
    event.xcrossing.mode = mode;
    event.xcrossing.detail = NotifyAncestor;
    if (m_waits) m_desktop.Settle();
    const ZelGraphicWindow& window = *m_viewer->GetSupport();
    event.xcrossing.type = type;
    event.xcrossing.time = m_time += m_pause;
    event.xcrossing.display = m_desktop.display;
    event.xcrossing.window = window.GetWindow();
    event.xcrossing.x = m_x;
    event.xcrossing.y = m_y;
    event.xcrossing.state = m_buttons | m_modifiers;
    XtDispatchEvent(&event);
}

void User::Press(unsigned int button)
{
    XEvent event = {};
    event.xbutton.button = button;
    Send(event, ButtonPress);
}

void User::Release(unsigned int button)
{
    XEvent event = {};
    event.xbutton.button = button;
    Send(event, ButtonRelease);
    m_buttons &= ~(Button1Mask << (button - 1));
}

void User::TurnWheel(int steps)
{
    XEvent event = {};
    event.xbutton.button = steps > 0 ? Button4 : Button5;
    for (int i = 0; i < std::abs(steps); ++i) Send(event, ButtonPress);
}

void User::DoubleClick(unsigned int button)
{
    Press(button);
    const Time pause = std::exchange(m_pause, 10);
    Release(button);
    Press(button);
    Release(button);
    m_pause = pause;
}

void User::Strike(KeySym key, unsigned int modifiers)
{
    XEvent event = {};
    event.xkey.keycode = XKeysymToKeycode(m_desktop.display, key);
    event.xkey.state = modifiers;
    Send(event, KeyPress);
    Send(event, KeyRelease);
}
