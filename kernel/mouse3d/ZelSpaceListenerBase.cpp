#include "kernel/mouse3d/ZelSpaceListenerBase.h"

#include "kernel/mouse3d/ZelSpaceDaemon.h"
#include "kernel/supports/XRefusals.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "platform/framework/ZelCallbackManager.h"

#include <X11/Intrinsic.h>
#include <X11/StringDefs.h>

#include <algorithm>
#include <cstring>
#include <iterator>

using namespace zel;

namespace {

// The first items of a property of the root window, at most 32 bits. False: there is none of that format and length.
bool ReadRoot(Display* display, Atom name, int format, unsigned long count, void* out)
{
    Atom type;
    int found = 0;
    unsigned long items = 0, rest;
    unsigned char* data = nullptr;
    const int failed = XGetWindowProperty(display, DefaultRootWindow(display), name, 0, 1, False, AnyPropertyType,
                                          &type, &found, &items, &rest, &data);
    const bool read = failed == Success && data && found == format && items >= count;
    if (read) std::memcpy(out, data, format == 32 ? count * sizeof(long) : count); // Xlib widens items of 32 bits
    if (data) XFree(data);
    return read;
}

void OnShellEvent(Widget shell, XtPointer listener, XEvent* event, Boolean*)
{
    ZelSpaceListenerBase::SpaceCallback(shell, listener, event);
}

} // namespace

// --- Life ---

ZelSpaceListenerBase* ZelSpaceListenerBase::GetInstance()
{
    if (!s_instance) return new ZelSpaceListenerBase;
    s_instance->AddRef();
    return s_instance;
}

ZelSpaceListenerBase::ZelSpaceListenerBase()
    : m_calibration(ZelRef<ZelSpaceCalibration>::Take(ZelSpaceCalibration::GetInstance())),
      m_notification(ZelRef<ZelSpaceNotification>::Take(new ZelSpaceNotification))
{
    s_instance = this;
    m_calibration->SetListenerBase(this);
}

ZelSpaceListenerBase::~ZelSpaceListenerBase()
{
    while (!m_shells.empty()) StopListening(m_shells.back());
    m_calibration->SetListenerBase(nullptr);
    s_instance = nullptr;
}

// --- The shells ---

int ZelSpaceListenerBase::RegisterWindow(ZelGraphicWindow* window)
{
    if (!window) return -1;
    Widget shell = window->GetWidget();
    while (shell && !XtIsTopLevelShell(shell)) shell = XtParent(shell);
    if (!shell) return 0;
    if (std::ranges::find(m_shells, shell) == m_shells.end()) Listen(shell);
    if (!m_motion || !m_press || !m_release) FindDaemon(XtDisplay(shell));
    return 0;
}

void ZelSpaceListenerBase::Listen(_WidgetRec* shell)
{
    m_shells.push_back(shell);
    XtAddCallback(shell, XtNdestroyCallback, OnWidgetDestroy, this);
    XtAddEventHandler(shell, FocusChangeMask, True, OnShellEvent, this);
}

void ZelSpaceListenerBase::StopListening(_WidgetRec* shell)
{
    XtRemoveEventHandler(shell, FocusChangeMask, True, OnShellEvent, this);
    XtRemoveCallback(shell, XtNdestroyCallback, OnWidgetDestroy, this);
    std::erase(m_shells, shell);
}

void ZelSpaceListenerBase::OnWidgetDestroy(_WidgetRec* shell, void* listener, void*)
{
    auto& self = *static_cast<ZelSpaceListenerBase*>(listener);
    const bool hadMouse = !self.m_shells.empty() && self.m_shells.front() == shell;
    self.StopListening(shell);
    if (hadMouse) self.ForceActiveWindow(1); // the next one gets it
}

void ZelSpaceListenerBase::FindDaemon(_XDisplay* display)
{
    m_motion = XInternAtom(display, ZelSpaceDaemonProtocol.motion, True);
    m_press = XInternAtom(display, ZelSpaceDaemonProtocol.press, True);
    m_release = XInternAtom(display, ZelSpaceDaemonProtocol.release, True);
    unsigned char device[3];
    if (m_motion && m_press && m_release && ReadRoot(display, m_motion, 8, std::size(device), device))
        m_calibration->SetSpaceDeviceID(device[0], device[2]);
}

