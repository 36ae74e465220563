// Subscribing to the events of an object.
#pragma once

#include "platform/framework/ZelBaseUnknown.h"

#include <new>
#include <type_traits>

class ZelCallbackManager;
class ZelNotification;

using ZelCallback = long; // names one subscription; never 0, never used twice; methods are declared with long
template<class M>
using ZelCallbackMethod = void (M::*)(const char* event, void* data, ZelNotification*, void* clientData, ZelCallback);

// What a subscription calls: a small lambda, kept without memory of its own since subscriptions are many.
class ZelCallbackFunction {
public:
    template<class F> ZelCallbackFunction(F function) : m_call(&Call<F>)
    {
        static_assert(sizeof(F) <= sizeof m_room && std::is_trivially_copyable_v<F>,
                      "capture pointers and numbers only");
        ::new (static_cast<void*>(m_room)) F(function);
    }
    void operator()(const char* event, void* data, ZelNotification* notification, void* clientData, ZelCallback id)
    {
        m_call(m_room, event, data, notification, clientData, id);
    }

private:
    template<class F> static void Call(void* function, const char* event, void* data, ZelNotification* notification,
                                       void* clientData, ZelCallback id)
    {
        (*static_cast<F*>(function))(event, data, notification, clientData, id);
    }

    void (*m_call)(void*, const char*, void*, ZelNotification*, void*, ZelCallback);
    alignas(void*) unsigned char m_room[3 * sizeof(void*)];
};

ZelCallbackManager* GetDefaultCallbackManager(ZelBaseUnknown* publisher); // made on first use, dies with the publisher
ZelCallback ZelSubscribe(ZelBaseUnknown* subscriber, ZelBaseUnknown* publisher, const char* event, ZelCallbackFunction,
                         void* clientData);
void ZelUnsubscribe(ZelCallback id); // 0 or unknown: nothing

template<class S, class M> // for subscribers that are plain ZelBaseUnknown objects
ZelCallback ZelAddCallback(S* subscriber, ZelBaseUnknown* publisher, const char* event, ZelCallbackMethod<M> method,
                           void* clientData = nullptr)
{
    M* target = static_cast<M*>(subscriber);
    return ZelSubscribe(
        subscriber, publisher, event,
        [target, method](const char* e, void* d, ZelNotification* n, void* c, ZelCallback id) {
            (target->*method)(e, d, n, c, id);
        },
        clientData);
}

class ZelEventSubscriber : public ZelBaseUnknown { // subscribes and publishes; base of commands, viewpoints, materials
    ZEL_CLASS(ZelEventSubscriber, ZelBaseUnknown)
    template<class M> ZelCallback AddCallback(ZelBaseUnknown* publisher, const char* event, ZelCallbackMethod<M> method,
                                              void* clientData = nullptr)
    {
        return ZelAddCallback(static_cast<M*>(this), publisher, event, method, clientData);
    }
    void RemoveCallback(ZelBaseUnknown* /*publisher*/, ZelCallback id) { ZelUnsubscribe(id); }
    // This subscriber's, whatever the method.
    void RemoveCallbacksOn(ZelBaseUnknown* publisher, const char* event, void* clientData);
    virtual ZelCallbackManager* GetCallbackManager() // an override may answer null
    {
        return GetDefaultCallbackManager(this);
    }
};
