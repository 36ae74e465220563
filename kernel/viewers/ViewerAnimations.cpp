#include "kernel/viewers/ViewerAnimations.h"

#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisu2DViewpointAnimation.h"
#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"
#include "platform/commands/ZelApplication.h"
#include "platform/commands/ZelRecord.h"

#include <algorithm>
#include <cmath>

using namespace zel;

static float GetDuration() { return ZelGetViewpointAnimationMode() ? 0.8f : 0; } // in seconds

bool ViewerAnimations::AreSkipped() { return ZelRecord::IsRecording(); }

void ViewerAnimations::Add(ZelVisuAnimationWeakRef* animation)
{
    ZelGraphicWindow* window = m_viewer.GetSupport();
    if (!window || !animation) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(&m_viewer); // what a motion leads to may close the viewer
    const auto kept = ZelRef<ZelVisuAnimationWeakRef>::Share(animation);
    if (auto* const journey = dynamic_cast<VisuViewpointAnimation*>(animation->GetComponent())) journey->TakeOver();
    if (AreSkipped()) {
        if (ZelVisuAnimation* running = animation->GetComponent()) running->CutShortImmediately();
        delete animation->GetComponent();
        return;
    }

    window->AddAnimation(animation);
    m_afterFrames = m_viewer.AddCallback(&m_viewer, ZelVizViewer::VIEWER_UPDATE(), &ZelVizViewer::CheckAnimationsCB);
    if (ZelVisuAnimation* running = animation->GetComponent()) {
        // How long pictures take while something moves isn't known yet. The last one, which stood still, may have taken
        // longer: by its time the first step would lead too far, and the next one back.
        running->FirstValuation(0);
        if (running->IsSleeping())
            SetTimer(0); // one look at all of them when the application has started thousands, however long that takes
        else
            m_viewer.Draw();
    }
}

void ViewerAnimations::AbortAll(unsigned char flag)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(&m_viewer);
    if (ZelGraphicWindow* const window = m_viewer.GetSupport()) window->AbortAllAnimations(flag);
    m_afterFrames = 0; // last: those that end may have started others
    CancelAlarm();
}

void ViewerAnimations::CancelAlarm()
{
    m_alarm = {};
    const unsigned long call = std::exchange(m_delayedCall, 0);
    if (ZelGraphicWindow* const window = m_viewer.GetSupport()) window->CancelDelayedCall(call);
}

float ViewerAnimations::SetAlarm()
{
    ZelGraphicWindow* window = m_viewer.GetSupport();
    if (!window) return 0;
    const float delay = window->AlarmClockForAnimations();
    if (delay > 0) SetTimer(delay);
    if (delay < 0) CancelAlarm(); // otherwise it stays: whoever only asks draws nothing
    return delay;
}

void ViewerAnimations::SetTimer(float milliseconds)
{
    CancelAlarm();
    const int delay = int(std::ceil(std::min(milliseconds, 1e9f))); // it looks again after eleven days
    if (ZelApplication* application = ZelApplication::MainApplication()) {
        m_alarm = ZelRef<ZelCommand>::Take(new ZelCommand);
        application->AddTimeOut(delay, m_alarm.Get(), &m_viewer, &ZelVizViewer::WakeUpAnimations);
    } else if (ZelGraphicWindow* const window = m_viewer.GetSupport()) {
        const auto wakeUp = static_cast<ZelGraphicWindow::DelayedOperation>(&ZelVizViewer::OnAnimationAlarm);
        m_delayedCall = window->SetDelayedCall(unsigned(delay), &m_viewer, wakeUp, nullptr);
    }
}

void ViewerAnimations::CheckAfterFrame()
{
    const float delay = SetAlarm();
    if (delay < 0) m_afterFrames = 0;
    if (delay != 0) return;
    constexpr float period = 10; // milliseconds: no screen shows more pictures
    const float rest = period - 1000 * m_viewer.GetLastUpdateDuration();
    rest > 0 ? SetTimer(rest) : m_viewer.Draw();
}

// --- Viewpoints ---

void ViewerAnimations::Start(VisuViewpointAnimation* journey)
{
    if (!m_viewer.GetSupport()) return journey->Arrive(); // nobody would step it
    Add(ZelRef<ZelVisuAnimationWeakRef>::Take(journey->GetWeakRef()).Get());
}

void ViewerAnimations::Animate(Zel3DViewpoint& viewpoint, const Zel3DViewpoint& target)
{
    const ZelGraphicWindow* const window = m_viewer.GetSupport();
    if (window && window->StopsTours()) return;
    Start(new ZelVisu3DViewpointAnimation(GetDuration(), &viewpoint, &target));
}

void ViewerAnimations::Animate(Zel2DViewpoint& viewpoint, const Zel2DViewpoint& target)
{
    const auto alive = ZelRef<ZelViewpoint>::Share(&viewpoint);
    const ZelGraphicWindow* const window = m_viewer.GetSupport();
    if (window && window->StopsTours()) return;
    if (window && !viewpoint.IsOnItsWay()) viewpoint.Settle(window->GetScreen()); // it leaves from what is seen
    Start(new ZelVisu2DViewpointAnimation(GetDuration(), &viewpoint, &target));
}
