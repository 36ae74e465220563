// Somebody with a mouse and a keyboard in the window of a viewer. Every action is an X event that goes the way of real
// ones, after all that the window still had to do.
#pragma once

#include "tests/support/Desktop.h"

class ZelVizViewer;

class User {
public:
    User(Desktop& desktop, ZelVizViewer& viewer) : m_desktop(desktop), m_viewer(&viewer) {}

    void MoveTo(int x, int y); // pixels, y downwards
    void Leave();              // the window, from where the pointer is
    void Press(unsigned int button);
    void Release(unsigned int button);
    void DoubleClick(unsigned int button);
    void TurnWheel(int steps);                                     // forwards, or back
    void Hold(unsigned int modifiers) { m_modifiers = modifiers; } // ShiftMask and the like, from now on
    void Strike(KeySym key, unsigned int modifiers = 0);
    bool m_waits = true; // false: the window never comes to rest, as in a flight

private:
    void Send(XEvent event, int type);

    Desktop& m_desktop;
    ZelVizViewer* m_viewer; // may end inside any event: nothing is sent after that
    int m_x = 0, m_y = 0;
    unsigned int m_buttons = 0, m_modifiers = 0;
    Time m_time = 1000, m_pause = 1000; // neither fast motions nor double clicks by chance
};
