// A display may close while its widgets live. Motif then keeps pixmaps of its screen, and frees them on a later display
// that lies in the same place.
#include <gtest/gtest.h> // before the macros of the X headers

#include "tests/support/Desktop.h"

#include "kernel/supports/ZelGraphicWindow.h"

#include <X11/Shell.h>
#include <X11/StringDefs.h>
#include <Xm/DrawingA.h>

namespace {
class Window : public ZelGraphicWindow {
public:
    Window() : ZelGraphicWindow(200, 100) {}
};

TEST(ClosedDisplay, LeavesTheWindowWithoutAWidget)
{
    Desktop desktop;
    XSetErrorHandler([](Display*, XErrorEvent*) { return 0; }); // of what Motif frees
    const XtAppContext application = XtWidgetToApplicationContext(desktop.area);
    for (int time = 0; time < 2; ++time) { // the next display is another one, wherever it lies in memory
        int none = 0;
        Display* const display = XtOpenDisplay(application, nullptr, "other", "Other", nullptr, 0, &none, nullptr);
        ASSERT_TRUE(display);
        const Widget shell = XtVaAppCreateShell("other", "Other", topLevelShellWidgetClass, display, XtNwidth, 100,
                                                XtNheight, 80, nullptr);
        const Widget area = XtVaCreateManagedWidget("area", xmDrawingAreaWidgetClass, shell, nullptr);
        XtRealizeWidget(shell);
        const auto window = ZelRef<Window>::Take(new Window);
        window->Create(area);
        desktop.Settle();
        EXPECT_NE(window->GetWidget(), nullptr);
        XtCloseDisplay(display);
        EXPECT_EQ(window->GetWidget(), nullptr);
    }
}
}
