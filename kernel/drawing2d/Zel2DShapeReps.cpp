#include "kernel/drawing2d/Zel2DShapeReps.h"

#include "kernel/drawing2d/Points2D.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DSymbolGP.h"

#include <cmath>

namespace {
Zel2DBoundingBox BoxOfArc(const ZelGraphicPrimitive* arc)
{
    return static_cast<const Zel2DArcEllipseGP*>(arc)->GetBox();
}

Zel2DBoundingBox BoxOfSymbol(const ZelMathPoint2Df& position, float size, int sizeMode)
{
    return sizeMode ? Zel2DBoundingBox(Zel2DBoundingSphere(position, size, 0))
                    : Zel2DBoundingBox(position.x, position.y, size);
}
}

Zel2DPolygonRep::Zel2DPolygonRep(const float* points, const int count, const int fill)
{
    SetPrimitive(new Zel2DPolygonGP(points, count, fill));
    SetBoundingElement(ZelGet2DBoxOf(points, count));
}

Zel2DSymbolRep::Zel2DSymbolRep(const ZelMathPoint2Df& position, const float size, ZelSymbolType symbol,
                               const int sizeMode)
{
    BuildSymbol(position, size, symbol, sizeMode);
}

void Zel2DSymbolRep::BuildSymbol(const ZelMathPoint2Df& position, const float size, ZelSymbolType symbol,
                                 const int sizeMode)
{
    SetBoundingElement(BoxOfSymbol(position, size, sizeMode));
    ReplacePrimitive(new Zel2DSymbolGP(&position.x, size, symbol, sizeMode));
}

void Zel2DSymbolRep::Modify(const ZelMathPoint2Df& position)
{
    if (const auto* const symbol = static_cast<const Zel2DSymbolGP*>(GetPrimitive()))
        BuildSymbol(position, symbol->GetSize(), symbol->GetSymbolType(), symbol->GetSizeMode());
}

Zel2DArrowSymbolRep::Zel2DArrowSymbolRep(const float* position, const float* direction, const float size,
                                         const float angle, ZelSymbolType symbol, const int sizeMode)
{
    const bool isDouble = symbol == DOUBLE_OPEN_ARROW || symbol == DOUBLE_FILLED_ARROW;
    const float reach = size * std::hypot(isDouble ? 2.f : 1.f, std::tan(angle)); // of the corners
    SetBoundingElement(BoxOfSymbol(ZelMathPoint2Df(position[0], position[1]), reach, sizeMode));
    SetPrimitive(new Zel2DArrowSymbolGP(position, direction, size, angle, symbol, sizeMode));
}

Zel2DAnnotationTextRep::Zel2DAnnotationTextRep(const float* position, const ZelUnicodeString& text,
                                               ZelAnchorPoint anchor, const float height, const int flag,
                                               const ZelGraphicAttributeSet* first,
                                               const ZelGraphicAttributeSet* second)
{
    SetPrimitive(new Zel2DAnnotationTextGP(ZelMathPoint2Df(position[0], position[1]), text, anchor, height, flag, first,
                                           second));
    SetBounds();
}

void Zel2DAnnotationTextRep::SetBounds()
{
    if (!GetPrimitive()) return;
    const ZelMathPoint2Df& anchor = static_cast<const Zel2DAnnotationTextGP*>(GetPrimitive())->GetPosition();
    if (!std::isfinite(anchor.x + anchor.y)) return;
    Zel2DBoundingBox box(anchor.x, anchor.y, 1);
    box.SetState(ZelBoundingElement::Finite | ZelBoundingElement::Unbounded);
    SetBoundingElement(box);
}

Zel2DArcCircleRep::Zel2DArcCircleRep(const float* centre, const float radius, const float start, const float end,
                                     const int fill, const int fixedTessellation)
{
    SetPrimitive(
        new Zel2DArcCircleGP(ZelMathPoint2Df(centre[0], centre[1]), radius, start, end, fill, fixedTessellation));
    SetBoundingElement(BoxOfArc(GetPrimitive()));
}

Zel2DArcCircleRep::Zel2DArcCircleRep(const double* centre, const double radius, const double start, const double end,
                                     const int fill, const int fixedTessellation)
{
    SetPrimitive(
        new Zel2DArcCircleGP(ZelMathPoint2D(centre[0], centre[1]), radius, start, end, fill, fixedTessellation));
    SetBoundingElement(BoxOfArc(GetPrimitive()));
}

void Zel2DArcCircleRep::Modify(const float* centre, const float radius)
{
    if (!GetPrimitive()) return;
    static_cast<Zel2DArcCircleGP*>(GetPrimitive())->Modify(centre, radius);
    SetBoundingElement(BoxOfArc(GetPrimitive()));
}

Zel2DArcEllipseRep::Zel2DArcEllipseRep(const float* centre, const float radius1, const float radius2, const float start,
                                       const float end, const float rotation, const int fill,
                                       const int fixedTessellation)
{
    SetPrimitive(new Zel2DArcEllipseGP(ZelMathPoint2Df(centre[0], centre[1]), radius1, radius2, start, end, rotation,
                                       fill, fixedTessellation));
    SetBoundingElement(BoxOfArc(GetPrimitive()));
}

Zel2DArcEllipseRep::Zel2DArcEllipseRep(const double* centre, const double radius1, const double radius2,
                                       const double start, const double end, const double rotation, const int fill,
                                       const int fixedTessellation)
{
    SetPrimitive(new Zel2DArcEllipseGP(ZelMathPoint2D(centre[0], centre[1]), radius1, radius2, start, end, rotation,
                                       fill, fixedTessellation));
    SetBoundingElement(BoxOfArc(GetPrimitive()));
}
