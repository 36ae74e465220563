#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

class Zel2DMarkerGP;

class Zel2DPointRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DPointRep, Zel2DRep)
    Zel2DPointRep() = default;
    Zel2DPointRep(const ZelMathPoint2Df& point, ZelSymbolType symbol);
    Zel2DPointRep(const ZelMathPoint2Df& point, ZelSymbolType symbol, ZelModelIdentificator& id, void* controller);

    void BuildPoint(const ZelMathPoint2Df& point, ZelSymbolType symbol);
    void Modify(const ZelMathPoint2Df& point); // the symbol stays
    void SetSymbol(ZelSymbolType symbol);      // the point stays
    Zel2DMarkerGP* GetMarker() const;          // null before anything was built

    void DrawShading(ZelRender& render, int inside) override;
};
