#include "kernel/navigation/Zel3DViewpointRep.h"

#include "kernel/core/TessFlag.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/render/ZelRender.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <vector>

namespace {

class CameraSymbol : public ZelDynamicGP {
public:
    CameraSymbol(const ZelView3D& view, float ratio) : m_view(view), m_ratio(ratio) {}
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*) override;

private:
    const ZelView3D m_view;
    const float m_ratio;
};

void CameraSymbol::ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport*)
{
    if (!viewpoint || !viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject())) return;
    const ZelMathPointf& from = static_cast<const Zel3DViewpoint*>(viewpoint)->GetOrigin();
    const ZelMathPointf &eye = m_view.eye, target = m_view.GetTarget();
    const ZelMathVectorf sight = m_view.sight, up = m_view.up * m_view.tangent;
    const ZelMathVectorf right = (m_view.sight ^ m_view.up) * (m_view.tangent * m_ratio);
    const float focus = m_view.focus;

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

float GetRatio(const ZelViz3DViewer* viewer)
{
    float width = 1, height = 1;
    if (viewer) viewer->GetGraphicSize(&width, &height);
    return height > 0 ? width / height : 1;
}

}

Zel3DViewpointRep::Zel3DViewpointRep(const Zel3DViewpoint* viewpoint, const ZelViz3DViewer* viewer)
    : Zel3DViewpointRep(viewpoint ? viewpoint->GetView() : ZelView3D(), GetRatio(viewer))
{
}

Zel3DViewpointRep::Zel3DViewpointRep(const ZelView3D& view, float ratio)
    : Zel3DCustomRep(new CameraSymbol(view, ratio), GetSymbolAttributes())
{
}
