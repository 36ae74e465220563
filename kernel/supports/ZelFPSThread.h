#pragma once

#include "platform/threads/ZelThreads.h"

#include <atomic>
#include <mutex>

class ZelWaitingPoint;

// Times the frames of a support: interrupts it when a period of the minimum frame rate runs out before anybody ended
// it.
class ZelFPSThread : public ZelThreads {
public:
    ZelFPSThread(const char* name, void* support, ZelWaitingPoint* start, ZelWaitingPoint* suspend); // points not owned
    int Begin(void* support) override;
    void StartPeriod();
    void EndPeriod(); // it interrupts nothing any more, whether the thread has begun it or not
    void Stop();      // ends the thread within one period; Join then returns

private:
    unsigned GetPeriod();

    std::mutex m_mutex;    // around the next one, and around the interruption that it allows
    unsigned m_period = 0; // 0: none; else the number of the one that runs
    unsigned m_periods = 0;
    ZelWaitingPoint *m_start, *m_suspend;
    std::atomic<bool> m_running{true}; // from the beginning, so that a Stop before the first wait isn't lost
};
