// What the user is doing, in whatever viewer.
#pragma once

#include "platform/framework/ZelCallbackManager.h"

enum ZelVueInteractiveState : int { ZelVueMoving = 0, ZelVueInContextualMenu = 2 };

class ZelInteractivityNotification : public ZelNotification {
    ZEL_CLASS(ZelInteractivityNotification, ZelNotification)
    explicit ZelInteractivityNotification(ZelVueInteractiveState state) : _state(state) {}
    ZelVueInteractiveState GetState() const { return _state; }

private:
    ZelVueInteractiveState _state;
};

class ZelDrillStartNotif : public ZelNotification {
    ZEL_CLASS(ZelDrillStartNotif, ZelNotification)
};

class ZelNotificationDispatcher : public ZelCallbackManager {
    ZEL_CLASS(ZelNotificationDispatcher, ZelCallbackManager)
    static const char* DISPATCHER_CONNEXION();
    const char* GetConnexion() const { return DISPATCHER_CONNEXION(); }
    void Dispatch(ZelNotification& notification) { DispatchCallbacks(DISPATCHER_CONNEXION(), &notification, this); }
};

class ZelVue {
public:
    static ZelVueInteractiveState GetInteractiveState() { return _interactiveState; }
    static void SetInteractiveState(ZelVueInteractiveState state); // tells the dispatcher's subscribers, always
    static ZelNotificationDispatcher* GetDispatcher();             // made on first use, never destroyed

private:
    static ZelVueInteractiveState _interactiveState;
    static ZelNotificationDispatcher* _dispatcher;
};
