#include "kernel/reps/Zel3DPrimitiveRep.h"

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRepRender.h"

Zel3DPrimitiveRep::~Zel3DPrimitiveRep() { SetPrimitive(nullptr); }

void Zel3DPrimitiveRep::SetPrimitive(ZelGraphicPrimitive* gp)
{
    if (m_primitive != gp) ZelGraphicPrimitive::Destroy(m_primitive);
    m_primitive = gp;
}

void Zel3DPrimitiveRep::DrawShading(ZelRender& render, int inside)
{
    if (!m_primitive || !(inside ? render.IsDrawable(m_attributes, *this, nullptr) : IsDrawableIn(render))) return;
    const bool mayLieOutside = !inside && ZelRepRender::GetBoxRender(&render) && !render.IsInside(GetBoundingElement());
    if (!mayLieOutside || m_primitive->DetailCulling(&render)) m_primitive->Draw(render);
}