int ZelSpaceListenerBase::ForceActiveWindow(int announce)
{
    if (m_shells.empty() || !XtIsRealized(m_shells.front())) return -1;
    Display* const display = XtDisplay(m_shells.front());
    if (!display) return -2;
    const Atom command = XInternAtom(display, ZelSpaceDaemonProtocol.command, True);
    if (!command) return -3;
    Window daemon = 0;
    if (!ReadRoot(display, command, 32, 1, &daemon)) return -4;

    const XRefusals refusals(display); // it may have died without taking its property away
    const unsigned long window = announce ? XtWindow(m_shells.front()) : 1;
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = daemon;
    event.xclient.message_type = command;
    event.xclient.format = 16;
    event.xclient.data.s[0] = short(window >> 16);
    event.xclient.data.s[1] = short(window);
    event.xclient.data.s[2] = ZelSpaceDaemonProtocol.takeWindow;
    XSendEvent(display, daemon, False, NoEventMask, &event);
    return refusals.Any() ? -4 : 0;
}

// --- What the mouse does ---

void ZelSpaceListenerBase::SpaceCallback(_WidgetRec* shell, void* listener, _XEvent* event)
{
    if (!listener || !event) return;
    const auto alive = ZelRef<ZelSpaceListenerBase>::Share(static_cast<ZelSpaceListenerBase*>(listener));
    if (event->type == FocusIn) { // of several windows and applications, this one has the mouse now
        const auto found = std::ranges::find(alive->m_shells, shell);
        if (found != alive->m_shells.end()) std::iter_swap(alive->m_shells.begin(), found);
        alive->ForceActiveWindow(1);
    }
    // When another application gets the mouse, the word that it rests goes there, too. If it is still ours and pushed,
    // its next message goes on.
    const auto& focus = event->xfocus;
    const bool isGrab = focus.mode == NotifyGrab || focus.mode == NotifyUngrab; // by a menu, say
    if (event->type == FocusOut && !isGrab && focus.detail != NotifyInferior) alive->TellMotion({});
    if (event->type == ClientMessage) alive->Interpret(*event);
}

void ZelSpaceListenerBase::TellMotion(const std::array<short, 6>& raw)
{
    ZelTypeSpaceEvent_s record;
    record.type = ZelTypeSpaceEvent_s::Motion;
    m_calibration->Calibrate(raw.data(), record.matrix);
    OnEvent(&record);
}

void ZelSpaceListenerBase::Interpret(_XEvent& event)
{
    const Atom type = event.xclient.message_type;
    if (type && type == m_motion) {
        // The mouse is faster than the picture.
        const auto isMotion = [](Display*, XEvent* next, XPointer motion) {
            return Bool(next->type == ClientMessage && next->xclient.message_type == *reinterpret_cast<Atom*>(motion));
        };
        XEvent last = event, next;
        while (XCheckIfEvent(event.xclient.display, &next, isMotion, reinterpret_cast<XPointer>(&m_motion)))
            last = next;
        std::array<short, 6> raw;
        std::copy_n(last.xclient.data.s + 2, raw.size(), raw.begin());
        raw[2] = short(-raw[2]); // its z axes run into the screen
        raw[5] = short(-raw[5]);
        TellMotion(raw);
    } else if (type && (type == m_press || type == m_release)) {
        ZelTypeSpaceEvent_s record;
        record.type = ZelTypeSpaceEvent_s::Button;
        record.button = event.xclient.data.s[2];
        record.pressed = type == m_press;
        OnEvent(&record);
    }
}

int ZelSpaceListenerBase::OnEvent(const ZelTypeSpaceEvent_s* event)
{
    if (!event) return -1;
    m_notification->_event = *event;
    GetCallbackManager()->DispatchCallbacks(DEVICE_EVENT(), m_notification.Get());
    return 0;
}
