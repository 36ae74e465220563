#include "kernel/reps/Zel3DArcEllipseRep.h"

#include "kernel/primitives/Zel3DArcEllipseGP.h"

#include <algorithm>

Zel3DArcEllipseGP* Zel3DArcEllipseRep::GetArc() const { return static_cast<Zel3DArcEllipseGP*>(GetPrimitive()); }

Zel3DArcEllipseRep::Zel3DArcEllipseRep(const ZelMathPointf& center, const ZelMathVectorf& normal,
                                       const float firstRadius, const float secondRadius,
                                       const ZelMathVectorf& firstAxis, const float start, const float end,
                                       const int constantSampling)
{
    SetPrimitive(
        new Zel3DArcEllipseGP(center, normal, firstRadius, secondRadius, firstAxis, start, end, constantSampling));
    SetBoundingElement(Zel3DBoundingSphere(center, std::max(firstRadius, secondRadius), 0));
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal, const float firstRadius,
                                const float secondRadius, const ZelMathVectorf& firstAxis, const float start,
                                const float end, const int constantSampling)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, normal, firstRadius, secondRadius, firstAxis, start, end, constantSampling);
    SetBoundingElement(Zel3DBoundingSphere(center, std::max(firstRadius, secondRadius), 0));
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const float firstRadius, const float secondRadius,
                                const float start, const float end)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, firstRadius, secondRadius, start, end);
    SetBoundingElement(Zel3DBoundingSphere(center, std::max(firstRadius, secondRadius), 0));
}

void Zel3DArcEllipseRep::Modify(const ZelMathPointf& center, const ZelMathVectorf& normal,
                                const ZelMathVectorf& firstAxis)
{
    if (!GetPrimitive()) return;
    GetArc()->Modify(center, normal, firstAxis);
    SetBoundingElement(Zel3DBoundingSphere(center, GetBoundingElement().radius, 0));
}

void Zel3DArcEllipseRep::FixArc(int fixed)
{
    if (GetPrimitive()) GetArc()->FixArcGP(fixed);
}
