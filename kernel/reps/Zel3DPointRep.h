#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DMarkerGP;

// A symbol at one point.
class Zel3DPointRep : public Zel3DRep {
    ZEL_CLASS(Zel3DPointRep, Zel3DRep)
    Zel3DPointRep();
    Zel3DPointRep(ZelModelIdentificator& id, void* controller);
    Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol);
    Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol, ZelModelIdentificator& id, void* controller);
    ~Zel3DPointRep() override;

    void BuildPoint(const ZelMathPointf& point, ZelSymbolType symbol);
    void Modify(const ZelMathPointf& point); // keeps the symbol
    void SetSymbol(ZelSymbolType symbol);
    ZelMathPointf GetPoint() const; // the origin without a point
    void DrawShading(ZelRender& render, int inside) override;

private:
    ZelRef<Zel3DMarkerGP> m_marker;
};
