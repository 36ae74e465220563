#include "kernel/supports/ZelGraphicWindowInput.h"

#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/interaction/ZelKeybdEvent.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/mouse3d/ZelISpaceDriver.h"
#include "kernel/mouse3d/ZelSpaceDaemon.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelTie.h"

#include <cmath>

#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <Xm/Xm.h>

using namespace zel;

namespace {

constexpr unsigned int longPressDelay = 800; // milliseconds
constexpr int clickDistance = 4;             // pixels between the presses of a double click

bool IsReplaying()
{
    const ZelRecord* record = ZelRecord::GetMain();
    return record && record->IsReplay();
}

int HeldButtons(unsigned int state)
{
    return (state & Button1Mask ? 1 : 0) | (state & Button2Mask ? 3 : 0) | (state & Button3Mask ? 7 : 0) |
           (state & Button4Mask ? 15 : 0);
}

unsigned int GetModifiers(unsigned int state)
{
    return (state & ControlMask ? ZelControlHeld : 0u) | (state & ShiftMask ? ZelShiftHeld : 0u);
}

// 0: the key is no button.
int KeyKind(KeySym symbol, int type)
{
    switch (symbol) {
    case XK_Left: return ZelKeyLeft;
    case XK_Right: return ZelKeyRight;
    case XK_Up: return ZelKeyUp;
    case XK_Down: return ZelKeyDown;
    case XK_Prior: return ZelKeyPageUp;
    case XK_Next: return ZelKeyPageDown;
    case XK_Shift_L:
    case XK_Shift_R: return ZelKeyShift;
    case XK_Control_L:
    case XK_Control_R: return ZelKeyControl;
    case XK_Return:
    case XK_KP_Enter: return ZelKeyReturn;
    default: break;
    }
    if (type != KeyPress) return 0; // nobody waits for the end of the next ones
    switch (symbol) {
    case XK_Insert: return ZelKeyInsert;
    case XK_Delete: return ZelKeyDelete;
    case XK_Escape: return ZelKeyEscape;
    default: return 0;
    }
}

} // namespace

ZelGraphicWindow::Input::Input(ZelGraphicWindow& window)
    : window(window), longListener(window), recording(ZelRecord::IsRecording())
{
    translator.AddLongMouseListener(&longListener);
}

// --- Devices and sending ---

void ZelGraphicWindow::AddDevice(ZelDevice* device)
{
    if (!device || !m_input) return;
    if (device->IsAKindOf("ZelMouseDevice"))
        m_input->mouse = device;
    else if (device->IsAKindOf("ZelKeyboardDevice"))
        m_input->keyboard = device;
    else if (device->IsAKindOf("ZelSpaceDevice"))
        m_input->space = device;
}

void ZelGraphicWindow::RemoveDevice(const ZelDevice* device)
{
    if (m_input) m_input->Forget(device);
}

// Events that wait to be sent again name it, too.
void ZelGraphicWindow::Input::Forget(const ZelDevice* device)
{
    const auto forget = [&](ZelDevice*& place) {
        if (place == device) place = nullptr;
    };
    for (ZelDevice** place :
         {&mouse, &keyboard, &space, &press->_device, &release->_device, &motion->_device, &doubleClick->_device,
          &longPress->_device, &longRelease->_device, &longMotion->_device, &wheel->_device, &increment->_device})
        forget(*place);
}

void ZelGraphicWindow::SendButtonPressed(ZelPressEvent& event)
{
    if (!m_input) return;
    *m_input->press = event;
    m_input->SendAsMouse(*m_input->press);
}

void ZelGraphicWindow::SendButtonReleased(ZelReleaseEvent& event)
{
    if (!m_input) return;
    *m_input->release = event;
    m_input->SendAsMouse(*m_input->release);
}

void ZelGraphicWindow::SendMouseMoved(ZelMotionEvent& event)
{
    if (!m_input) return;
    *m_input->motion = event;
    m_input->SendAsMouse(*m_input->motion);
}

void ZelGraphicWindow::SendDoubleClicked(ZelDoubleClick& event)
{
    if (!m_input) return;
    *m_input->doubleClick = event;
    m_input->SendAsMouse(*m_input->doubleClick);
}

void ZelGraphicWindow::SendLongButtonPressed()
{
    if (m_input) m_input->SendAsMouse(*m_input->longPress);
}

void ZelGraphicWindow::SendLongButtonReleased()
{
    if (m_input) m_input->SendAsMouse(*m_input->longRelease);
}

