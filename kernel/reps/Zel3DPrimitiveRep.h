#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

// A 3D rep that owns one primitive and draws it.
class Zel3DPrimitiveRep : public Zel3DRep {
public:
    void DrawShading(ZelRender& render, int inside) override;

    // Of the class that the rep shows. The former one ends, once no frame may draw it any more. The bounds stay:
    // call SetBoundingElement.
    void SetPrimitive(ZelGraphicPrimitive* gp);
    ZelGraphicPrimitive* GetPrimitive() const { return m_primitive.get(); }

protected:
    void ReplacePrimitive(ZelGraphicPrimitive* gp); // with what the application has attached to the former one
    Zel3DPrimitiveRep() = default;
    Zel3DPrimitiveRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}

private:
    ZelPrimitivePtr<> m_primitive;
};
