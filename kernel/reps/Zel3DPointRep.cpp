#include "kernel/reps/Zel3DPointRep.h"

#include "kernel/primitives/Zel3DMarkerGP.h"

Zel3DPointRep::Zel3DPointRep() = default;
Zel3DPointRep::Zel3DPointRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
Zel3DPointRep::Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol) { BuildPoint(point, symbol); }
Zel3DPointRep::Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol, ZelModelIdentificator& id,
                             void* controller)
    : Zel3DRep(id, controller)
{
    BuildPoint(point, symbol);
}
Zel3DPointRep::~Zel3DPointRep() = default;

// A new marker each time: frames may still draw the old one.
void Zel3DPointRep::BuildPoint(const ZelMathPointf& point, ZelSymbolType symbol)
{
    SetBoundingElement(Zel3DBoundingSphere(point, 0, 1));
    m_marker = ZelRef<Zel3DMarkerGP>::Take(new Zel3DMarkerGP(point.Data(), 1, symbol, 1));
}

void Zel3DPointRep::Modify(const ZelMathPointf& point)
{
    BuildPoint(point, m_marker ? m_marker->GetSymbolType() : CROSS);
}

void Zel3DPointRep::SetSymbol(ZelSymbolType symbol) { BuildPoint(GetPoint(), symbol); }

ZelMathPointf Zel3DPointRep::GetPoint() const
{
    if (!m_marker) return {};
    const float* point = m_marker->GetPoints();
    return {point[0], point[1], point[2]};
}

void Zel3DPointRep::DrawShading(ZelRender& render, int inside) { DrawPrimitive(render, inside, m_marker.Get()); }
