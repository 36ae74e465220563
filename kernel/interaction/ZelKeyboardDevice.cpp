#include "kernel/interaction/ZelKeyboardDevice.h"

#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/navigation/ZelViewpointEditor.h"
#include "kernel/viewers/ZelVizViewer.h"

using namespace zel;

namespace {
class ZelKeyboardDeviceGENERAL_MODIFIERS_MODIFIEDEvt : public ZelNotification {
    ZEL_CLASS(ZelKeyboardDeviceGENERAL_MODIFIERS_MODIFIEDEvt, ZelNotification)
};
}

const char* ZelKeyboardDevice::GENERAL_MODIFIERS_MODIFIED()
{
    return ZelKeyboardDeviceGENERAL_MODIFIERS_MODIFIEDEvt::ClassName();
}

ZelKeyboardDevice::ZelKeyboardDevice(ZelVizViewer* viewer, ZelViewerEvent* event)
    : ZelDevice(viewer, event), _callbackManager(ZelRef<ZelCallbackManager>::Take(new ZelCallbackManager))
{
    if (event && event->GetDeviceEvent())
        _keyboardEvent = ZelRef<ZelKeyboardEvent>::Share(static_cast<ZelKeyboardEvent*>(event->GetDeviceEvent()));
    else
        _keyboardEvent = ZelRef<ZelKeyboardEvent>::Take(new ZelKeyboardEvent);
}

ZelKeyboardDevice::~ZelKeyboardDevice() = default;

int ZelKeyboardDevice::InterpretDeviceEvent(ZelNotification* event, void*)
{
    const bool pressed = event && event->IsAKindOf(ZelPressEvent::MetaObject());
    if (!pressed && !(event && event->IsAKindOf(ZelReleaseEvent::MetaObject()))) return 0;
    const auto& button = static_cast<ButtonEvent&>(*event);
    _keyboardEvent->_time = button._time;
    _keyboardEvent->_key = button._button;

    const auto alive = ZelRef<ZelKeyboardDevice>::Share(this);
    const auto viewer = ZelRef<ZelVizViewer>::Share(_vizViewer); // each step may end it
    switch (button._button) {
    case ZelKeyShift: ChangeModifiers(ZelShiftHeld, pressed); break;
    case ZelKeyControl: ChangeModifiers(ZelControlHeld, pressed); break;
    case ZelKeyLeft:
    case ZelKeyRight:
    case ZelKeyUp:
    case ZelKeyDown: // they choose among what lies under the pointer
        if (pressed && viewer) viewer->ReceiveKeyEvent(*_keyboardEvent);
        break;
    default:
        if (!pressed) break;
        const bool turnsPage = button._button == ZelKeyPageUp || button._button == ZelKeyPageDown;
        if (!turnsPage && GetPointedManip() && viewer)
            viewer->Manipulate(GetPointedManip(), this);
        else if (_viewpointEditor)
            _viewpointEditor->Manipulate(_keyboardEvent.Get());
    }
    return 0;
}

void ZelKeyboardDevice::LearnModifiers(unsigned int held, unsigned int time)
{
    constexpr unsigned int mask = ZelShiftHeld | ZelControlHeld;
    const unsigned int modifiers = (_keyboardEvent->_modifiers & ~mask) | (held & mask);
    if (modifiers == _keyboardEvent->_modifiers) return;
    _keyboardEvent->_modifiers = modifiers;
    _keyboardEvent->_time = time;
    _callbackManager->DispatchCallbacks(GENERAL_MODIFIERS_MODIFIED(), _keyboardEvent.Get());
}

void ZelKeyboardDevice::ChangeModifiers(unsigned int modifier, bool held)
{
    unsigned int& modifiers = _keyboardEvent->_modifiers;
    modifiers = held ? modifiers | modifier : modifiers & ~modifier;
    if (modifier == ZelControlHeld && _vizViewer) _vizViewer->ReceiveKeyEvent(*_keyboardEvent);
    _callbackManager->DispatchCallbacks(GENERAL_MODIFIERS_MODIFIED(), _keyboardEvent.Get());
}
