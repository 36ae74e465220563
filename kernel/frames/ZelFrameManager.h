#pragma once

#include "platform/framework/ZelList.h"
#include "platform/framework/ZelRef.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <vector>

class ZelERunGraphics;
class ZelGWFrames;
class ZelGraphicWindow;
class ZelPassLauncher;
struct _WidgetRec; // behind the Widget, XtAppContext and XEvent of the X headers, which stay out of here
struct _XtAppStruct;
union _XEvent;

// Turns draw requests into frames. All requests for a window between two turns give one frame; a message to a hidden
// window of its own makes the event loop of the application call the next turn, which takes every pending frame on by
// one step. Used on the thread of the event loop only, but passes on other threads may ask for frames.
//
// Callbacks and passes may end windows and viewers, ask for frames and even for another turn: what a turn uses lives
// until its end.
class ZelFrameManager {
public:
    ZelFrameManager();
    ZelFrameManager(const ZelFrameManager&) = delete;
    ZelFrameManager& operator=(const ZelFrameManager&) = delete;
    virtual ~ZelFrameManager();

    void DrawRequest(ZelGraphicWindow* window);
    void DoDrawJob(); // a turn; nothing when a pass calls it
    void EventLoopCB() { DoDrawJob(); }
    bool IsEventPending() const { return m_eventPending; } // a turn was asked for and hasn't begun
    bool IsFrameWaiting(ZelGraphicWindow* window) const;   // for it, when the window or a part of its wall has a frame

    void SetNewAlgoOnGW(ZelGraphicWindow* window); // a new tree of passes at once
    void ReinitGWFrames(ZelGraphicWindow* window); // the frame that waits starts from the window's present tree
    void ResetAndRedraw();                         // drops what is pending, and draws those windows anew
    void UnregisterGW(ZelGraphicWindow* window);   // every window at its end

    ZelGWFrames* GetGWIteratorList(ZelGraphicWindow* window) const; // null: nothing pending
    const list<ZelGWFrames>& GiveAllFrames() const { return m_windowFrames; }

    // --- Event loop (ZelFrameManagerEvents.cpp) ---
    void SetAppContext(_XtAppStruct* context); // the first one counts, until its release
    void InitEventLoopCB();                    // also by the first draw request after that
    void ReleaseEventLoopCB();                 // before the display may close; the next window may bring another one
    void LeaveClosingDisplay(const void* display); // windows that are left bring their context again
    void SendEventInEventLoop(ZelGraphicWindow* window);
    static void InterpretClientMessageEvent(_WidgetRec*, void* manager, _XEvent* event);

private:
    class Turn;

    void Run(Turn& turn);
    void DropFrames(); // memory is short: the windows keep their pictures until they are drawn again
    void RunGraphics(Turn& turn);
    void QueueFrame(ZelGraphicWindow& window);
    void SendEvents(const list<ZelGraphicWindow>& windows, void (*send)(ZelGraphicWindow& window, bool first));
    void Trace() const;

    list<ZelGWFrames> m_windowFrames; // owned, by first request
    std::unique_ptr<ZelPassLauncher> m_passLauncher;
    std::unique_ptr<ZelERunGraphics> m_runStrategy;
    std::vector<ZelRef<ZelGraphicWindow>> m_heldWindows; // by the turns that run, the innermost one's last
    std::atomic<unsigned long> m_runningThread = 0;      // the one whose turn runs passes; 0: none
    std::atomic<bool> m_resetAfterRun = false;
    bool m_eventPending = false;
    bool m_letsWidgetsDraw = false; // the message, which went behind the answers to them
    bool m_isMessageSent = false; // and hasn't arrived: one is enough, however many turns the application calls itself

    std::mutex m_lateRequestsLock;
    std::vector<ZelRef<ZelGraphicWindow>> m_lateRequests; // from passes on other threads

    _XtAppStruct* m_appContext = nullptr;
    _WidgetRec* m_hiddenShell = nullptr; // receives the messages
    unsigned long m_wakeUpAtom = 0;
    unsigned long m_loopThread = 0; // which messages have reached; 0: none has yet
};
