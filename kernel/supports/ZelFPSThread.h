#pragma once

#include "platform/threads/ZelThreads.h"

#include <atomic>

class ZelWaitingPoint;

// Times the frames of a support: interrupts it when a period of the minimum frame rate runs out before anybody ended
// it.
class ZelFPSThread : public ZelThreads {
public:
    ZelFPSThread(const char* name, void* support, ZelWaitingPoint* start, ZelWaitingPoint* suspend); // points not owned
    int Begin(void* support) override;
    void Stop(); // ends the thread within one period; Join then returns

private:
    ZelWaitingPoint *m_start, *m_suspend;
    std::atomic<bool> m_running{true}; // from the beginning, so that a Stop before the first wait isn't lost
};
