#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRepRender.h"

#include <utility>

void Zel2DPrimitiveRep::SetPrimitive(ZelGraphicPrimitive* primitive)
{
    ZelGraphicPrimitive::Destroy(std::exchange(m_primitive, primitive));
}

void Zel2DPrimitiveRep::DrawInside(ZelRender& render)
{
    if (m_primitive && render.IsDrawable(m_attributes, *this, nullptr)) m_primitive->Draw(render);
}

int Zel2DPrimitiveRep::IsInBox(ZelRender& render) const
{
    return !ZelRepRender::GetBoxRender(&render) || m_primitive->DetailCulling(&render);
}

void Zel2DPrimitiveRep::DrawShading(ZelRender& render, int /*inside*/)
{
    if (m_primitive && IsDrawableIn(render) && IsInBox(render)) m_primitive->Draw(render);
}
