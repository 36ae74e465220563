#pragma once

#include "kernel/core/ZelGraphicAttributeSet.h"
#include "kernel/core/ZelViewMode.h"
#include "kernel/render/ZelRender.h"
#include "kernel/render/ZelVizElementType.h"

class ZelMutex;
class ZelRep;

namespace zel {
// What the drawings of solids and of lists of primitives have in common.
class RepDrawing {
public:
    explicit RepDrawing(ZelRender& render) : m_render(render) {}
    bool Shows(unsigned int viewModeBits) const { return (m_render.GetViewModeWord() & viewModeBits) != 0; }

    // The walk is for an engine that removes hidden lines, and takes reps as a whole.
    bool IsForEngine() const { return Shows(ZelViewHiddenLineRemoval) && !Shows(ZelViewDefault); }

    void Enter(ZelVizElementType list) { m_render.InheritElementType(list, 1); }
    void Leave(ZelVizElementType list) { m_render.InheritElementType(list, 0); }

    // Hidden edges are drawn a second time, dotted, into a list of their own.
    template<class Draw> void DrawAsHidden(const Draw& draw)
    {
        Enter(ZelVizElementType::RepEdges);
        draw();
        Leave(ZelVizElementType::RepEdges);
    }
    static ZelGraphicAttributeSet GetDotted(ZelGraphicAttributeSet look)
    {
        constexpr int dotted = 2;
        look.SetLineType(dotted);
        look.SetThickness(1);
        return look;
    }

    // Faces of solids hide lines, also those without light.
    ZelGraphicAttributeSet GetFaceLook(ZelGraphicAttributeSet look) const
    {
        if (Shows(ZelViewHiddenLineCulling) && look.GetGeometryKind() < ZelKindSkin) look.SetGeometryKind(ZelKindSkin);
        return look;
    }

    // Highlights along paths show edges, so that parts keep their shading. Some views fill the faces instead: outlines
    // go around whole parts.
    bool FillsHighlights() const;
    bool LightsUp(const ZelRep& rep) const; // one that looks along a path as it does otherwise

    // Faces where a view shows edges only.
    template<class Draw> void DrawAsLines(const Draw& draw)
    {
        Enter(ZelVizElementType::LineicElements);
        m_render.SetPolygonMode(1);
        draw();
        m_render.SetPolygonMode(0);
        Leave(ZelVizElementType::NoList);
    }

    // For what drawing keeps in the rep: several threads may draw the same one at once.
    static ZelMutex& GetLock(const ZelRep& rep);

protected:
    ZelRender& m_render;
};
}
