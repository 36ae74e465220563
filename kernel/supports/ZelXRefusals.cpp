#include "kernel/supports/ZelXRefusals.h"

#include <X11/Xlib.h>

#include <mutex>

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

ZelXRefusals::ZelXRefusals(_XDisplay* display)
{
    s_mutex.lock();
    XSync(display, False); // earlier errors aren't ours
    s_display = display;
    s_count = 0;
    s_former = XSetErrorHandler(Handle);
}

ZelXRefusals::~ZelXRefusals()
{
    XSync(s_display, False);
    XSetErrorHandler(s_former);
    s_mutex.unlock();
}

bool ZelXRefusals::Any() const
{
    XSync(s_display, False);
    return s_count != 0;
}
