/*
 * Wraps the timer of the base class with a start point and a stop point for the monitoring
 * service. The timer starts before the start point is made, and the stop point is made before the
 * timer stops.
 */
#include "kernel/frames/ZelVizPerfoInteraction.h"

#include "platform/framework/ZelProcess.h"
#include "platform/threads/ZelMutex.h"

HRESULT ZelVizPerfoInteraction::StartInteraction(const char* name)
{
    const HRESULT result = ZelVizTimerInteraction::StartInteraction(name);
    if (result < 0) return result;
    std::scoped_lock lock(_InteractionMutex);
    return ZelMakeStartPoint(this, name, 0);
}

HRESULT ZelVizPerfoInteraction::StopInteraction(unsigned long& cpu, unsigned long& elapsed)
{
    std::scoped_lock lock(_InteractionMutex);
    // Tested before the outputs are zeroed, since the base class would zero them even when nothing
    // runs.
    if (m_timer == -1) return E_FAIL;
    cpu = elapsed = 0;
    const HRESULT result = ZelMakeStopPoint(this, GetInteractionName(), 0);
    return result < 0 ? result : ZelVizTimerInteraction::StopInteraction(cpu, elapsed);
}

HRESULT ZelVizPerfoInteraction::GetMemoryUsed(unsigned long& bytes)
{
    uint64_t values[7];
    const HRESULT result = ZelGetMemoryInfo(values);
    if (result >= 0) bytes = values[1] - values[4];
    return result;
}
