#include "kernel/selection/ZelVizRectangularSelectionTrap.h"

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/navigation/ZelViewpointEditor.h"

HRESULT ZelVizRectangularSelectionTrap::BeginManipulate(ZelViewerEvent* event)
{
    constexpr int everything = ZelZoomLocked | ZelRotationLocked | ZelTranslationLocked;
    LockEditors(everything, everything);
    if (ZelMathPoint2Df position; GetPosition(event, position)) m_points = {position};
    return S_OK;
}

void ZelVizRectangularSelectionTrap::SetCorner(ZelViewerEvent* event)
{
    ZelMathPoint2Df position;
    if (m_points.empty() || !GetPosition(event, position)) return;
    if (const ZelViewpoint* const start = FindViewpoint(m_points[0])) Clamp(position, *start, GetWindowHeight());
    m_points.resize(2);
    m_points[1] = position;
}

HRESULT ZelVizRectangularSelectionTrap::Manipulate(ZelViewerEvent* event)
{
    SetCorner(event);
    if (m_points.size() > 1) DrawSelectionTrap();
    return S_OK;
}

HRESULT ZelVizRectangularSelectionTrap::EndManipulate(ZelViewerEvent* event)
{
    if (m_points.size() > 1) SetCorner(event);
    TerminateTrap(true);
    return S_OK;
}

Zel2DCustomRep* ZelVizRectangularSelectionTrap::MakeFeedback() const
{
    const Points corners = ToOverlay(m_points);
    return new Zel2DCustomRep(new Zel2DRectangleGP(&corners.front().x, &corners.back().x, 0), GetLook());
}
