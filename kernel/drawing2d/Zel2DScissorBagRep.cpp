#include "kernel/drawing2d/Zel2DScissorBagRep.h"

#include "kernel/render/ZelCullingRender.h"
#include "kernel/reps/ZelRepPath.h"

Zel2DScissorBagRep::Zel2DScissorBagRep(const int count, const float* points, const int borderVisible)
{
    m_polygon.Set(count, points, borderVisible != 0);
}

Zel2DScissorBagRep::Zel2DScissorBagRep(const Zel2DScissorBagRep& other)
    : Zel2DBagRep(), m_polygon(other.m_polygon), m_active(other.m_active)
{
    AddBorder();
}

void Zel2DScissorBagRep::SetPolygon(const int count, const float* points, const int borderVisible)
{
    m_polygon.Set(count, points, borderVisible != 0);
    SetInvalid();
}

void Zel2DScissorBagRep::SetBorderVisible(const int visible)
{
    m_polygon.SetOutlined(visible != 0);
    SetInvalid();
}

void Zel2DScissorBagRep::ActivateScissor(const int on)
{
    m_active = on;
    SetInvalid();
}

// --- Bounds ---

Zel2DBoundingBox& Zel2DScissorBagRep::AddBorder()
{
    const float* const points = m_active && m_polygon.IsOutlined() ? m_polygon.GetPoints() : nullptr;
    for (int i = 0; points && i < m_polygon.GetCount(); ++i)
        m_bounds += Zel2DBoundingBox(points[2 * i], points[2 * i + 1], 0);
    return m_bounds;
}

void Zel2DScissorBagRep::ComputeBoundingElement(int shownOnly)
{
    Zel2DBagRep::ComputeBoundingElement(shownOnly);
    AddBorder();
}

Zel2DBoundingBox& Zel2DScissorBagRep::GetShowBoundingElement()
{
    Zel2DBagRep::GetShowBoundingElement();
    return AddBorder();
}

Zel2DBoundingBox& Zel2DScissorBagRep::GetNoshowBoundingElement(int& hidden)
{
    Zel2DBagRep::GetNoshowBoundingElement(hidden);
    return AddBorder();
}

// Paths come past the render's brackets around reps.
void Zel2DScissorBagRep::DrawPath(ZelRender& render, int inside, ZelRepPath& path)
{
    if (render.IsShowSpace() && IsHidden()) return;
    float* const polygon = m_active ? m_polygon.Get() : nullptr;
    ZelGraphicAttributeSet outline = GetGraphicAttributes();
    if (polygon) {
        const ZelCullingRender::OutlineScope outlines(render, path.GetCursorPosition() + 1 < path.Size());
        render.DrawScissor(polygon, outline);
    }
    Zel2DBagRep::DrawPath(render, inside, path);
    if (polygon) render.EndDrawScissor();
}
