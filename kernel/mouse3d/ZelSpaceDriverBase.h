#pragma once

#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelRef.h"
#include "platform/framework/ZelSubscription.h"

class ZelGraphicWindow;
class ZelSpaceListenerBase;

// Hands what the listener hears to its window.
class ZelSpaceDriverBase : public ZelEventSubscriber {
    ZEL_CLASS(ZelSpaceDriverBase, ZelEventSubscriber)
    ZelSpaceDriverBase();
    ~ZelSpaceDriverBase() override;

    HRESULT RegisterWindow(ZelGraphicWindow* window); // in place of the one before; not owned
    HRESULT UnregisterWindow(ZelGraphicWindow* window);
    HRESULT ForceActiveWindow(int announce);

private:
    void OnDeviceEvent(const char*, void*, ZelNotification* event, void*, ZelCallback);

    const ZelRef<ZelSpaceListenerBase> m_listener;
    ZelSubscription m_events;
    ZelGraphicWindow* m_window = nullptr;
};
