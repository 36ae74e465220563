/*
 * Counts the references to messages and passes them from posting to taking threads in the order of
 * posting, through a queue under one mutex.
 */
#include "platform/threads/ZelThrMessage.h"

#include <chrono>
#include <cstring>

ZelThrMessage::~ZelThrMessage() = default;
uint32_t ZelThrMessage::AddRef() { return uint32_t(++m_references); }
uint32_t ZelThrMessage::Release()
{
    // The count is kept in a local because the object may be gone afterwards; only the thread that
    // reaches 0 deletes it.
    const int32_t left = --m_references;
    if (left == 0) delete this;
    return uint32_t(left);
}
const char* ZelThrMessage::IsA() const { return "ZelThrMessage"; }
int ZelThrMessage::IsAKindOf(const char* className) const
{
    return className && std::strcmp(className, "ZelThrMessage") == 0 ? -1 : 0;
}
int ZelThrMessage::StreamData(void*) { return 0; }
int ZelThrMessage::UnstreamData(void*) { return 0; }
const char* ZelThrMessage::GetLoadName() const { return nullptr; }

ZelThrMessageQueue::ZelThrMessageQueue(const char*) {}

void ZelThrMessageQueue::Post(const ZelThrMessage_var& message)
{
    constexpr size_t newest = 1000;
    // Declared before the lock and so destroyed after it: a message's destructor may then use this
    // queue without a deadlock.
    ZelThrMessage_var dropped; // ends after the lock
    std::scoped_lock lock(m_mutex);
    m_messages.push_back(message);
    // The 1001st waiting message pushes out the oldest.
    if (m_messages.size() > newest) {
        dropped = std::move(m_messages.front());
        m_messages.pop_front();
    }
    m_posted.notify_one();
}

ZelThrMessage_var ZelThrMessageQueue::Take(int milliseconds)
{
    std::unique_lock lock(m_mutex);
    // Checked before waiting and after each wakeup, so an earlier Post isn't missed and a false
    // wakeup finds no empty queue.
    const auto hasMessage = [this] { return !m_messages.empty(); };
    if (milliseconds < 0)
        m_posted.wait(lock, hasMessage);
    else if (!m_posted.wait_for(lock, std::chrono::milliseconds(milliseconds), hasMessage))
        return ZelThrMessage_var();
    ZelThrMessage_var message = std::move(m_messages.front());
    m_messages.pop_front();
    return message;
}
