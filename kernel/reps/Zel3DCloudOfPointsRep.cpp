#include "kernel/reps/Zel3DCloudOfPointsRep.h"

#include "kernel/core/ZelBoundingSphereOfPoints.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRepRender.h"

Zel3DCloudOfPointsRep::Zel3DCloudOfPointsRep() = default;
Zel3DCloudOfPointsRep::Zel3DCloudOfPointsRep(float* points, const int count, ZelSymbolType symbol)
{
    Build(points, count, symbol);
}
Zel3DCloudOfPointsRep::Zel3DCloudOfPointsRep(float* points, const int count, ZelSymbolType symbol,
                                             ZelModelIdentificator& id, void* controller)
    : Zel3DRep(id, controller)
{
    Build(points, count, symbol);
}
Zel3DCloudOfPointsRep::~Zel3DCloudOfPointsRep() = default;

void Zel3DCloudOfPointsRep::Build(const float* points, int count, ZelSymbolType symbol)
{
    m_markers = ZelRef<Zel3DMarkerGP>::Take(new Zel3DMarkerGP(points, count, symbol, 1));
    ZelMathPointf center;
    float radius = 0;
    CreateBoundingSphere(center.Data(), &radius, points, 3 * count);
    SetBoundingElement(Zel3DBoundingSphere(center, radius, 0));
}

void Zel3DCloudOfPointsRep::SetSymbolType(ZelSymbolType symbol)
{
    if (m_markers)
        m_markers = ZelRef<Zel3DMarkerGP>::Take(
            new Zel3DMarkerGP(m_markers->GetPoints(), m_markers->GetNumberOfPoints(), symbol, 1));
}

void Zel3DCloudOfPointsRep::DrawShading(ZelRender& render, int inside)
{
    if (!OkToDraw(render, inside) || !m_markers) return;
    const bool isCut = !inside && ZelRepRender::GetBoxRender(&render);
    if (!isCut || m_markers->DetailCulling(&render)) m_markers->Draw(render);
}
