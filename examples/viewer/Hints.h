#pragma once

#include "kernel/interaction/ZelVizHandlers.h"

#include <X11/Intrinsic.h>

// Shows what the viewer has to say: its pointer shapes in the drawing area, its texts in the title of the window.
class Hints : public ZelVizCursor, public ZelVizStatusBarHandler {
public:
    Hints(Widget shell, Widget area) : m_shell(shell), m_area(area) {}
    ZelVizStyle ChangeCursor(ZelVizStyle style) override;
    void ShowTemporaryText(ZelUnicodeString text) override;

private:
    const Widget m_shell, m_area;
    ZelVizStyle m_style = Default;
};
