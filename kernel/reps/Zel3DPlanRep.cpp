#include "kernel/reps/Zel3DPlanRep.h"

#include "kernel/primitives/Zel3DFixedPlanGP.h"

Zel3DPlanRep::Zel3DPlanRep(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v,
                           float size)
{
    constexpr float pixels = 15;
    SetPrimitive(new Zel3DFixedPlanGP(origin, u, v, size));
    SetBoundingElement(Zel3DBoundingSphere(origin, 0, pixels));
}

void Zel3DPlanRep::Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal, ZelMathDirectionf& secondDiagonal) const
{
    if (GetPrimitive())
        static_cast<const Zel3DFixedPlanGP*>(GetPrimitive())->Get(origin, firstDiagonal, secondDiagonal);
}
