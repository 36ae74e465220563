#pragma once

#include "platform/framework/ZelEventSubscriber.h"
#include "platform/framework/ZelNotification.h"

// Sends the events of one publisher. Also the base of supports, devices and selection traps.
class ZelCallbackManager : public ZelEventSubscriber {
    ZEL_CLASS(ZelCallbackManager, ZelBaseUnknown)
    explicit ZelCallbackManager(ZelBaseUnknown* /*owner*/ = nullptr) {}
    ZelCallbackManager(const ZelCallbackManager&) : ZelCallbackManager() {} // nobody has subscribed to a copy
    ZelCallbackManager& operator=(const ZelCallbackManager&) { return *this; }
    ~ZelCallbackManager() override;

    // Calls whoever subscribed before the event, in that order, on the calling thread. Callbacks may subscribe,
    // unsubscribe, dispatch again, and end a subscriber or the publisher.
    void DispatchCallbacks(const char* event, ZelNotification* notification, void* data = nullptr);
    void DispatchCallbacks(ZelNotification* notification,
                           ZelBaseUnknown* sender) // event = the notification's class name
    {
        DispatchCallbacks(notification->IsA(), notification, sender);
    }
    void RemoveSubscriberCallbacks(const ZelBaseUnknown* subscriber);
    ZelCallbackManager* GetCallbackManager() override { return this; }

    static void Watch(ZelBaseUnknown* object) { object->m_hasEvents = true; } // its destructor then calls Forget
    static void Forget(ZelBaseUnknown* object);

    struct Table; // all subscriptions of the process

private:
    class Dispatch;
    struct Channel;                            // the subscriptions to one event
    std::atomic<Channel*> m_channels{nullptr}; // none for most objects: their events cost nothing
    Dispatch* m_running = nullptr;
};
