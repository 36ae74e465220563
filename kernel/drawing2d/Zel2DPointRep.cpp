#include "kernel/drawing2d/Zel2DPointRep.h"

#include "kernel/drawing2d/Zel2DMarkerGP.h"

Zel2DPointRep::Zel2DPointRep(const ZelMathPoint2Df& point, ZelSymbolType symbol) { BuildPoint(point, symbol); }

Zel2DPointRep::Zel2DPointRep(const ZelMathPoint2Df& point, ZelSymbolType symbol, ZelModelIdentificator& id,
                             void* controller)
    : Zel2DPrimitiveRep(id, controller)
{
    BuildPoint(point, symbol);
}

void Zel2DPointRep::BuildPoint(const ZelMathPoint2Df& point, ZelSymbolType symbol)
{
    SetBoundingElement(Zel2DBoundingBox(point.x, point.y, 1.0f));
    ReplacePrimitive(new Zel2DMarkerGP(&point.x, 1, symbol));
}

Zel2DMarkerGP* Zel2DPointRep::GetMarker() const { return static_cast<Zel2DMarkerGP*>(GetPrimitive()); }

void Zel2DPointRep::Modify(const ZelMathPoint2Df& point)
{
    BuildPoint(point, GetMarker() ? GetMarker()->GetSymbolType() : CROSS);
}

void Zel2DPointRep::SetSymbol(ZelSymbolType symbol)
{
    const Zel2DMarkerGP* marker = GetMarker();
    const float* xy = marker && marker->GetNumberOfPoints() ? marker->GetPoints() : nullptr;
    BuildPoint(xy ? ZelMathPoint2Df(xy[0], xy[1]) : ZelMathPoint2Df(), symbol);
}

void Zel2DPointRep::DrawShading(ZelRender& render, int inside)
{
    inside ? DrawInside(render) : Zel2DPrimitiveRep::DrawShading(render, inside);
}
