// An application's window on the test's X server: the shell that drawing areas are made in, and its event loop.
// Includes the X headers.
#pragma once

#include <X11/Intrinsic.h>

#include <functional>

class Desktop {
public:
    Desktop();
    ~Desktop();
    Desktop(const Desktop&) = delete;
    Desktop& operator=(const Desktop&) = delete;

    void Settle(); // until the server has nothing more to tell
    void RunFor(int milliseconds);
    bool RunUntil(const std::function<bool()>& isDone); // false: it didn't come true within a minute
    static void UseDefaultVisual(Display* display);     // for graphic windows, when no driver chooses one

    XtAppContext app;
    Display* display;
    Widget shell, area; // realised; drawing areas go into the area
};
