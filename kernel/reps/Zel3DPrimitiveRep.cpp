#include "kernel/reps/Zel3DPrimitiveRep.h"

#include "kernel/render/ZelRepRender.h"

void Zel3DPrimitiveRep::SetPrimitive(ZelGraphicPrimitive* gp)
{
    if (m_primitive.get() != gp) m_primitive.reset(gp);
}

void Zel3DPrimitiveRep::ReplacePrimitive(ZelGraphicPrimitive* gp)
{
    if (m_primitive) gp->CopyAttached(*m_primitive);
    SetPrimitive(gp);
}

void Zel3DPrimitiveRep::DrawShading(ZelRender& render, int inside)
{
    if (!m_primitive || !(inside ? render.IsDrawable(GetGraphicAttributes(), *this, nullptr) : IsDrawableIn(render)))
        return;
    const bool mayLieOutside = !inside && ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement());
    if (!mayLieOutside || m_primitive->DetailCulling(&render)) m_primitive->Draw(render);
}
