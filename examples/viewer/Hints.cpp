#include "examples/viewer/Hints.h"

#include <X11/Shell.h>
#include <X11/cursorfont.h>

#include <utility>

ZelVizCursor::ZelVizStyle Hints::ChangeCursor(ZelVizStyle style)
{
    const auto getShape = [&] {
        switch (style) {
        case Hand: return XC_hand2;
        case Pan: return XC_fleur;
        case Zoom: return XC_sizing;
        case Target: return XC_tcross;
        case Fly: return XC_top_side;
        case FlyBackwards: return XC_bottom_side;
        case Rotate: return XC_exchange;
        case Drag: return XC_hand1;
        default: return XC_left_ptr;
        }
    };
    if (Display* display = XtDisplay(m_area); display && XtIsRealized(m_area)) {
        const Cursor cursor = XCreateFontCursor(display, getShape());
        XDefineCursor(display, XtWindow(m_area), cursor);
        XFreeCursor(display, cursor);
    }
    return std::exchange(m_style, style);
}

void Hints::ShowTemporaryText(ZelUnicodeString text)
{
    XtVaSetValues(m_shell, XtNtitle, text.IsEmpty() ? "Viewer" : text.ConvertToChar(), nullptr);
}
