#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/reps/Zel3DPrimitiveRep.h"

// A point, drawn as a marker. Markers that overlap on a face may show through each other in stripes. Lifted off it by
// five pixels' size, the nearer one covers the other as a whole; seen at a low angle, it takes more.
class Zel3DPointRep : public Zel3DPrimitiveRep {
    ZEL_CLASS(Zel3DPointRep, Zel3DRep)
    Zel3DPointRep() = default; // draws nothing
    Zel3DPointRep(ZelModelIdentificator& id, void* controller) : Zel3DPrimitiveRep(id, controller) {}
    Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol) { BuildPoint(point, symbol); }
    Zel3DPointRep(const ZelMathPointf& point, ZelSymbolType symbol, ZelModelIdentificator& id, void* controller)
        : Zel3DPrimitiveRep(id, controller)
    {
        BuildPoint(point, symbol);
    }

    void BuildPoint(const ZelMathPointf& point, ZelSymbolType symbol);
    void Modify(const ZelMathPointf& point) { BuildPoint(point, GetSymbol()); } // a cross if there was none
    void SetSymbol(ZelSymbolType symbol) { BuildPoint(GetPoint(), symbol); }
    ZelMathPointf GetPoint() const; // the origin if there is none

private:
    ZelSymbolType GetSymbol() const;
};
