#include "kernel/navigation/Zel3DViewpointRep.h"

#include "kernel/core/TessFlag.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRender.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <vector>

using namespace zel;

namespace {

class CameraSymbol : public ZelDynamicGP {
public:
    CameraSymbol(const View3D& view, float ratio) : m_view(view), m_ratio(ratio) {}
    CameraSymbol(const Zel3DViewpoint& viewpoint, const ZelViz3DViewer* viewer)
        : m_viewpoint(ZelRef<Zel3DViewpoint>::Share(const_cast<Zel3DViewpoint*>(&viewpoint))),
          m_viewer(viewer ? viewer->GetLink() : nullptr)
    {
    }
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*) override;

private:
    float GetRatio() const;

    const ZelRef<Zel3DViewpoint> m_viewpoint; // or a view that stays
    const View3D m_view;
    const std::shared_ptr<ZelVizViewer*> m_viewer; // whose window it would fill; null inside once it has ended
    const float m_ratio = 1;
};

float CameraSymbol::GetRatio() const
{
    const ZelGraphicWindow* const window = m_viewer && *m_viewer ? (*m_viewer)->GetSupport() : nullptr;
    const Screen screen = window ? m_viewpoint->GetScreen(window->GetScreen()) : Screen();
    return screen.height > 0 ? screen.GetRatio() : m_ratio;
}

void CameraSymbol::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*)
{
    if (!viewpoint || !viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject())) return;
    const ZelMathPointf& from = static_cast<const Zel3DViewpoint*>(viewpoint)->GetOrigin();
    const View3D& view = m_viewpoint ? m_viewpoint->GetView() : m_view;
    const ZelMathPointf &eye = view.eye, target = view.GetTarget();
    const ZelMathVectorf sight = view.sight, up = view.up * view.tangent;
    const ZelMathVectorf right = (view.sight ^ view.up) * (view.tangent * GetRatio());
    const float focus = view.focus;

    // Corners of the picture at the target, from the upper right one; side i lies before corner i.
    const ZelMathVectorf corners[] = {right + up, up - right, -right - up, right - up};
    const ZelMathVectorf sides[] = {(sight + right) ^ up, (sight + up) ^ -right, (sight - right) ^ -up,
                                    (sight - up) ^ right};
    const auto isSeen = [&](const ZelMathVectorf& side) { return side * (eye - from) < 0; };
    const bool isEndSeen = sight * (target - from) < 0;

    std::vector<ZelMathPointf> ends;
    const auto add = [&](const ZelMathPointf& a, const ZelMathPointf& b) { ends.insert(ends.end(), {a, b}); };
    for (int i = 0; i < 4; ++i) {
        const int next = (i + 1) % 4, before = (i + 3) % 4;
        const ZelMathPointf corner = target + corners[i] * focus;
        if (isSeen(sides[i]) || isSeen(sides[next])) add(eye, corner);
        if (isSeen(sides[next]) || isEndSeen) add(corner, target + corners[next] * focus);
        const ZelMathPointf frame = target + corners[i] * (focus / 4);
        for (const int other : {before, next}) add(frame, frame + (corners[other] - corners[i]) * (focus / 40));
    }
    render.ImmediateDraw3DLine(ends[0].Data(), int(ends.size()), 0, ZelTessPlain);
}

ZelGraphicAttributeSet GetSymbolAttributes()
{
    ZelGraphicAttributeSet attributes;
    attributes.SetColor(ZelColorHighlight);
    attributes.SetThickness(1);
    attributes.SetPickMode(1);
    attributes.SetGeometryKind(ZelKindEdge);
    return attributes;
}

}

Zel3DViewpointRep::Zel3DViewpointRep(const Zel3DViewpoint* viewpoint, const ZelViz3DViewer* viewer)
    : Zel3DCustomRep(viewpoint ? new CameraSymbol(*viewpoint, viewer) : new CameraSymbol(View3D(), 1),
                     GetSymbolAttributes())
{
}

Zel3DViewpointRep::Zel3DViewpointRep(const View3D& view, float ratio)
    : Zel3DCustomRep(new CameraSymbol(view, ratio), GetSymbolAttributes())
{
}
