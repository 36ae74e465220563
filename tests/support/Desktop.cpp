#include "tests/support/Desktop.h"

#include "kernel/supports/ZelGraphicWindow.h"

#include <X11/Shell.h>
#include <X11/Xutil.h>
#include <X11/extensions/Xcomposite.h>
#include <Xm/BulletinB.h>

#include <cstdio>

Desktop::Desktop()
{
    // A server starts anew when its last client leaves, and refuses others meanwhile: this one stays.
    static const Display* const s_stays = (XtToolkitInitialize(), XOpenDisplay(nullptr));
    if (!s_stays) { // tests run on a server of their own
        std::fputs("There is no display: DISPLAY must name one\n", stderr);
        std::abort();
    }
    app = XtCreateApplicationContext();
    int argc = 0;
    display = XtOpenDisplay(app, nullptr, "test", "Test", nullptr, 0, &argc, nullptr);
    shell = XtVaAppCreateShell("test", "Test", applicationShellWidgetClass, display, XtNwidth, 640, XtNheight, 480,
                               nullptr);
    area = XtCreateManagedWidget("area", xmBulletinBoardWidgetClass, shell, nullptr, 0);
    XtRealizeWidget(shell);
    // Programs that run at the same time put their windows into the same place: each one keeps its own pixels.
    XCompositeRedirectWindow(display, XtWindow(shell), CompositeRedirectAutomatic);
    Settle();
}

Desktop::~Desktop()
{
    XtDestroyWidget(shell);
    Settle();
    XtDestroyApplicationContext(app);
}

void Desktop::Settle()
{
    do {
        XSync(display, False);
        while (const XtInputMask pending = XtAppPending(app)) XtAppProcessEvent(app, pending);
        XSync(display, False);
    } while (XPending(display));
}

void Desktop::RunFor(int milliseconds)
{
    bool isOver = false;
    XtAppAddTimeOut(
        app, unsigned(milliseconds), [](XtPointer over, XtIntervalId*) { *static_cast<bool*>(over) = true; }, &isOver);
    while (!isOver) XtAppProcessEvent(app, XtIMAll);
}

bool Desktop::RunUntil(const std::function<bool()>& isDone)
{
    for (int turn = 0; turn < 6000 && !isDone(); ++turn) RunFor(10);
    return isDone();
}

void Desktop::UseDefaultVisual(Display* display)
{
    if (ZelGraphicWindow::_visual) return;
    XVisualInfo wanted;
    wanted.visualid = XVisualIDFromVisual(DefaultVisual(display, DefaultScreen(display)));
    int count;
    ZelGraphicWindow::_visual = XGetVisualInfo(display, VisualIDMask, &wanted, &count);
}
