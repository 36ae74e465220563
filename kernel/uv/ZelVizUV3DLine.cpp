/*
 * Draws lines through the render's method for this kind, and answers their geometry and tangents,
 * which a line on an exact curve has its shared geometry compute from its points.
 */
#include "kernel/uv/ZelVizUV3DLine.h"

#include "kernel/render/ZelRender.h"
#include "kernel/uv/ZelUVLine.h"

ZelUVGeometry* ZelVizUV3DLine::GetGeometry() { return GetNumberOfPoints() == 2 ? new ZelUVLine : nullptr; }

void ZelVizUV3DLine::Draw(ZelRender& render) { render.DrawZelVizUV3DLine(this); }
void ZelVizUV3DLine::Draw(ZelRender& render, Zel3DViewpoint* viewpoint, Zel3DViewport* viewport)
{
    render.DrawZelVizUV3DLine(this, viewpoint, viewport);
}

void ZelVizUV3DCanonicalLine::SetGeometry(ZelUVGeometry* geometry)
{
    m_geometry = ZelRef<ZelUVGeometry>::Share(geometry);
}

ZelUVGeometry* ZelVizUV3DCanonicalLine::GetGeometry() { return ZelRef<ZelUVGeometry>(m_geometry).Detach(); }

HRESULT ZelVizUV3DCanonicalLine::ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated,
                                                 int allocate)
{
    if (!m_geometry) return E_FAIL;
    count = GetNumberOfPoints();
    // Without allocate, the caller brings room for three floats per point, and allocated keeps its
    // value. With it, the new array is the caller's to delete[].
    if (allocate) {
        tangents = new float[3 * size_t(count)];
        allocated = 1;
    }
    return m_geometry->ComputeTangents(GetPoints(), count, tangents);
}