void ZelGraphicWindow::SendLongMouseMoved()
{
    if (m_input) m_input->SendAsMouse(*m_input->longMotion);
}

void ZelGraphicWindow::HandleSpaceEvent(Zel4x4Matrix& matrix, int button, int pressed, int type)
{
    if (!m_input) return;
    Input& input = *m_input;
    if (type == 1) {
        input.increment->_device = input.space;
        input.increment->_increment = matrix;
        Send(DEVICE_ACTION(), input.increment.Get());
    } else if (type == 2) {
        ButtonEvent& event = pressed ? static_cast<ButtonEvent&>(*input.press) : *input.release;
        event._device = input.space;
        event._button = button;
        Send(DEVICE_ACTION(), &event);
    }
}

void ZelGraphicWindow::Input::FindSpaceDriver(_XDisplay* display)
{
    if (!ZelSpaceIsDriverInstalled(display)) return;
    for (const char* component : {"ZelSpaceDriverVR", "ZelSpaceDriverBase"}) {
        void* driver = nullptr;
        if (ZelInstantiateComponent(component, IID_ZelISpaceDriver, &driver) != S_OK || !driver) continue;
        spaceDriver = static_cast<ZelISpaceDriver*>(driver);
        spaceDriver->RegisterWindow(&window);
        return;
    }
}

void ZelGraphicWindow::Input::ForgetSpaceDriver()
{
    ZelISpaceDriver* const driver = std::exchange(spaceDriver, nullptr);
    if (!driver) return;
    driver->UnregisterWindow(&window);
    driver->Release();
}

// --- Timers ---

void ZelGraphicWindow::SetKeyTranslatorMode(int on)
{
    if (m_input) m_input->translatorMode = on;
}

void ZelGraphicWindow::SetWheelMode(int on)
{
    if (m_input) m_input->wheelMode = on;
}

void ZelGraphicWindow::Input::CancelTimers()
{
    window.CancelDelayedCall(std::exchange(longPressTimer, 0));
    window.CancelDelayedCall(std::exchange(restTimer, 0));
}

void ZelGraphicWindow::Input::StartLongPressTimer()
{
    if (!translatorMode) return;
    longPressTimer = window.SetDelayedCall(longPressDelay, &window,
                                           static_cast<DelayedOperation>(&ZelGraphicWindow::OnTimer), nullptr);
}

void ZelGraphicWindow::OnTimer(void*)
{
    if (!m_input) return;
    m_input->longPressTimer = 0;
    m_input->translator.Time();
    m_input->StartLongPressTimer();
}

// The pointer has come to rest after a fast motion: its last position is sent once more, and counts.
void ZelGraphicWindow::OnTimerMouseMove(void*)
{
    if (!m_input) return;
    m_input->restTimer = 0;
    XEvent event = {};
    event.xmotion.type = MotionNotify;
    event.xmotion.x = int(m_input->motion->_x);
    event.xmotion.y = int(m_input->motion->_y);
    event.xmotion.state = m_input->lastMotionState;
    m_input->motion->_replayed = 1;
    InterpretMotionEvent(nullptr, this, &event);
    m_input->motion->_replayed = 0;
}

// --- Buttons ---

void ZelGraphicWindow::InterpretInputEvent(_WidgetRec* widget, void* window, void* callData)
{
    ZelGraphicWindow* target = FindLive(widget, window);
    const auto* data = static_cast<XmDrawingAreaCallbackStruct*>(callData);
    if (!data || !data->event) return;
    if (data->event->type != ButtonPress && data->event->type != ButtonRelease) return;

    XButtonEvent& event = data->event->xbutton;
    if (!XSlaveManagement(target, event.x, event.y) || !target->m_input) return;
    const auto alive = ZelRef<ZelGraphicWindow>::Share(target);
    Input& input = *target->m_input;
    if (input.wheelMode && (event.button == Button4 || event.button == Button5))
        input.TurnWheel(*data->event);
    else if (event.type == ButtonPress)
        input.PressButton(*data->event);
    else
        input.ReleaseButton(*data->event);
}

// The modifiers that are held with a button count as keys of their own.
void ZelGraphicWindow::Input::SendHeldModifiers(unsigned int state, int type)
{
    auto* display = static_cast<Display*>(window.GetDisplay());
    if (!display) return;
    for (const auto& [mask, symbol] : {std::pair(ShiftMask, XK_Shift_L), std::pair(ControlMask, XK_Control_L)}) {
        if (!(state & mask)) continue;
        XEvent key = {};
        key.xkey.type = type;
        key.xkey.display = display;
        key.xkey.window = window.m_window;
        key.xkey.keycode = XKeysymToKeycode(display, symbol);
        InterpretKeyboardEvent(nullptr, &window, &key);
    }
}

