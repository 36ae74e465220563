#include "kernel/frames/ZelThreadPool.h"

#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <memory>

// --- One thread ---

ZelPooledThread::ZelPooledThread(const char* name, ZelThreadPool* pool) : ZelThreads(name), m_pool(pool) {}

void ZelPooledThread::Start()
{
    m_end.Reset();
    m_start.Broadcast();
}

void ZelPooledThread::WaitForEndOfTask()
{
    m_end.Wait();
    m_end.Reset();
}

void ZelPooledThread::Stop()
{
    m_continue = false;
    m_start.Broadcast();
}

void ZelPooledThread::SetBehaviour(ZelThreadBehaviour* task) { m_task = ZelRef<ZelThreadBehaviour>::Share(task); }

int ZelPooledThread::Begin(void*)
{
    for (;;) {
        m_start.Wait();
        m_start.Reset();
        if (!m_continue) break;
        if (m_task) m_task->Execute();

        // Once the end is told, the lender may change all this for the next task.
        const bool releases = m_autoRelease && m_pool;
        ZelWaitingPoint* const extraEnd = m_extraEnd;
        if (releases) m_task = {};
        m_end.Broadcast();
        if (extraEnd) extraEnd->Broadcast();
        if (releases) m_pool->ReleaseThread(this);
    }
    m_end.Broadcast();
    return 0;
}

// --- The pool ---

ZelThreadPool::ZelThreadPool(int maximum, unsigned int stackSize) : m_maximum(maximum), m_stackSize(stackSize)
{
    if (maximum > 0) m_available.Broadcast();
}

ZelThreadPool::~ZelThreadPool()
{
    std::vector<ZelPooledThread*> threads;
    {
        std::scoped_lock lock(m_lock);
        threads.swap(m_idle);
        threads.insert(threads.end(), m_busy.begin(), m_busy.end());
    }
    // Without the lock: a busy thread gives itself back before it ends.
    std::for_each(threads.begin(), threads.end(), End);
}

void ZelThreadPool::End(ZelPooledThread* thread)
{
    thread->Stop();
    thread->Join();
    delete thread;
}

int ZelThreadPool::AddThread()
{
    return ZelFailWhenMemoryIsShort(0, [this] {
        for (auto* threads : {&m_idle, &m_busy}) threads->reserve(m_idle.size() + m_busy.size() + 1); // to move freely
        auto thread = std::make_unique<ZelPooledThread>("VisuPooledThread", this);
        if (thread->Run(m_stackSize) != 0) return 0;
        m_idle.push_back(thread.release());
        return 1;
    });
}

ZelPooledThread* ZelThreadPool::GetThread(ZelThreadBehaviour* task)
{
    std::scoped_lock lock(m_lock);
    if (m_idle.empty() && (int(m_busy.size()) >= m_maximum || !AddThread())) return nullptr;
    ZelPooledThread* const thread = m_idle.front();
    m_idle.erase(m_idle.begin());
    m_busy.push_back(thread);
    thread->SetBehaviour(task);
    if (m_idle.empty()) m_available.Reset();
    return thread;
}

void ZelThreadPool::ReleaseThread(ZelPooledThread* thread)
{
    std::scoped_lock lock(m_lock);
    const auto found = std::find(m_busy.begin(), m_busy.end(), thread);
    if (found == m_busy.end()) return;
    m_busy.erase(found);
    thread->SetBehaviour(nullptr);
    m_idle.push_back(thread);
    m_available.Broadcast();
}

void ZelThreadPool::RemoveThreads(int count)
{
    std::scoped_lock lock(m_lock);
    for (; count > 0 && !m_idle.empty(); --count) {
        End(m_idle.back());
        m_idle.pop_back();
    }
    if (m_idle.empty()) m_available.Reset();
}

int ZelThreadPool::GetNbRemainingThreads()
{
    std::scoped_lock lock(m_lock);
    return m_maximum - int(m_busy.size());
}

void ZelThreadPool::WaitForAThread() { m_available.Wait(); }
