#include "kernel/supports/ZelFPSThread.h"

#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <algorithm>

ZelFPSThread::ZelFPSThread(const char* name, void* support, ZelWaitingPoint* start, ZelWaitingPoint* suspend)
    : ZelThreads(name, support), m_start(start), m_suspend(suspend)
{
}

int ZelFPSThread::Begin(void* support)
{
    for (;;) {
        m_start->Wait();
        m_start->Reset(); // before the test: whatever comes later sets the point again
        if (!m_running) return 0;
        m_suspend->Reset();
        const unsigned period = GetPeriod(); // after the reset: whoever ends it from here on wakes the wait
        if (period == 0 || m_suspend->Wait(1000 / std::max(ZelGetNumberOfMinimumFPS(), 1)) != -1) continue;
        const std::scoped_lock lock(m_mutex);
        if (period == m_period && support) static_cast<ZelSupport*>(support)->Interrupt();
    }
}

unsigned ZelFPSThread::GetPeriod()
{
    const std::scoped_lock lock(m_mutex);
    return m_period;
}

void ZelFPSThread::StartPeriod()
{
    {
        const std::scoped_lock lock(m_mutex);
        m_period = ++m_periods;
    }
    m_start->Broadcast();
}

void ZelFPSThread::EndPeriod()
{
    {
        const std::scoped_lock lock(m_mutex);
        m_period = 0;
    }
    m_suspend->Broadcast();
}

void ZelFPSThread::Stop()
{
    m_running = false;
    m_suspend->Broadcast();
    m_start->Broadcast();
}
