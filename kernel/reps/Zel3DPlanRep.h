#pragma once

#include "kernel/reps/Zel3DRep.h"
#include "platform/framework/ZelRef.h"

class Zel3DFixedPlanGP;

// Shows a plane by a symbol of constant size on screen.
class Zel3DPlanRep : public Zel3DRep {
    ZEL_CLASS(Zel3DPlanRep, Zel3DRep)
    Zel3DPlanRep(); // draws nothing
    Zel3DPlanRep(ZelModelIdentificator& id, void* controller);
    // Two directions in the plane.
    Zel3DPlanRep(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v, float size);
    ~Zel3DPlanRep() override;

    // The directions come back as the diagonals between them. Without a plane nothing is written.
    void Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal, ZelMathDirectionf& secondDiagonal) const;
    void DrawShading(ZelRender& render, int inside) override;

private:
    ZelRef<Zel3DFixedPlanGP> m_plane;
};
