#include "kernel/reps/Zel3DLineRep.h"

#include "kernel/primitives/Zel3DLineGP.h"

#include <algorithm>

void Zel3DLineRep::BuildLine(const ZelMathPointf& from, const ZelMathPointf& to)
{
    const ZelMathPointf ends[] = {from, to};
    auto* line = new Zel3DLineGP(ends[0].Data(), 2, 1, ZelLineSegments);
    ReplacePrimitive(line);
    Zel3DBoundingSphere sphere(0.5f * (from + to), from.DistanceTo(to) * 0.5f, 0);
    if (line->GetTessStatus(1) == ZelTessEndless) sphere.SetState(ZelBoundingElement::Unbounded);
    SetBoundingElement(sphere);
}

void Zel3DLineRep::Modify(const float* coordinates)
{
    BuildLine({coordinates[0], coordinates[1], coordinates[2]}, {coordinates[3], coordinates[4], coordinates[5]});
}

void Zel3DLineRep::Get(float* coordinates) const
{
    if (GetPrimitive())
        std::copy_n(static_cast<const Zel3DLineGP*>(GetPrimitive())->GetPoints(), 6, coordinates);
    else
        std::fill_n(coordinates, 6, 0.0f);
}

void Zel3DLineRep::Get(ZelMathPointf& from, ZelMathPointf& to) const
{
    float coordinates[6];
    Get(coordinates);
    from = {coordinates[0], coordinates[1], coordinates[2]};
    to = {coordinates[3], coordinates[4], coordinates[5]};
}
