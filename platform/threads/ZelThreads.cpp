/*
 * Runs an overridable Begin in a thread of its own. Run hands the object to the static Start,
 * which names the thread, calls Begin and keeps errors from leaving it. The object must therefore
 * live until Join has returned, which also makes another Run possible.
 */
#include "platform/threads/ZelThreads.h"

#include "platform/framework/ZelError.h"
#include "platform/framework/ZelTrace.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstring>
#include <cxxabi.h>
#include <exception>
#include <thread>

ZelThreads::ZelThreads(const char* name, void* argument, int, int, int) : m_argument(argument)
{
    // strncpy writes no closing 0 when the name fills the space, so the last byte is set apart; 15
    // characters remain.
    std::strncpy(m_name, name ? name : "", sizeof m_name - 1);
    m_name[sizeof m_name - 1] = 0;
}

ZelThreads::~ZelThreads() = default;

int ZelThreads::Run(unsigned int stackSize)
{
    // Stays refused until Join, even if the thread has already ended.
    if (m_started) return -1;
    pthread_attr_t attributes;
    if (pthread_attr_init(&attributes) != 0) return -1;
    // The system accepts 16 KiB, which no frame survives.
    if (stackSize > 0) pthread_attr_setstacksize(&attributes, std::max(stackSize, 256u * 1024));
    m_started = pthread_create(&m_thread, &attributes, Start, this) == 0;
    pthread_attr_destroy(&attributes);
    return m_started ? 0 : -1;
}

void* ZelThreads::Start(void* self)
{
    auto* thread = static_cast<ZelThreads*>(self);
    pthread_setname_np(pthread_self(), thread->m_name);
    // An exception that left a thread's function would end the whole process.
    try {
        thread->Begin(thread->m_argument);
    } catch (const ZelError& error) {
        ZelSysLogAbend(error.GetMessageText(0));
    } catch (const std::exception& error) {
        ZelSysLogAbend(error.what());
    } catch (abi::__forced_unwind&) {
        throw; // pthread_exit, which the system must see through
    } catch (...) {
        ZelSysLogAbend("a thread ended with an error");
    }
    return nullptr;
}

int ZelThreads::Begin(void*) { return 0; }

void ZelThreads::Join()
{
    if (!m_started) return;
    pthread_join(m_thread, nullptr);
    m_started = false;
}

unsigned long ZelThreads::GetCurrentThreadId()
{
    static std::atomic<unsigned long> last{0};
    // Numbered at a thread's first call here, not at its start: the first caller gets 1, the next
    // new thread 2.
    thread_local const unsigned long id = ++last; // the system's own ids are used again
    return id;
}

// The library answers 0 when it can't tell the number.
int ZelThreads::GetProcessorsNumber() { return std::max(int(std::thread::hardware_concurrency()), 1); }

void ZelSleep(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }
