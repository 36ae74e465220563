#include "kernel/navigation/ZelSightsRep.h"

#include "kernel/drawing2d/Zel2DLineGP.h"

#include <vector>

ZelSightsRep::ZelSightsRep(const ZelMathPoint2Df& center, const int halfSize, const int tick)
{
    const auto a = float(halfSize), b = float(tick);
    std::vector<ZelMathPoint2Df> points;
    for (const float x : {-1.0f, 1.0f})
        for (const float y : {-1.0f, 1.0f}) { // from each corner, along both sides
            const ZelMathPoint2Df corner(center.x + x * a, center.y + y * a);
            points.insert(points.end(), {corner, {corner.x - x * b, corner.y}, corner, {corner.x, corner.y - y * b}});
        }
    SetPrimitive(new Zel2DLineGP(points.data(), int(points.size()), 1, 0));
    SetBoundingElement(Zel2DBoundingBox(center.x - a, center.x + a, center.y - a, center.y + a));

    ZelGraphicAttributeSet attributes = GetGraphicAttributes();
    attributes.SetColor(251);
    attributes.SetPickMode(1);
    SetGraphicAttributes(attributes);
}
