/*
 * Lets threads wait for a flag under a mutex; a Wait after Broadcast returns at once.
 */
#include "platform/threads/ZelWaitingPoint.h"

#include <chrono>

int ZelWaitingPoint::Wait(int milliseconds)
{
    std::unique_lock lock(m_mutex);
    // Tested again after each wakeup, since a condition variable may wake without a notification.
    const auto isSet = [this] { return m_set; };
    if (milliseconds < 0)
        m_changed.wait(lock, isSet);
    else if (!m_changed.wait_for(lock, std::chrono::milliseconds(milliseconds), isSet))
        return -1;
    return 0;
}

void ZelWaitingPoint::Broadcast()
{
    std::scoped_lock lock(m_mutex);
    m_set = true;
    m_changed.notify_all();
}

void ZelWaitingPoint::Reset()
{
    std::scoped_lock lock(m_mutex);
    m_set = false;
}
