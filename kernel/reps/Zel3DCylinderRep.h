#pragma once

#include "kernel/reps/ZelTubeRep.h"
#include "platform/mathematics/ZelMathVector.h"

// A right circular cylinder between the centres of its ends. A sag decides how fine its finest level is; null: 16
// facets.
class Zel3DCylinderRep : public ZelTubeRep {
    ZEL_CLASS(Zel3DCylinderRep, Zel3DRep)
    Zel3DCylinderRep() = default; // draws nothing until it is built
    Zel3DCylinderRep(ZelModelIdentificator& id, void* controller, const ZelMathPointf& base, const ZelMathPointf& top,
                     float radius, const float* sag);
    Zel3DCylinderRep(const ZelMathPointf& base, const ZelMathPointf& top, float radius, const float* sag);

    void Build(const float* base, const float* top, float radius, const float* sag);
    void Modify(const ZelMathPointf& base, const ZelMathPointf& top, float radius, const float* sag);
    void GetEnds(ZelMathPointf& base, ZelMathPointf& top) const; // two zero points when it draws nothing

private:
    EndRings GetEndRings(int level) const override;
    bool IsDrawnAtAll(float toleranceScale) const override;

    ZelMathVectorf m_axis;
};
