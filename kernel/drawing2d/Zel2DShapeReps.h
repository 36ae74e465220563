// Reps of a polygon, a symbol, an arrowhead, a text, and arcs of circles and ellipses.
#pragma once

#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

class ZelUnicodeString;

class Zel2DPolygonRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DPolygonRep, Zel2DRep)
    Zel2DPolygonRep() = default;
    Zel2DPolygonRep(const float* points, const int count, const int fill);
};

class Zel2DSymbolRep : public Zel2DPrimitiveRep {
public:
    Zel2DSymbolRep() = default;
    // sizeMode 0: millimetres of the screen, else units of the drawing.
    Zel2DSymbolRep(const ZelMathPoint2Df& position, const float size, ZelSymbolType symbol, const int sizeMode);
    void BuildSymbol(const ZelMathPoint2Df& position, const float size, ZelSymbolType symbol, const int sizeMode);
    void Modify(const ZelMathPoint2Df& position);
};

class Zel2DArrowSymbolRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DArrowSymbolRep, Zel2DRep)
    Zel2DArrowSymbolRep() = default;
    Zel2DArrowSymbolRep(const float* position, const float* direction, const float size, const float angle,
                        ZelSymbolType symbol, const int sizeMode);
};

// Its size on the screen depends on the render, so that it is drawn wherever it is.
class Zel2DAnnotationTextRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DAnnotationTextRep, Zel2DRep)
    Zel2DAnnotationTextRep(const float* position, const ZelUnicodeString& text, ZelAnchorPoint anchor,
                           const float height, const int flag, const ZelGraphicAttributeSet* first,
                           const ZelGraphicAttributeSet* second);
    void SetBounds(); // around its anchor; it is never culled, since its size depends on the view
    void DrawShading(ZelRender& render, int) override { DrawInside(render); }
};

// Angles in radians; fill and fixedTessellation as for Zel2DArcEllipseGP.
class Zel2DArcCircleRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DArcCircleRep, Zel2DRep)
    Zel2DArcCircleRep() = default;
    Zel2DArcCircleRep(const float* centre, const float radius, const float start, const float end, const int fill,
                      const int fixedTessellation);
    Zel2DArcCircleRep(const double* centre, const double radius, const double start, const double end, const int fill,
                      const int fixedTessellation);
    void Modify(const float* centre, const float radius);
};

class Zel2DArcEllipseRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DArcEllipseRep, Zel2DRep)
    Zel2DArcEllipseRep() = default;
    Zel2DArcEllipseRep(const float* centre, const float radius1, const float radius2, const float start,
                       const float end, const float rotation, const int fill, const int fixedTessellation);
    Zel2DArcEllipseRep(const double* centre, const double radius1, const double radius2, const double start,
                       const double end, const double rotation, const int fill, const int fixedTessellation);
};
