// The minimum frame rate: late frames make the next ones coarser, frames in time make them finer again.
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelFPSThread.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/threads/ZelWaitingPoint.h"

#include <algorithm>
#include <utility>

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
    m_timerThread->StartPeriod();
}

void ZelSupport::ResetTimer()
{
    if (!ZelGetMinimumFPSMode() || !m_timerActive) return;
    m_timerThread->EndPeriod(); // a frame that ended in time leaves it running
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
    m_timerThread->StartPeriod();
}

void ZelSupport::SuspendTimer()
{
    if (m_timerActive) m_timerThread->EndPeriod();
}

void ZelSupport::StopTimer()
{
    if (std::exchange(m_timerActive, 0)) m_timerThread->EndPeriod(); // the user may have switched the setting off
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
