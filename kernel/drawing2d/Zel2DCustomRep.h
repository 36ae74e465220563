#pragma once

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/CustomRepOf.h"

template<class T> class list;

class Zel2DCustomRep : public zel::CustomRepOf<Zel2DRep> {
    ZEL_CLASS(Zel2DCustomRep, Zel2DRep)
    Zel2DCustomRep() = default;
    Zel2DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    Zel2DCustomRep(list<ZelGraphicPrimitive>& gps, list<ZelGraphicAttributeSet>& sets); // pairs

    void DrawShading(ZelRender& render, int inside) override;
};
