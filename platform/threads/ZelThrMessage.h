// Counted messages between threads, and the queue that carries them.
#pragma once

#include "platform/framework/ZelRef.h"

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <mutex>

class ZelThrMessage { // starts with one reference
public:
    ZelThrMessage() = default;
    ZelThrMessage(const ZelThrMessage&) {}
    ZelThrMessage& operator=(const ZelThrMessage&) { return *this; }
    virtual ~ZelThrMessage();

    uint32_t AddRef();
    uint32_t Release();

    virtual const char* IsA() const;
    virtual int IsAKindOf(const char* className) const; // -1 for yes, else 0
    virtual int StreamData(void*);
    virtual int UnstreamData(void*);
    virtual const char* GetLoadName() const;

private:
    std::atomic<int32_t> m_references{1};
};

class ZelThrMessage_var : public ZelRef<ZelThrMessage> { // with a reference of its own
public:
    explicit ZelThrMessage_var(ZelThrMessage* message = nullptr) : ZelRef(Share(message)) {}
};

// Posting never blocks. Only the newest messages are kept when nobody takes them; what is left goes with the queue.
class ZelThrMessageQueue {
public:
    explicit ZelThrMessageQueue(const char* name = nullptr);
    void Configure(int) {}
    void Post(const ZelThrMessage_var& message);
    ZelThrMessage_var Take(int milliseconds = -1); // empty when the time ran out

private:
    std::mutex m_mutex;
    std::condition_variable m_posted;
    std::deque<ZelThrMessage_var> m_messages;
};
