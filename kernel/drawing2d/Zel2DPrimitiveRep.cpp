#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

#include "kernel/render/ZelRepRender.h"

void Zel2DPrimitiveRep::SetPrimitive(ZelGraphicPrimitive* primitive)
{
    if (m_primitive.get() != primitive) m_primitive.reset(primitive);
}

void Zel2DPrimitiveRep::ReplacePrimitive(ZelGraphicPrimitive* primitive)
{
    if (m_primitive) primitive->CopyAttached(*m_primitive);
    SetPrimitive(primitive);
}

void Zel2DPrimitiveRep::DrawInside(ZelRender& render)
{
    if (m_primitive && render.IsDrawable(GetGraphicAttributes(), *this, nullptr)) m_primitive->Draw(render);
}

int Zel2DPrimitiveRep::IsInBox(ZelRender& render) const
{
    return !ZelRepRender::GetBoxRender(&render) || m_primitive->DetailCulling(&render);
}

void Zel2DPrimitiveRep::DrawShading(ZelRender& render, int /*inside*/)
{
    if (m_primitive && IsDrawableIn(render) && IsInBox(render)) m_primitive->Draw(render);
}
