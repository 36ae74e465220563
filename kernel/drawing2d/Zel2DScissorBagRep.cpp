#include "kernel/drawing2d/Zel2DScissorBagRep.h"

#include "kernel/render/ZelRender.h"

Zel2DScissorBagRep::Zel2DScissorBagRep(const int count, const float* points, const int borderVisible)
{
    m_polygon.Set(count, points, borderVisible != 0);
}

Zel2DScissorBagRep::Zel2DScissorBagRep(const Zel2DScissorBagRep& other)
    : Zel2DBagRep(), m_polygon(other.m_polygon), m_active(other.m_active)
{
}

void Zel2DScissorBagRep::SetPolygon(const int count, const float* points, const int borderVisible)
{
    m_polygon.Set(count, points, borderVisible != 0);
}

// Paths come past the render's brackets around reps.
void Zel2DScissorBagRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    float* const polygon = m_active ? m_polygon.Get() : nullptr;
    ZelGraphicAttributeSet outline = GetGraphicAttributes();
    if (polygon) render.DrawScissor(polygon, outline);
    Zel2DBagRep::DrawPath(render, inside, path);
    if (polygon) render.EndDrawScissor();
}
