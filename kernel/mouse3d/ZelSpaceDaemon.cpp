#include "kernel/mouse3d/ZelSpaceDaemon.h"

#include "kernel/supports/XRefusals.h"
#include "platform/framework/ZelEnvironment.h"

#include <X11/Xlib.h>

#include <cstring>

using namespace zel;

int ZelSpaceIsDriverInstalled(_XDisplay* display)
{
    if (ZelGetEnv("ZelVRStartSpaceDaemon")) return 1;
    return !ZelGetEnv("ZelVRDoNotStartSpaceDaemon") && ZelSpaceGetDriverWindow(display) != 0;
}

unsigned long ZelSpaceGetDriverWindow(_XDisplay* display)
{
    // Without the atom it has never run here.
    if (!display || !XInternAtom(display, ZelSpaceDaemonProtocol.motion, True)) return 0;
    const XRefusals refusals(display); // windows may end while we ask for their names
    Window root, parent, *children = nullptr, found = 0;
    unsigned int count = 0;
    if (!XQueryTree(display, DefaultRootWindow(display), &root, &parent, &children, &count)) return 0;
    for (unsigned int i = 0; i < count && !found; ++i) {
        char* name = nullptr;
        if (!XFetchName(display, children[i], &name) || !name) continue;
        if (std::strcmp(name, ZelSpaceDaemonProtocol.window) == 0) found = children[i];
        XFree(name);
    }
    if (children) XFree(children);
    return found;
}
