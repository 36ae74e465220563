#pragma once

#include "kernel/reps/Zel3DGeomRep.h"
#include "platform/framework/ZelRef.h"

#include <memory>
#include <vector>

// A wire: its curves, each with attributes of its own, and its end points, which share one attribute set. Points come
// first in the numbering of sub-elements. Its maker sets the bounds: without them nothing is drawn.
class ZelMonoWireRep : public Zel3DGeomRep {
    ZEL_CLASS(ZelMonoWireRep, Zel3DGeomRep)
    ZelMonoWireRep();
    ZelMonoWireRep(ZelModelIdentificator& id, void* controller);
    ~ZelMonoWireRep() override;
    int IsMonoWire() const override { return 1; }
    void EmptyInit(); // forgets all elements without releasing them, for callers that have taken them over

    // Only ZelGeomPoints and ZelGeomCurves are held.
    int GeomNumberOfElt(const ZelGeomType type) const override;
    ZelGraphicPrimitive* GeomElt(const ZelGeomType type, const int index) const override;
    ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type, const int index) const override;
    ZelGraphicAttributeSet* GeomEltAttribut(const ZelGeomType type) const override;
    HRESULT SetGeomEltAttribut(const ZelGeomType type, const int index, const ZelGraphicAttributeSet& set) override;
    HRESULT SetGeomEltAttribut(const ZelGeomType type, const ZelGraphicAttributeSet& set) override; // of all points
    // Takes over what it is given also when it refuses. Attributes given with a point are dropped, but needed.
    HRESULT AddGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, ZelGraphicAttributeSet* set) override;
    HRESULT ReplaceGeomElt(const ZelGeomType type, ZelGraphicPrimitive* gp, const int index) override;

    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override;
    // With which elements of a type are drawn as edges.
    ZelGraphicAttributeSet GeomDrawingEdgeAttribute(ZelRender& render, ZelGeomType type) const;

private:
    struct Element {
        ZelRef<ZelGraphicPrimitive> gp;
        std::unique_ptr<ZelGraphicAttributeSet> attributes; // of a curve
    };
    const std::vector<Element>* GetElements(ZelGeomType type) const;
    Element* Find(ZelGeomType type, int index) const;
    ZelGraphicAttributeSet GetPointLook() const;
    void DrawSubElement(ZelRender& render, int index, bool isFurtive);

    std::vector<Element> m_points, m_curves;
    std::unique_ptr<ZelGraphicAttributeSet> m_pointAttributes;
};
