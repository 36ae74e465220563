#include "plugins/repstreams/Primitives.h"

#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/drawing2d/Zel2DFixedArrowGP.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/drawing2d/Zel2DImagePixelGP.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DMarkerGP.h"
#include "kernel/drawing2d/Zel2DNurbsGP.h"
#include "kernel/drawing2d/Zel2DPolyBezierGP.h"
#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/drawing2d/Zel2DSymbolGP.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DEdgeGPWithCrvParams.h"
#include "kernel/primitives/Zel3DFixedArrowGP.h"
#include "kernel/primitives/Zel3DFixedPlanGP.h"
#include "kernel/primitives/Zel3DImagePixelGP.h"
#include "kernel/primitives/Zel3DIndexedLineGP.h"
#include "kernel/primitives/Zel3DInternalSmoothEdgeGP.h"
#include "kernel/primitives/Zel3DLightSourceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/ZelPrimitiveTags.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <iterator>

namespace {
struct PrimitiveForm {
    unsigned char tag;
    ZelMetaClass* (*kind)();
    ZelGraphicPrimitive* (*make)();
};

template<class T> constexpr PrimitiveForm Of(unsigned char tag)
{
    return {tag, T::MetaObject, []() -> ZelGraphicPrimitive* { return new T; }};
}

constexpr PrimitiveForm forms[] = {
    Of<Zel3DFaceGP>(ZelTagFace),
    Of<Zel3DPlanarFaceGP>(ZelTagPlanarFace),
    Of<Zel3DLineGP>(ZelTagLine),
    Of<Zel3DMarkerGP>(ZelTagMarker),
    Of<Zel3DFixedArrowGP>(ZelTagFixedArrow),
    Of<Zel3DFixedPlanGP>(ZelTagFixedPlan),
    Of<Zel3DCylinderGP>(ZelTagCylinder),
    Of<Zel3DCurvedPipeGP>(ZelTagCurvedPipe),
    Of<Zel3DAnnotationTextGP>(ZelTagAnnotationText),
    Of<Zel3DEdgeGP>(ZelTagEdge),
    Of<Zel2DGeometricTextGP>(ZelTag2DGeometricText),
    Of<Zel3DArrowGP>(ZelTagArrow),
    Of<Zel2DArcCircleGP>(ZelTag2DArcCircle),
    Of<Zel2DArcEllipseGP>(ZelTag2DArcEllipse),
    Of<Zel2DLineGP>(ZelTag2DLine),
    Of<Zel2DMarkerGP>(ZelTag2DMarker),
    Of<Zel2DPolygonGP>(ZelTag2DPolygon),
    Of<Zel2DRectangleGP>(ZelTag2DRectangle),
    Of<Zel3DInternalSmoothEdgeGP>(ZelTagInternalSmoothEdge),
    Of<Zel2DArrowSymbolGP>(ZelTag2DArrowSymbol),
    Of<Zel2DSymbolGP>(ZelTag2DSymbol),
    Of<Zel3DLightSourceGP>(ZelTagLightSource),
    Of<Zel3DArcEllipseGP>(ZelTagArcEllipse),
    Of<Zel3DArcCircleGP>(ZelTagArcCircle),
    Of<Zel3DEdgeGPWithCrvParams>(ZelTagEdgeWithCrvParams),
    Of<Zel2DAnnotationTextGP>(ZelTag2DAnnotationText),
    Of<Zel2DFixedArrowGP>(ZelTag2DFixedArrow),
    Of<Zel2DNurbsGP>(ZelTag2DNurbsCurve),
    Of<Zel2DPolyBezierGP>(ZelTag2DPolyBezierCurve),
    Of<Zel2DPolyPolygonGP>(ZelTag2DPolyPolygon),
    Of<Zel2DPerforatedPolygonGP>(ZelTag2DPerforatedPolygon),
    Of<Zel3DImagePixelGP>(ZelTag3DImagePixel),
    Of<Zel2DImagePixelGP>(ZelTag2DImagePixel),
};
}

bool HasForm(const ZelGraphicPrimitive& primitive)
{
    return std::any_of(std::begin(forms), std::end(forms),
                       [&](const PrimitiveForm& form) { return primitive.IsAKindOf(form.kind()); }) ||
           primitive.IsAKindOf(Zel3DIndexedLineGP::MetaObject()); // which writes itself as a line
}

ZelPrimitivePtr<> UnStreamPrimitive(ZelStreamer& stream, unsigned char tag)
{
    if (tag == ZelTagNoForm) return nullptr;
    for (const PrimitiveForm& form : forms)
        if (form.tag == tag) {
            ZelPrimitivePtr<> primitive(form.make());
            primitive->UnStream(stream);
            return primitive;
        }
    stream.SetCorrupted();
    return nullptr;
}
