#include "plugins/opengl/XAnswers.h"

#include <X11/Xlibint.h> // error handlers of a single connection

using namespace zel;

XAnswers::XAnswers(Display* display) : m_display(display)
{
    const auto count = [](Display*, xReply* reply, char*, int, XPointer refusals) -> Bool {
        if (reply->generic.type != X_Error) return False;
        ++*reinterpret_cast<std::atomic<int>*>(refusals);
        return True;
    };
    LockDisplay(display);
    m_handler.reset(new _XAsyncHandler{display->async_handlers, count, reinterpret_cast<XPointer>(&m_refusals)});
    display->async_handlers = m_handler.get();
    UnlockDisplay(display);

    const auto note = [](Display*, void* lost) { *static_cast<std::atomic<bool>*>(lost) = true; };
    XSetIOErrorExitHandler(display, note, &m_lost);
}

XAnswers::~XAnswers() = default;

int XAnswers::CountRefusals()
{
    XSync(m_display, False);
    return m_refusals;
}

void XAnswers::Watch(unsigned long window)
{
    std::scoped_lock lock(m_windowsLock);
    XSync(m_display, False);
    ReadEnds(); // the same id may have been that of another window
    XSelectInput(m_display, window, StructureNotifyMask);
    Window root;
    int x, y;
    unsigned int width, height, border, depth;
    if (XGetGeometry(m_display, window, &root, &x, &y, &width, &height, &border, &depth)) m_windows.insert(window);
}

bool XAnswers::HasWindow(unsigned long window)
{
    std::scoped_lock lock(m_windowsLock);
    ReadEnds();
    return m_windows.count(window) != 0;
}

void XAnswers::ReadEnds()
{
    while (XEventsQueued(m_display, QueuedAfterReading)) {
        XEvent event;
        XNextEvent(m_display, &event);
        if (event.type == DestroyNotify) m_windows.erase(event.xdestroywindow.window);
    }
}