void ZelGraphicWindow::Input::PressButton(const _XEvent& xEvent)
{
    const XButtonEvent& event = xEvent.xbutton;
    SendHeldModifiers(event.state, KeyPress);
    if (event.state & Mod1Mask)
        if (ZelVizViewer* viewer = ZelVizViewer::GetCurrentViewer()) viewer->EnableAltDrillSelector(1);

    CancelTimers();
    StartLongPressTimer();

    const auto time = unsigned(event.time);
    const auto button = int(event.button);
    const bool isDouble =
        firstClick && firstButton == button && time - firstClickTime < unsigned(ZelGetMouseDoubleClicDelay());
    firstClick = !isDouble;
    firstButton = button;
    firstClickTime = time;
    firstClickX = event.x;
    firstClickY = event.y;
    press->Fill(mouse, time, button, event.x, event.y);
    longPress->Fill(mouse, time, button, event.x, event.y);
    if (isDouble) doubleClick->Fill(mouse, time, button, event.x, event.y);

    if (translatorMode)
        translator.Click(press.Get());
    else if (isDouble)
        Send(doubleClick.Get());
    else
        Send(press.Get());
}

void ZelGraphicWindow::Input::ReleaseButton(const _XEvent& xEvent)
{
    const XButtonEvent& event = xEvent.xbutton;
    release->Fill(mouse, unsigned(event.time), int(event.button), event.x, event.y);
    longRelease->Fill(mouse, unsigned(event.time), int(event.button), event.x, event.y);
    if (translatorMode)
        translator.Unclick(release.Get());
    else
        Send(release.Get());
    SendHeldModifiers(event.state, KeyRelease);
}

// X reports a wheel as two buttons, pressed and released at once for every step.
void ZelGraphicWindow::Input::TurnWheel(const _XEvent& xEvent)
{
    const XButtonEvent& event = xEvent.xbutton;
    if (event.type != ButtonPress) return;
    wheel->_device = mouse;
    wheel->_time = unsigned(event.time);
    wheel->_delta = event.button == Button4 ? 1.0f : -1.0f;
    ZelMouseDevice::_sModifier = GetModifiers(event.state); // the keys may have gone to another window
    Send(wheel.Get());
}

// --- Motion ---

void ZelGraphicWindow::InterpretMotionEvent(_WidgetRec* widget, void* window, _XEvent* event)
{
    ZelGraphicWindow* target = FindLive(widget, window);
    if (!event || !XSlaveManagement(target, event->xmotion.x, event->xmotion.y) || !target->m_input) return;
    const auto alive = ZelRef<ZelGraphicWindow>::Share(target);
    if (event->type == MotionNotify)
        target->m_input->MovePointer(*event);
    else
        target->m_input->CrossBorder(*event);
}

// Somewhere else nothing of this window is pointed at. The pointer may also come and go without a motion: when a window
// in front opens or closes, and at the end of a drag. Menus take it, too, but it hasn't moved.
void ZelGraphicWindow::Input::CrossBorder(const _XEvent& xEvent)
{
    const XCrossingEvent& event = xEvent.xcrossing;
    if (recording || event.mode == NotifyGrab || event.detail == NotifyInferior || HeldButtons(event.state)) return;
    if (event.type == EnterNotify) {
        XEvent motion = {};
        motion.xmotion.type = MotionNotify;
        motion.xmotion.time = event.time;
        motion.xmotion.x = event.x;
        motion.xmotion.y = event.y;
        motion.xmotion.state = event.state;
        return MovePointer(motion);
    }
    CancelTimers(); // one would send the last motion again
    if (mouse) static_cast<ZelMouseDevice*>(mouse)->LeaveWindow();
}

