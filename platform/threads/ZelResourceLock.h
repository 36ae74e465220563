#pragma once

#include <shared_mutex>

// Many readers or one writer; not recursive.
class ZelResourceLock {
public:
    void LockRead() { m_mutex.lock_shared(); }
    void UnlockRead() { m_mutex.unlock_shared(); }
    void LockWrite() { m_mutex.lock(); }
    void UnlockWrite() { m_mutex.unlock(); }

private:
    std::shared_mutex m_mutex;
};
