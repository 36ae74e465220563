// The minimum frame rate: late frames make the next ones coarser, frames in time make them finer again.
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelFPSThread.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <algorithm>

void ZelSupport::StartTimer()
{
    if (!ZelGetMinimumFPSMode() || m_timerActive) return;
    m_workingSag = GetModelSag();
    m_workingCullingSize = GetModelCullingSize();
    m_interrupted = 0;
    m_timerActive = 1;
    if (m_updateEvent) m_timerStep = m_updateEvent->_frameTime * float(std::max(ZelGetNumberOfMinimumFPS(), 1));

    if (!m_timerThread) {
        m_periodStart = std::make_unique<ZelWaitingPoint>();
        m_periodEnd = std::make_unique<ZelWaitingPoint>();
        m_timerThread = std::make_unique<ZelFPSThread>("ZelSupport", this, m_periodStart.get(), m_periodEnd.get());
        m_timerThread->Run();
    }
    m_periodStart->Broadcast();
}

void ZelSupport::ResetTimer()
{
    if (!ZelGetMinimumFPSMode() || !m_timerActive) return;
    if (m_interrupted) {
        m_workingSag += m_timerStep;
        m_workingCullingSize += int(m_timerStep);
        m_interrupted = 0;
    } else {
        m_timerStep = m_timerStep < 2 ? 1 : m_timerStep / 2;
        if (m_workingSag > 1) m_workingSag = std::max(m_workingSag - m_timerStep, 0.1f);
        if (m_workingCullingSize > 2) m_workingCullingSize = std::max(m_workingCullingSize - int(m_timerStep), 0);
    }
    PublishWorkingQuality();
    // A frame that ended in time leaves its period running: that one must not interrupt the next frame.
    m_periodEnd->Broadcast();
    m_periodStart->Broadcast();
}

void ZelSupport::SuspendTimer()
{
    if (ZelGetMinimumFPSMode() && m_timerActive) m_periodEnd->Broadcast();
}

void ZelSupport::StopTimer()
{
    if (ZelGetMinimumFPSMode() && m_timerActive) {
        m_timerActive = 0;
        m_periodEnd->Broadcast();
    }
    m_interrupted = 0;
}

void ZelSupport::SetMotion(int on)
{
    m_motion = on;
    m_workingSag = GetModelSag();
    m_workingCullingSize = GetModelCullingSize();
}

void ZelSupport::PublishWorkingQuality()
{
    if (m_qualityInMotion) {
        m_qualityInMotion = {m_workingSag, m_workingCullingSize};
    } else {
        m_modelSag = m_workingSag;
        m_modelCullingSize = m_workingCullingSize;
    }
}
