#include "kernel/reps/Zel3DPlanRep.h"

#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/render/ZelRepRender.h"

Zel3DPlanRep::Zel3DPlanRep() = default;
Zel3DPlanRep::Zel3DPlanRep(ZelModelIdentificator& id, void* controller) : Zel3DRep(id, controller) {}
Zel3DPlanRep::~Zel3DPlanRep() = default;

Zel3DPlanRep::Zel3DPlanRep(const ZelMathPointf& origin, const ZelMathDirectionf& u, const ZelMathDirectionf& v,
                           float size)
    : m_plane(ZelRef<Zel3DFixedPlanGP>::Take(new Zel3DFixedPlanGP(origin, u, v, size)))
{
    constexpr float pixels = 15;
    SetBoundingElement(Zel3DBoundingSphere(origin, 0, pixels));
}

void Zel3DPlanRep::Get(ZelMathPointf& origin, ZelMathDirectionf& firstDiagonal, ZelMathDirectionf& secondDiagonal) const
{
    if (m_plane) m_plane->Get(origin, firstDiagonal, secondDiagonal);
}

void Zel3DPlanRep::DrawShading(ZelRender& render, int)
{
    if (!m_plane || !IsDrawableIn(render)) return;
    if (ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement()) &&
        !m_plane->DetailCulling(&render))
        return;
    m_plane->Draw(render);
}
