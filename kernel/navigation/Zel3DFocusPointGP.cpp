#include "kernel/navigation/Zel3DFocusPointGP.h"

#include "kernel/core/TessFlag.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

Zel3DFocusPointGP::Zel3DFocusPointGP(const ZelViz3DViewer* viewer)
{
    if (!viewer) return;
    m_up = viewer->GetVertical();
    m_north = viewer->GetNorth();
}

ZelMathPointf Zel3DFocusPointGP::GetRotationCenter(ZelRender& render, const Zel3DViewpoint* viewpoint) const
{
    if (m_point) return *m_point;
    if (!viewpoint) return {};
    const ZelSupport* window = render.GetSupport();
    if (!window) return viewpoint->GetTarget();
    return m_place.GetPoint(viewpoint->GetView(), viewpoint->GetScreen(window->GetScreen()));
}

void Zel3DFocusPointGP::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*)
{
    if (!viewpoint || !viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject())) return;
    const ZelMathPointf center = GetRotationCenter(render, static_cast<const Zel3DViewpoint*>(viewpoint));
    constexpr float armPixels = 50;
    const float size = armPixels * render.GetPixelFromModelRatio(center);

    const ZelMathDirectionf east(m_north ^ m_up);
    const struct {
        ZelMathVectorf direction;
        float from, to;
    } strokes[] = {{m_up, 1, -0.37f}, {m_north, -1, -0.37f}, {m_north, 1, 0.15f}, {east, -1, -0.37f}, {east, 1, 0.37f}};
    ZelMathPointf ends[10];
    for (int i = 0; i < 5; ++i) {
        ends[2 * i] = center + strokes[i].direction * (strokes[i].from * size);
        ends[2 * i + 1] = center + strokes[i].direction * (strokes[i].to * size);
    }
    render.ImmediateDraw3DLine(ends[0].Data(), 10, 0, ZelTessPlain);
}
