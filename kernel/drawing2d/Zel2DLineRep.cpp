#include "kernel/drawing2d/Zel2DLineRep.h"

#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/render/ZelRepRender.h"

Zel2DLineRep::Zel2DLineRep(const float* twoPoints) { Modify(twoPoints); }

Zel2DLineRep::Zel2DLineRep(const ZelMathPoint2Df& p1, const ZelMathPoint2Df& p2) { BuildLine(p1, p2); }

Zel2DLineRep::Zel2DLineRep(const float* points, const int count, const int copy, const int mode, const TessFlag status)
{
    SetLine(new Zel2DLineGP(points, count, copy, mode), status);
}

Zel2DLineGeometryRep::Zel2DLineGeometryRep(const float* points, const int count, const float* tangents, const int copy,
                                           const int mode, const TessFlag status)
{
    SetLine(new Zel2DLineGeometryGP(points, count, tangents, copy, mode), status);
}

void Zel2DLineRep::SetLine(Zel2DLineGP* line, TessFlag status)
{
    line->SetTessStatus(status);
    SetBoundingElement(ZelGet2DBoxOf(line->GetPoints(), line->GetNumberOfPoints()));
    ReplacePrimitive(line);
}

void Zel2DLineRep::BuildLine(const ZelMathPoint2Df& p1, const ZelMathPoint2Df& p2)
{
    const float points[] = {p1.x, p1.y, p2.x, p2.y};
    auto* line = new Zel2DLineGP(points, 2, 1, 0);
    SetLine(line, line->GetTessStatus(1));
}

void Zel2DLineRep::Modify(const float* twoPoints)
{
    BuildLine({twoPoints[0], twoPoints[1]}, {twoPoints[2], twoPoints[3]});
}

Zel2DLineGP* Zel2DLineRep::GetLine() const { return static_cast<Zel2DLineGP*>(GetPrimitive()); }

void Zel2DLineRep::ReverseLineRoute()
{
    if (GetLine()) GetLine()->ReverseLineRoute();
}

void Zel2DLineRep::DrawShading(ZelRender& render, int inside)
{
    if (inside) return DrawInside(render);
    if (!GetLine() || !IsDrawableIn(render)) return;
    if (!render.IsAKindOf(ZelRepRender::MetaObject())) return; // others get lines only from views they know
    if (render.IsInside(GetBoundingElement()) || IsInBox(render)) GetLine()->Draw(render);
}
