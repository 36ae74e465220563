#include "kernel/reps/ZelVizMonoWireRep.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"
#include "kernel/reps/UVRefinement.h"

void ZelVizMonoWireRep::SetWireEdge(ZelViz3DLine* edge, ZelGraphicAttributeSet attributes)
{
    m_edge.release();
    m_edge.reset(edge);
    m_edgeAttributes = attributes;
}

void ZelVizMonoWireRep::SetWirePoints(ZelViz3DMarker* first, ZelViz3DMarker* last, ZelGraphicAttributeSet attributes)
{
    m_firstPoint.release();
    m_lastPoint.release();
    m_firstPoint.reset(first);
    m_lastPoint.reset(last);
    m_pointAttributes = attributes;
}

HRESULT ZelVizMonoWireRep::ActivateRefinement(ZelRender& render, int inside)
{
    return ActivateUVRefinement(render, inside, GetBoundingElement(), m_mesh0Quality);
}

void ZelVizMonoWireRep::DrawShading(ZelRender& render, int inside)
{
    int insideNow = inside;
    if (!OkToDraw(render, insideNow)) return;
    render.SetInside(insideNow);
    ActivateRefinement(render, insideNow);

    const bool showsPoints =
        render.ViewMode(ZelViewEdges | ZelViewHiddenLineRemoval) && !render.ViewMode(ZelViewNoPoints);
    if (showsPoints && render.IsDrawable(m_pointAttributes)) {
        if (m_firstPoint && render.IsDrawable(0)) m_firstPoint->Draw(render);
        if (m_lastPoint && render.IsDrawable(1)) m_lastPoint->Draw(render);
    }
    if (m_edge && render.IsDrawable(m_edgeAttributes) && render.IsDrawable(2)) m_edge->Draw(render);
    render.SetInside(inside);
}
