// Single shapes for custom reps, and the reps that draw themselves in several ways.
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DPolyBezierGP.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DImagePixelGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "tests/monkey/Scene.h"
#include "tests/support/CurvedSolids.h"

namespace {
ZelRef<ZelPixelImage> MakeImage()
{
    const int width = 1 + OneOf(40), height = 1 + OneOf(40);
    auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageFormat(OneOf(5))));
    if (Maybe(80)) image->Clear((unsigned char)OneOf(256), 0, 0, 1, 1, 1);
    return image;
}

ZelFont* AnyFont() { return ZelFont::sGetFont(ZelFont::sGetFontName(1 + OneOf(ZelFont::sGetFontCount())), 0); }
}

ZelGraphicPrimitive* MakePrimitive()
{
    const ZelMathPointf place = Point();
    const ZelMathDirectionf direction = Direction();
    const ZelSymbolType symbol = ZelSymbolType(1 + OneOf(13));
    switch (OneOf(8)) {
    case 0: return new Zel3DArrowGP(place, direction, OneOf(40), OneOf(10), OneOf(5));
    case 1: return new Zel3DFixedArrowGP(place, direction, OneOf(40), OneOf(10), OneOf(5));
    case 2: return new Zel3DFixedPlanGP(place, direction, Direction(), Between(0, 20));
    case 3: return new Zel3DImagePixelGP(place, MakeImage().Get(), OneOf(20) - 10, OneOf(20) - 10);
    case 4: {
        const float points[] = {place.x, place.y, place.z, 0, 0, 0, 5, 5, 5};
        return new Zel3DMarkerGP(points, 1 + OneOf(3), symbol, 1);
    }
    case 5: return new Zel3DArcCircleGP(place, Vector(), Between(0, 20), Vector(), Between(0, 3), Between(3, 7), 0);
    default:
        return new Zel3DAnnotationTextGP(place, ZelUnicodeString(Maybe(50) ? "Monkey" : "A text with 42 signs"),
                                         ZelAnchorPoint(OneOf(9)), Between(1, 10), OneOf(2));
    }
}

Zel3DRep* MakeRepWithLevels()
{
    switch (OneOf(6)) {
    case 0: {
        auto* const levels = new Zel3DLodRep;
        for (int i = 0, n = 1 + OneOf(4); i < n; ++i) levels->AddLod(MakeBox(), float(i) * Between(0, 3));
        return levels;
    }
    case 1: return MakeCoarseSphere(Between(1, 20), 4 + OneOf(20));
    case 2: return MakeCoarsePipe(Between(1, 20), Between(1, 40), 4 + OneOf(20));
    case 3: {
        auto* const proxy = new ZelVizSurfacicRepProxy;
        const bool copies = Maybe(50);
        ZelSurfacicRep* const solid = MakeBox();
        solid->StripGeometry();
        proxy->BuildFrom(solid, copies);
        solid->Destroy();
        return proxy;
    }
    case 4: {
        auto* const bag = new Zel3DSemanticBagRep((unsigned char)OneOf(5));
        bag->AddChild(*reps.Add(MakeBox()));
        return bags.Add(bag);
    }
    default: {
        auto* const bag = new Zel3DPLMBagRep;
        bag->SetPLMRenderingStyle(unsigned(OneOf(4)), unsigned(OneOf(10)));
        return bags.Add(bag);
    }
    }
}

Zel2DRep* MakeDetail()
{
    const float place[] = {Between(-50, 50), Between(-50, 50)};
    const float points[] = {place[0], place[1], 0, 0, 20, 5, 30, 30, 5, 40, -10, 20, -20, 0};
    const ZelGraphicAttributeSet set;
    switch (OneOf(6)) {
    case 0: {
        const ZelUnicodeString text(Maybe(50) ? "Geometric text" : "\xC3\x9C\xC3\x9F 7");
        auto* const gp =
            new Zel2DGeometricTextGP(place, text, Between(0, 20), OneOf(3), OneOf(5), OneOf(2), AnyFont(), OneOf(4),
                                     Between(0, 360), Maybe(50) ? -10000 : Between(0, 2), Between(0.2f, 2),
                                     Between(-60, 60), OneOf(2), Maybe(50) ? 0 : ZelFont::sGetVisuFontCurrentVersion());
        return new Zel2DCustomRep(gp, set);
    }
    case 1: return new Zel2DImagePixelRep(place, MakeImage().Get(), 1 + OneOf(3), OneOf(9), OneOf(9), OneOf(2));
    case 2: return new Zel2DCustomRep(new Zel2DMarkerGP(points, 7, ZelSymbolType(1 + OneOf(13))), set);
    case 3: return new Zel2DCustomRep(new Zel2DPolyBezierGP(points, 7, 1), set);
    case 4: {
        const int sizes[] = {4, 3};
        return new Zel2DPerforatedPolygonRep(1 + OneOf(2), sizes, points, OneOf(3));
    }
    default: {
        auto* const bag = new Zel2DScissorBagRep(3 + OneOf(5), points, OneOf(2));
        bag->ActivateScissor(OneOf(2));
        return bags2D.Add(bag);
    }
    }
}
