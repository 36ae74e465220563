#pragma once

#include "kernel/drawing2d/Zel2DRep.h"
#include "kernel/primitives/ZelPrimitivePtr.h"

// A 2D rep that owns one primitive and draws it.
class Zel2DPrimitiveRep : public Zel2DRep {
public:
    Zel2DPrimitiveRep() = default;
    Zel2DPrimitiveRep(ZelModelIdentificator& id, void* controller) : Zel2DRep(id, controller) {}

    void DrawShading(ZelRender& render, int inside) override;

    // Of the class that the rep shows. The former one ends, once no frame may draw it any more. The bounds stay:
    // call SetBoundingElement.
    void SetPrimitive(ZelGraphicPrimitive* primitive);
    ZelGraphicPrimitive* GetPrimitive() const { return m_primitive.get(); }

protected:
    void ReplacePrimitive(ZelGraphicPrimitive* primitive); // with what the application has attached to the former one
    // For a rep whose surroundings were found wholly inside the view: its own bounds don't matter.
    void DrawInside(ZelRender& render);
    int IsInBox(ZelRender& render) const; // of the render's support, if it has one

private:
    ZelPrimitivePtr<> m_primitive;
};
