#include "kernel/viewpoints/VisuViewpointAnimation.h"

#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"

#include <utility>

using namespace zel;

VisuViewpointAnimation::VisuViewpointAnimation(float duration, ZelViewpoint* viewpoint, bool hasTarget)
    : ZelVisuAnimation(duration, 0, 1, 0), m_viewpoint(ZelRef<ZelViewpoint>::Share(viewpoint)), m_hasTarget(hasTarget)
{
    if (m_viewpoint) m_viewpoint->StartAnimation(nullptr);
}

VisuViewpointAnimation::~VisuViewpointAnimation()
{
    UnreferenceWeakRef(); // who hears of its end and ends all animations doesn't find it any more
    if (!m_viewpoint) return;
    if (m_viewpoint->m_journey == this) m_viewpoint->m_journey = nullptr;
    m_viewpoint->StopAnimation(nullptr);
}

void VisuViewpointAnimation::GoToStep()
{
    if (!m_viewpoint || !m_hasTarget) return;
    const auto viewpoint = m_viewpoint; // any event may end the animation
    const auto self = ZelRef<ZelVisuAnimationWeakRef>::Take(GetWeakRef());
    const float part = GetValue() / 100;

    ZelVizViewer::DispatchAll(*viewpoint, ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION());
    if (!self->GetComponent()) return;
    m_isStepping = true;
    Place(*viewpoint, part);
    if (self->GetComponent()) {
        m_isStepping = false;
        m_hasArrived = part == 1;
    }
    if (part == 1) ZelVizViewer::DispatchAll(*viewpoint, ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION());
}

void VisuViewpointAnimation::TakeOver()
{
    if (!m_viewpoint || !m_hasTarget || m_viewpoint->m_journey == this) return;
    delete std::exchange(m_viewpoint->m_journey, this);
}

void VisuViewpointAnimation::Arrive()
{
    if (m_isStepping) return; // what listeners do to the view then belongs to that step
    const auto self = ZelRef<ZelVisuAnimationWeakRef>::Take(GetWeakRef());
    m_viewpoint->m_journey = nullptr; // they may want something, too
    if (!m_hasArrived) CutShortImmediately();
    delete self->GetComponent();
}
