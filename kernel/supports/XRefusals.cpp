#include "kernel/supports/XRefusals.h"

#include <X11/Xlib.h>

#include <mutex>

using namespace zel;

namespace {

std::mutex s_mutex;
Display* s_display;
int s_count;
XErrorHandler s_former;

int Handle(Display* display, XErrorEvent* error)
{
    if (display != s_display) return s_former ? s_former(display, error) : 0;
    ++s_count;
    return 0;
}

} // namespace

XRefusals::XRefusals(_XDisplay* display)
{
    s_mutex.lock();
    XSync(display, False); // earlier errors aren't ours
    s_display = display;
    s_count = 0;
    s_former = XSetErrorHandler(Handle);
}

XRefusals::~XRefusals()
{
    XSync(s_display, False);
    XSetErrorHandler(s_former);
    s_mutex.unlock();
}

bool XRefusals::Any() const
{
    XSync(s_display, False);
    return s_count != 0;
}
