#pragma once

#include "kernel/reps/CustomRepOf.h"
#include "kernel/reps/Zel3DRep.h"

class Zel3DCustomRep : public zel::CustomRepOf<Zel3DRep> {
    ZEL_CLASS(Zel3DCustomRep, Zel3DRep)
    Zel3DCustomRep() = default;
    Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set);
    Zel3DCustomRep(ZelGraphicPrimitive* gp, const ZelGraphicAttributeSet& set, ZelModelIdentificator& id,
                   void* controller);

    void SetPickMode(unsigned int mode) override; // of all primitives, too
    void UpdateTextureCoordinates(ZelMappingOperator* mapping) override;
    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;

protected:
    // Symbols are drawn whatever context the rep is in, and hidden lines don't concern them.
    void DrawGPs(ZelRender& render, int inside, bool areSymbols);

private:
    class Drawing;
    using Entry = zel::PrimitiveList::Entry;
};
