#pragma once

#include "kernel/interaction/ZelDevice.h"

class ZelKeyboardEvent;

// Keys that stand for buttons: the viewpoint editor gets them, and whoever subscribed learns of the modifiers.
class ZelKeyboardDevice : public ZelDevice {
    ZEL_CLASS(ZelKeyboardDevice, ZelDevice)
    ZelKeyboardDevice(ZelVizViewer* viewer, ZelViewerEvent* event);
    ~ZelKeyboardDevice() override;

    static const char* GENERAL_MODIFIERS_MODIFIED(); // with the ZelKeyboardEvent
    ZelCallbackManager* GetCallbackManager() override { return _callbackManager.Get(); }
    int InterpretDeviceEvent(ZelNotification* event, void* data) override;
    void LearnModifiers(unsigned int held, unsigned int time); // of keys that went to another window

private:
    void ChangeModifiers(unsigned int modifier, bool held);

    const ZelRef<ZelCallbackManager> _callbackManager;
    ZelRef<ZelKeyboardEvent> _keyboardEvent; // that of the viewer event
};
