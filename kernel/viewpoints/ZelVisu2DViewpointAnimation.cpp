#include "kernel/viewpoints/ZelVisu2DViewpointAnimation.h"

#include "kernel/viewpoints/Zel2DViewpoint.h"

using namespace zel;

ZelVisu2DViewpointAnimation::ZelVisu2DViewpointAnimation(float duration, Zel2DViewpoint* viewpoint,
                                                         const Zel2DViewpoint* target)
    : VisuViewpointAnimation(duration, viewpoint, target != nullptr), m_start(GetView(viewpoint)),
      m_target(GetView(target))
{
}

ZelVisu2DViewpointAnimation::View ZelVisu2DViewpointAnimation::GetView(const Zel2DViewpoint* viewpoint)
{
    return viewpoint ? View{viewpoint->GetToldOrigin(), viewpoint->GetZoom(), viewpoint->GetHorizontalRatio()} : View();
}

void ZelVisu2DViewpointAnimation::Place(ZelViewpoint& viewpoint, float part) const
{
    const auto between = [part](float from, float to) { return part == 1 ? to : from + (to - from) * part; };
    auto& drawing = static_cast<Zel2DViewpoint&>(viewpoint);
    drawing.BeginModification();
    drawing.SetOrigin({between(m_start.origin.x, m_target.origin.x), between(m_start.origin.y, m_target.origin.y)});
    drawing.SetHorizontalRatio(between(m_start.horizontalRatio, m_target.horizontalRatio));
    drawing.SetZoom(between(m_start.zoom, m_target.zoom));
    drawing.EndModification(1); // which may end the animation
}
