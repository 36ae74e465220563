#include "platform/framework/ZelProcess.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <malloc.h>
#include <map>
#include <mutex>
#include <unistd.h>

namespace {
unsigned long Milliseconds(clockid_t clock)
{
    timespec now;
    clock_gettime(clock, &now);
    return (unsigned long)now.tv_sec * 1000 + (unsigned long)now.tv_nsec / 1000000;
}

struct Timer {
    unsigned long cpu = Milliseconds(CLOCK_PROCESS_CPUTIME_ID), elapsed = Milliseconds(CLOCK_MONOTONIC);
};

std::mutex timersMutex;
struct Timers {
    std::map<int, Timer> running, free; // together all numbers from 1 on
};
Timers& GetTimers()
{
    static auto* const timers = new Timers;
    return *timers;
}

// Callers reset timer 0 and never release it, so each thread has one of its own.
Timer& OwnTimer()
{
    thread_local Timer timer;
    return timer;
}

std::atomic<bool> ending = false;
std::atomic<int> exitCode = 0;

struct ExitCall {
    int (*callback)(int);
    int argument;
};
}

int ZelResetTimes(int id)
{
    if (id == 0) {
        OwnTimer() = Timer();
        return 0;
    }
    std::scoped_lock lock(timersMutex);
    auto& [running, free] = GetTimers();
    if (id < 0) {
        id = free.empty() ? int(running.size()) + 1 : free.begin()->first;
        running.insert(free.extract(id));
    } else if (!running.count(id)) {
        return -1;
    }
    running[id] = Timer();
    return id;
}

HRESULT ZelGetTimes(int id, unsigned long& cpu, unsigned long& elapsed)
{
    cpu = elapsed = 0;
    Timer start;
    const Timer now = start;
    if (id == 0) {
        start = OwnTimer();
    } else {
        std::scoped_lock lock(timersMutex);
        const auto& running = GetTimers().running;
        const auto found = running.find(id);
        if (found == running.end()) return E_INVALIDARG;
        start = found->second;
    }
    // A thread's own timer starts with the first question.
    cpu = now.cpu > start.cpu ? now.cpu - start.cpu : 0;
    elapsed = now.elapsed > start.elapsed ? now.elapsed - start.elapsed : 0;
    return S_OK;
}

void ZelReleaseTimes(int id)
{
    std::scoped_lock lock(timersMutex);
    GetTimers().free.insert(GetTimers().running.extract(id)); // needs no memory, as destructors do this
}

HRESULT ZelGetMemoryInfo(uint64_t (&bytes)[7])
{
    const auto heap = mallinfo2();
    for (uint64_t& value : bytes) value = 0;
    bytes[1] = heap.arena + heap.hblkhd;
    bytes[4] = heap.fordblks;
    return S_OK;
}

HRESULT ZelMakeStartPoint(void*, const char*, int) { return S_OK; }
HRESULT ZelMakeStopPoint(void*, const char*, int) { return S_OK; }
int MorvaDR6() { return 0; }

void ZelCallOnExit(int (*callback)(int), int argument)
{
    if (!callback) return;
    auto run = [](int, void* data) {
        auto* call = static_cast<ExitCall*>(data);
        call->callback(call->argument);
        delete call;
    };
    on_exit(run, new ExitCall{callback, argument});
}

int ZelGetExitCode(int* code)
{
    // The system tells the code only to handlers, and those registered last run first.
    static const int registered = on_exit(
        [](int status, void*) {
            exitCode = status;
            ending = true;
        },
        nullptr);
    if (registered != 0 || !ending) return -1;
    if (code) *code = exitCode;
    return 0;
}

void ZelExit(int code)
{
    std::fflush(nullptr);
    _exit(code);
}
