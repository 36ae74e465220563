#pragma once

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/reps/ZelCustomRepOf.h"

template<class T> class list;

class Zel2DCustomRep : public ZelCustomRepOf<Zel2DRep> {
    ZEL_CLASS(Zel2DCustomRep, Zel2DRep)
    Zel2DCustomRep() = default;
    Zel2DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    Zel2DCustomRep(list<ZelGraphicPrimitive>& gps, list<ZelGraphicAttributeSet>& sets); // pairs

    void DrawShading(ZelRender& render, int inside) override;
};
