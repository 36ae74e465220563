#include "plugins/opengl/OpenGLWriters.h"

#include <algorithm>
#include <system_error>
#include <thread>
#include <utility>

using namespace zel;

void OpenGLWriters::Job::Run() const
{
    if (indices) {
        auto* const all = static_cast<uint32_t*>(to);
        indices(all);
        for (uint32_t i = 0; i < count; ++i) all[i] += first;
        return;
    }
    auto* const all = static_cast<OpenGLVertex*>(to);
    vertices(all);
    float sum[3] = {};
    for (uint32_t i = 0; i < count; ++i) {
        all[i].record = first;
        for (int k = 0; k < 3; ++k) sum[k] += all[i].position[k];
    }
    for (int k = 0; k < 3; ++k) centre[k] = sum[k] / float(count);
}

void OpenGLWriters::Add(Job&& job)
{
    constexpr size_t largestBatch = 1 << 14; // so that waking a thread is worth it
    const std::lock_guard lock(m_mutex);
    if (!std::exchange(m_started, true)) Start();
    if (m_batches.empty() || m_lastSize >= largestBatch) {
        m_batches.emplace_back();
        m_lastSize = 0;
    }
    m_lastSize += job.count;
    m_batches.back().push_back(std::move(job));
    if (m_lastSize >= largestBatch) m_added.notify_one();
}

void OpenGLWriters::Start()
{
    constexpr unsigned int most = 3;
    try {
        for (unsigned int i = 0; i < std::min(std::thread::hardware_concurrency() / 2, most); ++i)
            std::thread([this] {
                for (std::unique_lock lock(m_mutex);; RunBatch(lock))
                    m_added.wait(lock, [this] { return !m_batches.empty(); });
            }).detach();
    } catch (const std::system_error&) { // whoever waits writes everything
    }
}

void OpenGLWriters::RunBatch(std::unique_lock<std::mutex>& lock)
{
    const std::vector<Job> batch = std::move(m_batches.front());
    m_batches.erase(m_batches.begin());
    ++m_running;
    lock.unlock();
    for (const Job& job : batch) job.Run();
    lock.lock();
    if (--m_running == 0) m_done.notify_all();
}

void OpenGLWriters::Finish()
{
    std::unique_lock lock(m_mutex);
    while (!m_batches.empty()) RunBatch(lock);
    m_done.wait(lock, [this] { return m_running == 0; });
}
