/*
 * Passes its subscription number to ZelUnsubscribe on destruction; a move leaves 0 behind, and
 * assignment ends the former subscription as the swapped argument dies.
 */
#pragma once

#include "platform/framework/ZelEventSubscriber.h"

#include <utility>

// A subscription that ends with its holder.
class ZelSubscription {
public:
    ZelSubscription(ZelCallback id = 0) : m_id(id) {}
    ZelSubscription(ZelSubscription&& other) noexcept : m_id(std::exchange(other.m_id, 0)) {}
    ZelSubscription& operator=(ZelSubscription other) noexcept
    {
        std::swap(m_id, other.m_id);
        return *this;
    }
    ~ZelSubscription() { ZelUnsubscribe(m_id); }

private:
    ZelCallback m_id;
};
