#include "kernel/navigation/IndicationRectangle.h"

#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"

#include <utility>

using namespace zel;

void IndicationRectangle::Show(Zel2DViewpoint& viewpoint, const ZelMathPoint2Df& corner,
                               const ZelMathPoint2Df& opposite)
{
    Hide();
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorBackground);
    attributes.SetThickness(0);
    attributes.SetPickMode(1);
    m_rep = new Zel2DCustomRep(new Zel2DRectangleGP(corner.Data(), opposite.Data(), 0), attributes);
    m_rep->SetHighlightMode(1, 0);
    m_viewpoint = ZelRef<Zel2DViewpoint>::Share(&viewpoint);
    viewpoint.AddFurtiveRep(m_rep);
    ZelVizViewer::DrawAll(viewpoint);
}

void IndicationRectangle::Hide()
{
    if (!m_rep) return;
    m_viewpoint->RemoveFurtiveRep(m_rep);
    std::exchange(m_rep, nullptr)->Destroy();
    ZelVizViewer::DrawAll(*m_viewpoint);
    m_viewpoint = {};
}
