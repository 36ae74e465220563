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
        const int period = 1000 / std::max(ZelGetNumberOfMinimumFPS(), 1);
        if (m_suspend->Wait(period) == -1 && support) static_cast<ZelSupport*>(support)->Interrupt();
    }
}

void ZelFPSThread::Stop()
{
    m_running = false;
    m_suspend->Broadcast();
    m_start->Broadcast();
}
