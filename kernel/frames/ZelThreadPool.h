#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/framework/ZelRef.h"
#include "platform/threads/ZelMutex.h"
#include "platform/threads/ZelThreads.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <atomic>
#include <vector>

class ZelThreadPool;

// Work for another thread, shared by that thread and whoever waits for it.
class ZelThreadBehaviour : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelThreadBehaviour, ZelVizBaseIUnknown)
    virtual void Execute() = 0;
};

// A thread that sleeps between tasks. Each Start runs the task once, and takes one WaitForEndOfTask.
class ZelPooledThread : public ZelThreads {
public:
    ZelPooledThread(const char* name, ZelThreadPool* pool); // its owner calls Run, and Join after Stop
    void Start();
    void WaitForEndOfTask();
    void Stop();
    void SetBehaviour(ZelThreadBehaviour* task);            // shared
    void SetAutoReleaseMode(int on) { m_autoRelease = on; } // after each task it goes back to its pool by itself
    void SetWaitingPoint(ZelWaitingPoint* point) { m_extraEnd = point; } // also set after each task; not owned

private:
    int Begin(void* argument) override;

    ZelRef<ZelThreadBehaviour> m_task;
    ZelWaitingPoint m_start, m_end;
    ZelWaitingPoint* m_extraEnd = nullptr;
    std::atomic<bool> m_continue = true;
    std::atomic<int> m_autoRelease = 0;
    ZelThreadPool* const m_pool;
};

// Lends threads, one task at a time. It makes them when they are needed first, and keeps them.
class ZelThreadPool {
public:
    ZelThreadPool(int maximum, unsigned int stackSize); // stackSize 0: the default
    virtual ~ZelThreadPool();
    ZelThreadPool(const ZelThreadPool&) = delete;
    ZelThreadPool& operator=(const ZelThreadPool&) = delete;

    virtual ZelPooledThread* GetThread(ZelThreadBehaviour* task); // not started yet; null when all are busy
    virtual void ReleaseThread(ZelPooledThread* thread);
    virtual void RemoveThreads(int count); // idle ones, those released last first
    int GetNbRemainingThreads();
    void WaitForAThread(); // after GetThread has answered null

private:
    int AddThread();
    static void End(ZelPooledThread* thread);

    const int m_maximum;
    const unsigned int m_stackSize;
    std::vector<ZelPooledThread*> m_idle, m_busy;
    ZelMutex m_lock;
    ZelWaitingPoint m_available;
};
