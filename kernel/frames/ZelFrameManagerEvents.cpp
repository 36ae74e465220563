#include "kernel/frames/ZelFrameManager.h"

#include "platform/commands/ZelRecord.h"
#include "platform/threads/ZelThreads.h"

#include <utility>

#include <poll.h>

#include <X11/Shell.h>
#include <X11/StringDefs.h>
#include <X11/Xlibint.h> // last, for its macros: the queue of events

namespace {
// Behind all events that have come, so that motions still share the frame. The way over the server would cost each
// frame the delay of the line.
void PutIntoQueue(Display* display, Window window, Atom type)
{
    XEventsQueued(display, QueuedAfterReading);
    constexpr int sent = 0x80, format = 32;
    xEvent message{};
    message.u.u.type = ClientMessage | sent;
    message.u.u.detail = format;
    message.u.u.sequenceNumber = CARD16(LastKnownRequestProcessed(display));
    message.u.clientMessage.window = CARD32(window);
    message.u.clientMessage.u.l.type = CARD32(type);
    LockDisplay(display);
    _XEnq(display, &message);
    UnlockDisplay(display);
}

void SendOverServer(Display* display, Window window, Atom type)
{
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.send_event = True;
    event.xclient.display = display;
    event.xclient.window = window;
    event.xclient.message_type = type;
    event.xclient.format = 32;
    XSendEvent(display, window, True, NoEventMask, &event);
}

bool HasRequests(Display* display) { return display->bufptr != display->buffer; }

// Sends what widgets ask of the server, as the toolkit does when its queue is empty: it never is while frames follow
// each other. Most widgets draw only when they are answered. Tells whether that happens in time.
bool SendRequests(XtAppContext context, int milliseconds)
{
    Display** displays = nullptr;
    Cardinal count = 0;
    XtGetDisplays(context, &displays, &count);
    bool isAnswered = false;
    for (Cardinal i = 0; i < count; ++i) {
        if (!HasRequests(displays[i])) continue;
        pollfd connection{ConnectionNumber(displays[i]), POLLIN, 0};
        isAnswered |= XEventsQueued(displays[i], QueuedAfterFlush) || poll(&connection, 1, milliseconds) > 0;
    }
    XtFree(reinterpret_cast<char*>(displays));
    return isAnswered;
}

void Interpret(Widget widget, XtPointer manager, XEvent* event, Boolean*)
{
    ZelFrameManager::InterpretClientMessageEvent(widget, manager, event);
}
}

void ZelFrameManager::SetAppContext(_XtAppStruct* context)
{
    if (!m_appContext) m_appContext = context;
}

void ZelFrameManager::InitEventLoopCB()
{
    if (!m_appContext || m_hiddenShell) return;
    Display** displays = nullptr;
    Cardinal count = 0;
    XtGetDisplays(m_appContext, &displays, &count);
    Display* display = count ? displays[0] : nullptr;
    XtFree(reinterpret_cast<char*>(displays));
    if (!display) return;

    char name[] = "zelFrames", className[] = "ZelFrames";
    Arg arguments[3];
    XtSetArg(arguments[0], XtNmappedWhenManaged, False);
    XtSetArg(arguments[1], XtNwidth, 1); // without a size the toolkit ends the process
    XtSetArg(arguments[2], XtNheight, 1);
    m_hiddenShell = XtAppCreateShell(name, className, applicationShellWidgetClass, display, arguments, 3);
    XtRealizeWidget(m_hiddenShell);
    XtAddEventHandler(m_hiddenShell, NoEventMask, True, Interpret, this);
    m_wakeUpAtom = XInternAtom(display, "AtomID", False);
}

void ZelFrameManager::ReleaseEventLoopCB()
{
    if (m_hiddenShell) {
        XtRemoveEventHandler(m_hiddenShell, NoEventMask, True, Interpret, this);
        XtDestroyWidget(m_hiddenShell);
    }
    m_hiddenShell = nullptr;
    m_appContext = nullptr;
    m_eventPending = m_isMessageSent = false;
}

void ZelFrameManager::LeaveClosingDisplay(const void* display)
{
    if (m_hiddenShell && XtDisplay(m_hiddenShell) != display) return;
    m_hiddenShell = nullptr; // the next request makes another one, if there is a display left
    m_appContext = nullptr;  // which may end with the display
    m_eventPending = m_isMessageSent = false;
}

void ZelFrameManager::SendEventInEventLoop(ZelGraphicWindow* window)
{
    // A replayed session calls the turns itself.
    const ZelRecord* record = ZelRecord::GetMain();
    if (!window || !m_hiddenShell || !record || record->RecordMod() == 2) return;
    m_eventPending = true;
    if (std::exchange(m_isMessageSent, true)) return;

    if (m_loopThread == ZelThreads::GetCurrentThreadId())
        return PutIntoQueue(XtDisplay(m_hiddenShell), XtWindow(m_hiddenShell), m_wakeUpAtom);
    SendOverServer(XtDisplay(m_hiddenShell), XtWindow(m_hiddenShell), m_wakeUpAtom);
}

void ZelFrameManager::InterpretClientMessageEvent(_WidgetRec*, void* manager, _XEvent* event)
{
    auto* frames = static_cast<ZelFrameManager*>(manager);
    if (!frames || !event || !frames->m_hiddenShell || event->type != ClientMessage) return;
    if (event->xclient.message_type != frames->m_wakeUpAtom) return;
    frames->m_loopThread = ZelThreads::GetCurrentThreadId();

    // Once before each turn the message lets widgets draw first. A far server answers them during the turn.
    constexpr int patience = 2; // milliseconds
    const bool hasLetThem = std::exchange(frames->m_letsWidgetsDraw, false);
    const Widget shell = frames->m_hiddenShell;
    Display* const display = XtDisplay(shell);
    if (HasRequests(display) && !hasLetThem) SendOverServer(display, XtWindow(shell), None); // an answer in any case
    if (SendRequests(XtWidgetToApplicationContext(shell), hasLetThem ? 0 : patience) && !hasLetThem) {
        frames->m_letsWidgetsDraw = true;
        return PutIntoQueue(display, XtWindow(shell), frames->m_wakeUpAtom);
    }
    frames->m_isMessageSent = false;
    frames->DoDrawJob();
}
