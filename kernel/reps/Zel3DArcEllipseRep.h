#pragma once

#include "kernel/reps/Zel3DPrimitiveRep.h"

class Zel3DArcEllipseGP;

// One arc of an ellipse. Its values are those of Zel3DArcEllipseGP, which draws it.
class Zel3DArcEllipseRep : public Zel3DPrimitiveRep {
    ZEL_CLASS(Zel3DArcEllipseRep, Zel3DRep)
    Zel3DArcEllipseRep() = default; // shows nothing, whatever is changed
    Zel3DArcEllipseRep(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                       const float secondRadius, const ZelMathVectorf& firstAxis, const float start, const float end,
                       const int constantSampling);
    void Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                const float secondRadius, const ZelMathVectorf& firstAxis, const float start, const float end,
                const int constantSampling);
    void Modify(const ZelMathPointf& center, const float firstRadius, const float secondRadius, const float start,
                const float end);
    void Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const ZelMathVectorf& firstAxis);
    virtual void FixArc(int fixed); // keeps its size on the screen

private:
    Zel3DArcEllipseGP* GetArc() const;
    void SetBounds();
};

class Zel3DArcCircleRep : public Zel3DArcEllipseRep {
    ZEL_CLASS(Zel3DArcCircleRep, Zel3DArcEllipseRep)
    Zel3DArcCircleRep() = default;
    Zel3DArcCircleRep(const ZelMathPointf& center, const ZelMathVectorf& normal, const float radius,
                      const ZelMathVectorf& firstAxis, const float start, const float end, const int constantSampling)
        : Zel3DArcEllipseRep(center, normal, radius, radius, firstAxis, start, end, constantSampling)
    {
    }
};
