/*
 * Holds one timer from start to stop, where -1 in m_timer means that none is running. The name
 * outlives the stop, until the next start replaces it.
 */
#include "kernel/frames/ZelVizTimerInteraction.h"

#include "platform/framework/ZelProcess.h"
#include "platform/threads/ZelMutex.h"

constinit ZelMutex ZelVizTimerInteraction::_InteractionMutex;

ZelVizTimerInteraction::~ZelVizTimerInteraction()
{
    unsigned long cpu, elapsed;
    // The result doesn't matter here: E_FAIL only says that nothing was running.
    ZelVizTimerInteraction::StopInteraction(cpu, elapsed);
}

HRESULT ZelVizTimerInteraction::StartInteraction(const char* name)
{
    std::scoped_lock lock(_InteractionMutex);
    if (m_timer != -1) return E_FAIL;
    m_name = name;
    m_named = true;
    m_timer = ZelResetTimes(-1);
    return S_OK;
}

HRESULT ZelVizTimerInteraction::StopInteraction(unsigned long& cpu, unsigned long& elapsed)
{
    cpu = elapsed = 0;
    std::scoped_lock lock(_InteractionMutex);
    if (m_timer == -1) return E_FAIL;
    // The times are read before the timer is given back, after which its number is no longer used.
    ZelGetTimes(m_timer, cpu, elapsed);
    ZelReleaseTimes(m_timer);
    m_timer = -1;
    return S_OK;
}

const char* ZelVizTimerInteraction::GetInteractionName() const
{
    return m_named ? static_cast<const char*>(m_name) : nullptr;
}
