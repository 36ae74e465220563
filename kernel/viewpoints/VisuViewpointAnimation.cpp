#include "kernel/viewpoints/VisuViewpointAnimation.h"

#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/ZelViewpoint.h"

using namespace zel;

VisuViewpointAnimation::VisuViewpointAnimation(float duration, ZelViewpoint* viewpoint, bool hasTarget)
    : ZelVisuAnimation(duration, 0, 1, 0), m_viewpoint(ZelRef<ZelViewpoint>::Share(viewpoint)), m_hasTarget(hasTarget),
      m_movingViewer(viewpoint ? viewpoint->GetVizViewer() : nullptr)
{
    if (m_viewpoint) m_viewpoint->StartAnimation(nullptr);
}

VisuViewpointAnimation::~VisuViewpointAnimation()
{
    // A viewpoint that has left its viewer has stopped there already.
    if (m_movingViewer && m_movingViewer == m_viewpoint->GetVizViewer()) m_viewpoint->StopAnimation(nullptr);
}

void VisuViewpointAnimation::GoToStep()
{
    if (!m_viewpoint || !m_hasTarget) return;
    const auto viewpoint = m_viewpoint; // any event may end the animation
    const float value = GetValue();
    const auto tell = [&](const char* event) {
        ZelVizViewer* viewer = viewpoint->GetVizViewer();
        if (ZelCallbackManager* listeners = viewer ? viewer->GetCallbackManager() : nullptr)
            listeners->DispatchCallbacks(event, nullptr);
    };

    ZelVisuAnimationWeakRef* self = GetWeakRef();
    tell(ZelVizViewer::VIEWER_BEGIN_VIEWPOINT_ANIMATION());
    const bool alive = self->GetComponent() != nullptr;
    self->Release();
    if (!alive) return;
    MoveTo(value / 100);
    if (value == 100) tell(ZelVizViewer::VIEWER_END_VIEWPOINT_ANIMATION());
}
