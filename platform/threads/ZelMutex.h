#pragma once

#include <mutex>

// A recursive mutex, usable before main and after exit.
class ZelMutex {
public:
    constexpr ZelMutex(int = 0, int = 0, int = 0) {}
    void Lock() { m_mutex.lock(); }
    void Unlock() { m_mutex.unlock(); }
    void lock() { Lock(); } // for std::scoped_lock, which survives early returns and errors
    void unlock() { Unlock(); }

private:
    std::recursive_mutex m_mutex;
};
