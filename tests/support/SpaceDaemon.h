// A stand-in for the program that serves a 3D mouse: it announces itself on the display as that does, and a test pushes
// the mouse. It has a connection of its own.
#pragma once

#include <X11/Xlib.h>

class SpaceDaemon {
public:
    // Other tests on the same display may see it, too: it serves the given window only.
    explicit SpaceDaemon(Window client, unsigned char device = 0);
    ~SpaceDaemon(); // it dies as a program does: its atoms stay, its window goes
    SpaceDaemon(const SpaceDaemon&) = delete;
    SpaceDaemon& operator=(const SpaceDaemon&) = delete;

    bool IsAsked(); // to send to that window
    void Push(short x, short y, short z, short aboutX, short aboutY, short aboutZ);
    void Press(short button);
    void Release(short button);

private:
    void Send(const char* type, const short (&words)[8]);

    Display* const m_display;
    const Window m_client;
    Window m_window;
    bool m_isAsked = false;
};
