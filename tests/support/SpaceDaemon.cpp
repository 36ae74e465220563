#include "tests/support/SpaceDaemon.h"

#include <X11/Xatom.h>

#include <algorithm>

SpaceDaemon::SpaceDaemon(Window client, unsigned char device) : m_display(XOpenDisplay(nullptr)), m_client(client)
{
    const Window root = DefaultRootWindow(m_display);
    const auto atom = [&](const char* name) { return XInternAtom(m_display, name, False); };
    atom("SpaceballButtonPressEventType");
    atom("SpaceballButtonReleaseEventType");
    m_window = XCreateSimpleWindow(m_display, root, 0, 0, 1, 1, 0, 0, 0);
    XStoreName(m_display, m_window, "Magellan Window");
    const unsigned char identity[] = {device, 0, 1};
    XChangeProperty(m_display, root, atom("SpaceballMotionEventType"), XA_INTEGER, 8, PropModeReplace, identity, 3);
    XChangeProperty(m_display, root, atom("CommandEvent"), XA_WINDOW, 32, PropModeReplace,
                    reinterpret_cast<unsigned char*>(&m_window), 1);
    XSync(m_display, False);
}

SpaceDaemon::~SpaceDaemon() { XCloseDisplay(m_display); }

bool SpaceDaemon::IsAsked()
{
    XSync(m_display, False);
    while (XPending(m_display)) {
        XEvent event;
        XNextEvent(m_display, &event);
        if (event.type != ClientMessage || event.xclient.data.s[2] != 1) continue;
        const auto half = [&](int i) { return Window(static_cast<unsigned short>(event.xclient.data.s[i])); };
        m_isAsked |= (half(0) << 16 | half(1)) == m_client;
    }
    return m_isAsked;
}

void SpaceDaemon::Send(const char* type, const short (&words)[8])
{
    if (!IsAsked()) return;
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = m_client;
    event.xclient.message_type = XInternAtom(m_display, type, False);
    event.xclient.format = 16;
    std::copy_n(words, 8, event.xclient.data.s);
    XSendEvent(m_display, m_client, False, NoEventMask, &event);
    XSync(m_display, False);
}

void SpaceDaemon::Push(short x, short y, short z, short aboutX, short aboutY, short aboutZ)
{
    Send("SpaceballMotionEventType", {0, 0, x, y, z, aboutX, aboutY, aboutZ});
}

void SpaceDaemon::Press(short button) { Send("SpaceballButtonPressEventType", {0, 0, button}); }
void SpaceDaemon::Release(short button) { Send("SpaceballButtonReleaseEventType", {0, 0, button}); }
