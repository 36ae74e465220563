#include "kernel/reps/Zel3DPointRep.h"

#include "kernel/primitives/Zel3DMarkerGP.h"

void Zel3DPointRep::BuildPoint(const ZelMathPointf& point, ZelSymbolType symbol)
{
    constexpr float pixels = 1;
    ReplacePrimitive(new Zel3DMarkerGP(point.Data(), 1, symbol, 1));
    SetBoundingElement(Zel3DBoundingSphere(point, 0, pixels));
}

ZelMathPointf Zel3DPointRep::GetPoint() const
{
    if (!GetPrimitive()) return {};
    const float* point = static_cast<const Zel3DMarkerGP*>(GetPrimitive())->GetPoints();
    return {point[0], point[1], point[2]};
}

ZelSymbolType Zel3DPointRep::GetSymbol() const
{
    return GetPrimitive() ? static_cast<const Zel3DMarkerGP*>(GetPrimitive())->GetSymbolType() : CROSS;
}