void ZelGraphicWindow::Input::MovePointer(const _XEvent& xEvent)
{
    const XMotionEvent& event = xEvent.xmotion;
    const auto time = unsigned(event.time);
    const int buttons = HeldButtons(event.state);
    CancelTimers();
    StartLongPressTimer();

    // As floating-point numbers: other programs may send any position.
    if (std::hypot(double(event.x) - firstClickX, double(event.y) - firstClickY) > clickDistance) firstClick = false;

    // Motions that follow each other fast aren't worth a pick each. The last of them is sent again when it was the
    // last.
    motion->_fresh = 1;
    if (!recording && buttons == 0) {
        const int speed = ZelGetMouseSpeedValue();
        if (!motion->_replayed && time - lastMotionTime < unsigned(speed)) {
            motion->_fresh = 0;
            restTimer = window.SetDelayedCall(
                unsigned(speed), &window, static_cast<DelayedOperation>(&ZelGraphicWindow::OnTimerMouseMove), nullptr);
        }
        lastMotionTime = time;
    }
    lastMotionState = event.state;

    const ZelFrameManager* frames = ZelVisualizationScheduler::GetInstance()->GetFrameManager();
    motion->_frameWord = longMotion->_frameWord = frames->IsFrameWaiting(&window);
    motion->_device = longMotion->_device = mouse;
    motion->_time = longMotion->_time = time;
    motion->_buttons = longMotion->_buttons = buttons;
    motion->_x = longMotion->_x = float(event.x);
    motion->_y = longMotion->_y = float(event.y);
    ZelMouseDevice::_sModifier = GetModifiers(event.state);

    window.ComputeMousePositionInVp(nullptr, 0);
    if (translatorMode) return translator.Move(motion.Get());
    Send(motion.Get());
}

void ZelGraphicWindow::ComputeMousePositionInVp(ZelMotionEvent* event, int)
{
    if (!event && !m_input) return;
    if (!event) event = m_input->motion.Get();
    const float x = event->_x, y = event->_y;
    event->_viewportPosition = {x, y};

    // While a button is held, it is the main viewpoint that moves, wherever the pointer has gone to.
    const ZelVizViewer* viewer = ZelVizViewer::GetCurrentViewer();
    const ZelViewpoint* main = viewer ? viewer->GetMainViewpoint() : nullptr;
    const bool held = m_input && m_input->motion->_buttons > 0;
    const float width = GetWidth(), height = GetHeight();
    for (int i = 0; i < GetViewpoints().Count(); ++i) {
        ZelViewpoint* viewpoint = GetViewpoints()[i];
        const ZelViewpoint::Rectangle& part = viewpoint->GetStretchRectangle();
        if (!viewpoint->Is3D() || !part.IsSet()) continue;
        const float left = float(part.x), top = height - float(part.y + part.height);
        const auto partWidth = float(part.width), partHeight = float(part.height);
        const bool taken =
            held ? viewpoint == main : x >= left && x <= left + partWidth && y >= top && y <= top + partHeight;
        if (!taken) continue;

        const float scale = height / partHeight;
        event->_viewportPosition = {scale * (x - left) + (width - scale * partWidth) * 0.5f, scale * (y - top)};
        return;
    }
}

void ZelGraphicWindow::GetMousePosition(int* x, int* y)
{
    if (!x || !y) return;
    *x = *y = 0;
    if (m_input && IsReplaying()) {
        *x = m_input->replayX;
        *y = m_input->replayY;
    } else if (m_window && GetDisplay()) {
        Window root, child;
        int rootX, rootY;
        unsigned int state;
        XQueryPointer(static_cast<Display*>(GetDisplay()), m_window, &root, &child, &rootX, &rootY, x, y, &state);
    }
}

void ZelGraphicWindow::SetReplayMousePosition(const int x, const int y)
{
    if (!m_input || !IsReplaying()) return;
    m_input->replayX = x;
    m_input->replayY = y;
}

// --- Keys ---

void ZelGraphicWindow::InterpretKeyboardEvent(_WidgetRec* widget, void* window, _XEvent* event)
{
    ZelGraphicWindow* target = FindLive(widget, window);
    int x = 1, y = 1; // keys have no position
    if (!event || !XSlaveManagement(target, x, y)) return;
    const auto alive = ZelRef<ZelGraphicWindow>::Share(target);

    auto* key = new ZelKeybdEvent(event);
    {
        const Transaction transaction;
        ZelCleaner::DeleteOnTransactionEnd(key);
        target->DispatchCallbacks(KEYBD_EVENT(), key);
    }
    if (!target->m_input) return;

    char text[256];
    KeySym symbol = NoSymbol;
    XLookupString(&event->xkey, text, sizeof text, &symbol, nullptr);
    Input& input = *target->m_input;
    if (event->type == KeyPress && !IsModifierKey(symbol))
        input.firstClick = false; // two clicks with a command between
    const int kind = KeyKind(symbol, event->type);
    if (!kind) return;
    ButtonEvent& button = event->type == KeyPress ? static_cast<ButtonEvent&>(*input.press) : *input.release;
    button._device = input.keyboard;
    button._time = unsigned(event->xkey.time);
    button._button = kind;
    target->Send(DEVICE_ACTION(), &button);
}
