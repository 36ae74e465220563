// Somebody with a mouse and a keyboard in the window of a viewer. Every action is an X event that goes the way of real
// ones, after all that the window still had to do.
#pragma once

#include "tests/support/Desktop.h"

class ZelVizViewer;

class User {
public:
    User(Desktop& desktop, ZelVizViewer& viewer) : m_desktop(desktop), m_viewer(&viewer) {}

    void MoveTo(int x, int y); // pixels, y downwards
    // The window, from where the pointer is; NotifyUngrab: at the end of a drag.
    void Leave(int mode = NotifyNormal);
    void Enter(int x, int y); // without a motion, as when a window in front closes
    void Press(unsigned int button);
    void Release(unsigned int button);
    void DoubleClick(unsigned int button);
    void ForgetButtons() { m_buttons = 0; }                        // another window has seen them go up
    void TurnWheel(int steps);                                     // forwards, or back
    void Hold(unsigned int modifiers) { m_modifiers = modifiers; } // ShiftMask and the like, from now on
    void Strike(KeySym key, unsigned int modifiers = 0);
    bool m_waits = true; // false: the window never comes to rest, as in a flight
    Time m_pause = 1000; // before each event: neither fast motions nor double clicks by chance

private:
    void Send(XEvent event, int type);
    void Cross(int type, int mode);

    Desktop& m_desktop;
    ZelVizViewer* m_viewer; // may end inside any event: nothing is sent after that
    int m_x = 0, m_y = 0;
    unsigned int m_buttons = 0, m_modifiers = 0;
    Time m_time = 1000;
};
