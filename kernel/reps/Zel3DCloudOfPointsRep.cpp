#include "kernel/reps/Zel3DCloudOfPointsRep.h"

#include "kernel/core/ZelBoundingSphereOfPoints.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRender.h"

void Zel3DCloudOfPointsRep::Build(const float* points, int count, ZelSymbolType symbol)
{
    SetPrimitive(new Zel3DMarkerGP(points, count, symbol, 1));
    ZelMathPointf center;
    float radius = 0;
    CreateBoundingSphere(center.Data(), &radius, points, 3 * count);
    SetBoundingElement(Zel3DBoundingSphere(center, radius, 0));
}

void Zel3DCloudOfPointsRep::SetSymbolType(ZelSymbolType symbol)
{
    if (!GetPrimitive()) return;
    const auto* former = static_cast<const Zel3DMarkerGP*>(GetPrimitive());
    ReplacePrimitive(new Zel3DMarkerGP(former->GetPoints(), former->GetNumberOfPoints(), symbol, 1));
}

void Zel3DCloudOfPointsRep::DrawShading(ZelRender& render, int inside)
{
    if (!render.IsToSmall(GetBoundingElement())) Zel3DPrimitiveRep::DrawShading(render, inside);
}
