#pragma once

#include "kernel/primitives/ZelPrimitivePtr.h"
#include "kernel/reps/Zel3DRep.h"

// A 3D rep that owns one primitive and draws it.
class Zel3DPrimitiveRep : public Zel3DRep {
public:
    void DrawShading(ZelRender& render, int inside) override;

protected:
    Zel3DPrimitiveRep() = default;
    Zel3DPrimitiveRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
    void SetPrimitive(ZelGraphicPrimitive* gp); // ends the former one, once no frame may draw it any more
    ZelGraphicPrimitive* GetPrimitive() const { return m_primitive.get(); }

private:
    ZelPrimitivePtr<> m_primitive;
};
