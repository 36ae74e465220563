#include "kernel/reps/Zel3DLineRep.h"

#include "kernel/primitives/Zel3DLineGP.h"

#include <algorithm>

Zel3DLineRep::Zel3DLineRep() = default;
Zel3DLineRep::Zel3DLineRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
Zel3DLineRep::Zel3DLineRep(const float* ends) { Modify(ends); }
Zel3DLineRep::Zel3DLineRep(const ZelMathPointf& first, const ZelMathPointf& second) { BuildLine(first, second); }
Zel3DLineRep::Zel3DLineRep(const ZelMathPointf& first, const ZelMathPointf& second, ZelModelIdentificator& id,
                           void* controller)
    : Zel3DRep(id, controller)
{
    BuildLine(first, second);
}
Zel3DLineRep::~Zel3DLineRep() = default;

// A new line each time: frames may still draw the old one.
void Zel3DLineRep::BuildLine(const ZelMathPointf& first, const ZelMathPointf& second)
{
    const float ends[] = {first.x, first.y, first.z, second.x, second.y, second.z};
    m_line = ZelRef<Zel3DLineGP>::Take(new Zel3DLineGP(ends, 2, 1, ZelLineSegments));

    const ZelMathPointf middle((first.x + second.x) * 0.5f, (first.y + second.y) * 0.5f, (first.z + second.z) * 0.5f);
    Zel3DBoundingSphere bounds(middle, ZelMathVectorf(first, second).Norm() * 0.5f, 0);
    if (m_line->GetTessStatus(1) == ZelTessEndless) bounds.SetState(ZelBoundingElement::Unbounded);
    SetBoundingElement(bounds);
}

void Zel3DLineRep::Modify(const float* ends) { BuildLine({ends[0], ends[1], ends[2]}, {ends[3], ends[4], ends[5]}); }

void Zel3DLineRep::Get(float* ends) const
{
    if (m_line)
        std::copy_n(m_line->GetPoints(), 6, ends);
    else
        std::fill_n(ends, 6, 0.f);
}

void Zel3DLineRep::Get(ZelMathPointf& first, ZelMathPointf& second) const
{
    float ends[6];
    Get(ends);
    first = {ends[0], ends[1], ends[2]};
    second = {ends[3], ends[4], ends[5]};
}

ZelGraphicPrimitive* Zel3DLineRep::GetGeomElement(int index) { return index == 0 ? m_line.Get() : nullptr; }
void Zel3DLineRep::DrawShading(ZelRender& render, int inside) { DrawPrimitive(render, inside, m_line.Get()); }
