#pragma once

#include <condition_variable>
#include <mutex>

// An event that stays set until Reset, also when nobody waited.
class ZelWaitingPoint {
public:
    ZelWaitingPoint(int = 0, int = 0) {} // not set, whatever the numbers
    int Wait(int milliseconds = -1);     // 0 when set, -1 exactly when the time ran out; -1: no limit
    void Broadcast();
    void Reset();

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    bool m_set = false;
};
