#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelOwned.h"
#include "kernel/reps/Zel3DRep.h"
#include "kernel/vertexbuffers/ZelViz3DLine.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"

#include <memory>

// One curve, which renders can refine when it knows its tangents, and a marker at each of its ends. Their numbers as
// sub-elements: 0 the first point, 1 the last one, 2 the curve. Its maker sets the bounds: without them nothing is
// drawn.
class ZelVizMonoWireRep : public Zel3DRep {
    ZEL_CLASS(ZelVizMonoWireRep, Zel3DRep)
    ZelVizMonoWireRep() = default;

    // What they are given becomes the rep's; what it had before becomes the caller's.
    void SetWireEdge(ZelViz3DLine* edge, ZelGraphicAttributeSet attributes);
    void SetWirePoints(ZelViz3DMarker* first, ZelViz3DMarker* last, ZelGraphicAttributeSet attributes);
    ZelViz3DLine* GetWireEdge() const { return m_edge.get(); }
    ZelViz3DMarker* GetFirstPoint() const { return m_firstPoint.get(); }
    ZelViz3DMarker* GetLastPoint() const { return m_lastPoint.get(); }
    ZelGraphicAttributeSet* GetWireEdgeAttributes() { return &m_edgeAttributes; }
    ZelGraphicAttributeSet* GetWirePointsAttributes() { return &m_pointAttributes; }
    void SetMesh0Quality(float quality) { m_mesh0Quality = quality; } // 0: the curve is never refined
    float GetMesh0Quality() const { return m_mesh0Quality; }

    void DrawShading(ZelRender& render, int inside) override;
    HRESULT ActivateRefinement(ZelRender& render, int inside);

private:
    ZelOwned<ZelViz3DLine> m_edge;
    ZelOwned<ZelViz3DMarker> m_firstPoint, m_lastPoint;
    ZelGraphicAttributeSet m_edgeAttributes, m_pointAttributes;
    float m_mesh0Quality = 0;
};
