#pragma once

#include "kernel/reps/Zel3DPrimitiveRep.h"

// Shows a plane by a symbol of constant size on screen.
class Zel3DPlanRep : public Zel3DPrimitiveRep {
    ZEL_CLASS(Zel3DPlanRep, Zel3DRep)
    Zel3DPlanRep() = default; // draws nothing
    Zel3DPlanRep(ZelModelIdentificator& id, void* controller) : Zel3DPrimitiveRep(id, controller) {}
    // Two directions in the plane. The size is that of the diagonal, in millimetres of the screen.
    Zel3DPlanRep(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v, float size);

    // The directions come back as the diagonals between them. Without a plane nothing is written.
    void Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal, ZelMathDirectionf& secondDiagonal) const;
};
