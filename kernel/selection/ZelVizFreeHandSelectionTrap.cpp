#include "kernel/selection/ZelVizFreeHandSelectionTrap.h"

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/viewers/ZelVizViewer.h"

#include <cmath>

HRESULT ZelVizFreeHandSelectionTrap::BeginManipulate(ZelViewerEvent* event)
{
    if (ZelMathPoint2Df position; GetPosition(event, position)) m_points = {position};
    return S_OK;
}

bool ZelVizFreeHandSelectionTrap::AddPoint(ZelViewerEvent* event)
{
    ZelMathPoint2Df position;
    if (!m_viewer || m_points.empty() || !GetPosition(event, position)) return false;
    if (const ZelViewpoint* const start = FindViewpoint(m_points[0])) Clamp(position, *start, GetWindowHeight());
    const auto size = float(m_viewer->GetPickWindowSize());
    const ZelMathPoint2Df last = m_points.back();
    if (!(std::abs(position.x - last.x) > size || std::abs(position.y - last.y) > size)) return false;
    m_points.push_back(position);
    return true;
}

HRESULT ZelVizFreeHandSelectionTrap::Manipulate(ZelViewerEvent* event)
{
    if (AddPoint(event)) DrawSelectionTrap();
    return S_OK;
}

HRESULT ZelVizFreeHandSelectionTrap::EndManipulate(ZelViewerEvent* event)
{
    AddPoint(event);
    TerminateTrap(true);
    return S_OK;
}

Zel2DCustomRep* ZelVizFreeHandSelectionTrap::MakeFeedback() const
{
    auto* const rep = new Zel2DCustomRep;
    AddLine(*rep, ToOverlay(m_points), GetLook());
    return rep;
}
