#include "kernel/reps/Zel3DArcEllipseRep.h"

#include "kernel/primitives/Zel3DArcEllipseGP.h"

Zel3DArcEllipseGP* Zel3DArcEllipseRep::GetArc() const { return static_cast<Zel3DArcEllipseGP*>(GetPrimitive()); }

Zel3DArcEllipseRep::Zel3DArcEllipseRep(const ZelMathPointf& center, const ZelMathVectorf& normal,
                                       const float firstRadius, const float secondRadius,
                                       const ZelMathVectorf& firstAxis, const float start, const float end,
                                       const int constantSampling)
{
    SetPrimitive(
        new Zel3DArcEllipseGP(center, normal, firstRadius, secondRadius, firstAxis, start, end, constantSampling));
    SetBounds();
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                                const float secondRadius, const ZelMathVectorf& firstAxis, const float start,
                                const float end, const int constantSampling)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, normal, firstRadius, secondRadius, firstAxis, start, end, constantSampling);
    SetBounds();
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const float firstRadius, const float secondRadius,
                                const float start, const float end)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, firstRadius, secondRadius, start, end);
    SetBounds();
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal,
                                const ZelMathVectorf& firstAxis)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, normal, firstAxis);
    SetBounds();
}

void Zel3DArcEllipseRep::FixArc(int fixed)
{
    if (!GetPrimitive()) return;
    GetArc()->FixArcGP(fixed);
    SetBounds();
}

void Zel3DArcEllipseRep::SetBounds()
{
    const Zel3DArcEllipseGP& arc = *GetArc();
    SetBoundingElement(arc.IsFixed() ? Zel3DBoundingSphere(arc.GetCenter(), 0, arc.GetReach()) : arc.GetSphere());
}
