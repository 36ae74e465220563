// The input side of a graphic window. Only its own sources include this.
#pragma once

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeyTranslator.h"
#include "kernel/supports/ZelGraphicWindow.h"

class ZelISpaceDriver;

template<class T> ZelRef<T> ZelMake() { return ZelRef<T>::Take(new T); }

// Sends the gestures of a window's key translator as the window's own events.
class ZelLongListener final : public ZelLongMouseListener {
public:
    explicit ZelLongListener(ZelGraphicWindow& window) : m_window(window) {}
    void ButtonPressed(ZelKeyTranslator* t) override { m_window.SendButtonPressed(t->_press); }
    void OldButtonPressed(ZelKeyTranslator* t) override { m_window.SendButtonPressed(t->_previousPress); }
    void MouseMoved(ZelKeyTranslator* t) override { m_window.SendMouseMoved(t->_motion); }
    void ButtonReleased(ZelKeyTranslator* t) override { m_window.SendButtonReleased(t->_release); }
    void DoubleClicked(ZelKeyTranslator* t) override { m_window.SendDoubleClicked(t->_doubleClick); }
    void LongButtonPressed(ZelKeyTranslator*) override { m_window.SendLongButtonPressed(); }
    void LongMouseMoved(ZelKeyTranslator*) override { m_window.SendLongMouseMoved(); }
    void LongButtonReleased(ZelKeyTranslator*) override { m_window.SendLongButtonReleased(); }

private:
    ZelGraphicWindow& m_window;
};

struct ZelGraphicWindow::Input {
    explicit Input(ZelGraphicWindow& window);

    // Callers hold a reference on the window: each event may end it.
    void PressButton(const _XEvent& event);
    void ReleaseButton(const _XEvent& event);
    void TurnWheel(const _XEvent& event);
    void MovePointer(const _XEvent& event);
    void CrossBorder(const _XEvent& event); // pointer
    void SendHeldModifiers(unsigned int state, int type);
    void Send(ZelNotification* action) { window.Send(DEVICE_ACTION(), action); }
    template<class Event> void SendAsMouse(Event& event)
    {
        if (!event._device) event._device = mouse;
        Send(&event);
    }
    void Forget(const ZelDevice* device);
    void StartLongPressTimer();
    void CancelTimers();
    void FindSpaceDriver(_XDisplay* display); // when a 3D mouse is served there
    void ForgetSpaceDriver();

    ZelGraphicWindow& window;

    // Filled and sent again and again; receivers may hold a reference.
    const ZelRef<ZelPressEvent> press = ZelMake<ZelPressEvent>();
    const ZelRef<ZelReleaseEvent> release = ZelMake<ZelReleaseEvent>();
    const ZelRef<ZelMotionEvent> motion = ZelMake<ZelMotionEvent>();
    const ZelRef<ZelDoubleClick> doubleClick = ZelMake<ZelDoubleClick>();
    const ZelRef<ZelLongPressEvent> longPress = ZelMake<ZelLongPressEvent>();
    const ZelRef<ZelLongReleaseEvent> longRelease = ZelMake<ZelLongReleaseEvent>();
    const ZelRef<ZelLongMotionEvent> longMotion = ZelMake<ZelLongMotionEvent>();
    const ZelRef<ZelWheelEvent> wheel = ZelMake<ZelWheelEvent>();
    const ZelRef<ZelIncrementEvent> increment = ZelMake<ZelIncrementEvent>();
    const ZelRef<ZelResizeEvent> resize = ZelMake<ZelResizeEvent>();

    ZelDevice *mouse = nullptr, *keyboard = nullptr, *space = nullptr;

    ZelISpaceDriver* spaceDriver = nullptr; // with a reference

    ZelKeyTranslator translator;
    ZelLongListener longListener;
    int translatorMode = 0;
    unsigned long longPressTimer = 0, restTimer = 0; // delayed calls, 0: none

    int wheelMode = 1;
    bool firstClick = false; // the next press can make a double click, unless the pointer moves away from here
    int firstClickX = 0, firstClickY = 0;
    int firstButton = 0; // kept apart, as the time: keys are sent with the press event, too
    unsigned int firstClickTime = 0;
    unsigned int lastMotionTime = 0, lastMotionState = 0;
    const bool recording; // or replaying: every motion counts then
    int replayX = 0, replayY = 0;
};
