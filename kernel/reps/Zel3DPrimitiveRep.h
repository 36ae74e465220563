#pragma once

#include "kernel/reps/Zel3DRep.h"

class ZelGraphicPrimitive;

// A 3D rep that owns one primitive and draws it.
class Zel3DPrimitiveRep : public Zel3DRep {
public:
    ~Zel3DPrimitiveRep() override;
    void DrawShading(ZelRender& render, int inside) override;

protected:
    Zel3DPrimitiveRep() = default;
    Zel3DPrimitiveRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
    void SetPrimitive(ZelGraphicPrimitive* gp); // ends the former one, once no frame may draw it any more
    ZelGraphicPrimitive* m_primitive = nullptr;
};
