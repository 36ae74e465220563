#include "tests/plugins/repstreams/SampleReps.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineGP.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPerforatedPolygonRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DRectangleGP.h"
#include "kernel/drawing2d/Zel2DScissorBagRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/filters/ZelVisClippingFilter.h"
#include "kernel/filters/ZelVisLayerFilter.h"
#include "kernel/filters/ZelVisScissorFilters.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DArrowGP.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DEdgeGPWithCrvParams.h"
#include "kernel/primitives/Zel3DImagePixelGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/primitives/Zel3DPolylineGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DBagRepWithBox.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DBoundingBoxRep.h"
#include "kernel/reps/Zel3DCloudOfPointsRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCurveRep.h"
#include "kernel/reps/Zel3DCurvedPipeRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/Zel3DFilterBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DMirrorRep.h"
#include "kernel/reps/Zel3DPLMBagRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/Zel3DScalePlaneRep.h"
#include "kernel/reps/Zel3DSemanticBagRep.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelSorted3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/reps/ZelWQSRep.h"
#include "kernel/streaming/ZelProtocolVmqStream.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/uv/ZelVizUV3DStdEdge.h"
#include "kernel/vertexbuffers/ZelCopyArray.h"
#include "kernel/vertexbuffers/ZelViz3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/RecordingRender.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <string_view>

namespace {
const float square[] = {0, 0, 0, 2, 0, 0, 2, 4, 0, 0, 4, 0}, up[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
const int triangles[] = {0, 3, 6, 0, 6, 9};

ZelGraphicAttributeSet* Color(unsigned int color)
{
    auto* look = new ZelGraphicAttributeSet;
    look->SetColor(color);
    return look;
}

Zel3DFaceGP* Face(bool isPlanar = false)
{
    constexpr int mode = ZelCopyVertices | ZelCopyNormals;
    if (isPlanar)
        return new Zel3DPlanarFaceGP(square, 12, up, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                     mode);
    return new Zel3DFaceGP(square, 12, up, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, mode,
                           nullptr);
}
}

ZelSurfacicRep* MakeSampleSolid(bool isStripped)
{
    auto* rep = new ZelSurfacicRep;
    rep->SetGeomSag(0.25f);
    rep->SetGeomAngle(12);
    rep->SetGeomStep(3);
    rep->AddGeomFace(Face(), Color(3));
    rep->AddGeomFace(Face(true), Color(4));
    rep->AddGeomEdge(new Zel3DEdgeGP(rep->GeomFace(0), rep->GeomFace(1), triangles, 3));
    rep->AddGeomElt(ZelGeomInnerEdges, new Zel3DEdgeGPWithCrvParams(rep->GeomFace(0), nullptr, triangles, 2, nullptr),
                    Color(5));
    rep->AddGeomElt(ZelGeomSinglePoints, new Zel3DMarkerGP(square, 1, STAR, 1), Color(6));
    rep->AddGeomElt(ZelGeomCurves, new Zel3DLineGP(square, 3, 1, ZelLineOpen), Color(7));
    auto** lines = static_cast<Zel3DLineGP**>(std::malloc(sizeof(Zel3DLineGP*)));
    lines[0] = new Zel3DLineGP(square, 2, 1, ZelLineOpen);
    rep->AddGeomIso(lines, Color(8), 1);
    rep->AddLOD(Face(), Color(9), 2);
    if (isStripped) rep->StripGeometry();
    auto* material = new ZelGraphicMaterial;
    material->SetColor(ZelColorDiffuse, 1, 0.5f, 0);
    rep->SetGraphicMaterial(material);
    return rep;
}

namespace {
ZelRef<ZelPixelImage> Image()
{
    auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(3, 2, ZelPixelImageRGBA));
    for (unsigned char i = 0; i < 24; ++i) image->GetPixelsToModify()[i] = i;
    return image;
}

template<class Bag> Bag* WithContent(Bag* bag)
{
    const ZelMathVectorf move(1, 2, 3);
    bag->SetMatrix(Zel4x4Matrix(move));
    bag->AddChild(*new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)));
    return bag;
}

template<class Bag> Bag* WithFilters(Bag* bag)
{
    unsigned char visible[1024] = {1, 1, 0, 1};
    const int mode = 1;
    ZelVisFilter* const filters[] = {
        ZelVisLayerFilter::Create(visible, ZelVisFilterReplace),
        ZelVisClippingFilter::Create(1, square, up, &mode, nullptr),
        ZelVisPolygonalScissorFilter::Create(3, square, {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, {}),
        ZelVisCircularScissorFilter::Create(square, 5, {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, {})};
    for (ZelVisFilter* filter : filters) {
        bag->AddFilter(filter);
        filter->Release();
    }
    return WithContent(bag);
}

template<class Bag> Bag* WithDrawing(Bag* bag)
{
    bag->SetMatrix(Zel3x3Matrix(ZelMathVector2Df(1, 2)));
    bag->AddChild(*new Zel2DLineRep(ZelMathPoint2Df(0, 0), ZelMathPoint2Df(5, 6)));
    return bag;
}

ZelRep* CurvedPipe()
{
    auto* rep = new Zel3DCurvedPipeRep(1, 0.1f);
    const float start[] = {-1, 0, 0}, end[] = {1, 0, 0}, centers[] = {0, 0, 0, 2, 0, 0};
    const float rings[] = {0, 1, 0, 0, 0, -1, 0, -1, 0, 0, 0, 1, 2, 1, 0, 2, 0, -1, 2, -1, 0, 2, 0, 1};
    for (int level = 0; level + 1 < rep->GetLevelCount(); ++level)
        rep->AddLOD(level,
                    new Zel3DCurvedPipeGP(ZelCopyArray(centers, 6), 2, ZelCopyArray(rings, 24), 4, start, end, 1));
    rep->AddLOD(rep->GetLevelCount() - 1, new Zel3DLineGP(centers, 2, 1, ZelLineSegments));
    return rep;
}

ZelRep* Custom()
{
    auto* rep = new Zel3DCustomRep;
    rep->AddGP(Face(), *std::unique_ptr<ZelGraphicAttributeSet>(Color(2)));
    rep->AddGP(new Zel3DAnnotationTextGP({1, 2, 3}, "Text", ZelAnchorTopCenter, 3.5f, 300), {});
    auto* arrow = new Zel3DArrowGP;
    arrow->AssociateText("x");
    rep->AddGP(arrow, {});
    rep->AddGP(new Zel3DImagePixelGP({1, 2, 3}, Image().Get(), 4, 5), {});
    return rep;
}

ZelRep* Light()
{
    auto* rep = new Zel3DLightSourceRep(ZelSpotLight, {}, {1, 2, 3}, {0, 0, -1}, 30);
    rep->SetUpAndRightParameters({0, 1, 0}, {1, 0, 0});
    rep->SetFalloffParameters(0.5f, 2);
    return rep;
}

ZelRep* Wire()
{
    auto* rep = new ZelMonoWireRep;
    rep->AddGeomElt(ZelGeomPoints, new Zel3DMarkerGP(square, 1, STAR, 1), Color(1));
    rep->SetGeomEltAttribut(ZelGeomPoints, *std::unique_ptr<ZelGraphicAttributeSet>(Color(2)));
    rep->AddGeomElt(ZelGeomCurves, new Zel3DLineGP(square, 3, 1, ZelLineOpen), Color(3));
    return rep;
}

ZelRep* Proxy()
{
    ZelSurfacicRep* source = MakeSampleSolid(true);
    auto* rep = new ZelVizSurfacicRepProxy;
    rep->BuildFrom(source, 1);
    source->Destroy();
    return rep;
}

ZelRep* Buffered()
{
    const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(
        new ZelVizOptimizedVertexBuffer(4, 4, square, up, nullptr, 0, nullptr, nullptr));
    auto** primitives = new ZelVizPrimitive*[1];
    primitives[0] = new ZelViz3DMarker(square, 4, STAR, 1);
    auto** sets = static_cast<ZelVizPrimitiveSet**>(std::malloc(sizeof(ZelVizPrimitiveSet*)));
    const std::unique_ptr<ZelGraphicAttributeSet> look(Color(3));
    sets[0] = new ZelVizSimplePrimitiveSet(1, primitives, look.get(), ZelGeomMarkers, 0);
    return new ZelVizVertexBufferRep(buffer.Get(), 1, sets);
}

template<class Kind> float* Tangents(Kind& primitive, unsigned int count)
{
    auto* const tangents = static_cast<float*>(ZelVizArrayPool::AllocateArray(count * 3 * unsigned(sizeof(float))));
    for (unsigned int i = 0; i < 3 * count; ++i) tangents[i] = i % 3 == 2 ? 0 : i % 3 == i % 2 ? 0.6f : 0.8f;
    primitive.SetTangents(tangents);
    return tangents;
}

// A pipe with one edge on a circle and one that keeps its tangents.
ZelRep* ExactSolid()
{
    ZelVizUV3DRep* rep = MakeCoarsePipe(1, 3, 4);
    ZelVizVertexBuffer& buffer = *rep->GetVertexBuffer();
    std::transform(buffer.GetNormals(), buffer.GetNormals() + 3 * buffer.GetNumberOfVertices(), buffer.GetNormals(),
                   [](float value) { return std::round(value); }); // which files keep exactly
    ZelVizPrimitiveSet& edges = *rep->FindPrimitiveSet(ZelGeomBorderEdges);
    auto* const old = static_cast<ZelVizUV3DEdge*>(edges.GetPrimitive(1));
    auto* const edge = new ZelVizUV3DStdEdge(*old);
    edge->SetId(77);
    edge->SetAdjacentFaces(old->GetFace1(), old->GetFace2());
    edge->ChangeIndicesInFace2(old->GetIndicesInFace2(), old->GetIndices().width);
    Tangents(*edge, edge->GetIndices().count);
    for (ZelVizUV3DFace* face : {old->GetFace1(), old->GetFace2()}) {
        unsigned int count = 0;
        ZelViz3DEdge** around = nullptr;
        face->GetBorderEdges(count, around);
        std::replace(around, around + count, static_cast<ZelViz3DEdge*>(old), static_cast<ZelViz3DEdge*>(edge));
    }
    edges.SetPrimitive(1, edge);
    old->Destroy();
    return rep;
}

ZelRep* VizWire()
{
    auto* rep = new ZelVizMonoWireRep;
    const std::unique_ptr<ZelGraphicAttributeSet> edge(Color(3)), points(Color(4));
    auto* const line = new ZelVizUV3DStdLine(square, 3, ZelLineOpen, 1, 0);
    Tangents(*line, 3);
    rep->SetWireEdge(line, *edge);
    rep->SetMesh0Quality(0.5f);
    rep->SetWirePoints(new ZelViz3DMarker(square, 1, STAR, 1), nullptr, *points);
    return rep;
}

ZelRep* Curve()
{
    auto* rep = new Zel3DCurveRep;
    rep->AddWireframeLOD(0, new Zel3DPolylineGP(square, 4, 1), 0.1f);
    rep->AddWireframeLOD(1, new Zel3DPolylineGP(square, 2, 1), 1);
    return rep;
}

ZelRep* Drawing()
{
    auto* rep = new Zel2DTo3DRep(WithDrawing(new Zel2DBagRep), {1, 2, 3}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    rep->SetSpherical(1);
    rep->SetOrdered(1, 1);
    return rep;
}

ZelRep* Polygon(int mode)
{
    const int sizes[] = {4, 3};
    const float points[] = {0, 0, 9, 0, 9, 9, 0, 9, 1, 1, 2, 1, 1, 2};
    return new Zel2DPerforatedPolygonRep(2, sizes, points, mode);
}
}

const std::vector<SampleRep>& GetSampleReps()
{
    static const float point[] = {3, 4}, direction[] = {1, 0};
    static const std::vector<SampleRep> samples = {
        {"Zel3DBagRep", [] { return WithContent(new Zel3DBagRep); }},
        {"Zel3DSemanticBagRep", [] { return WithContent(new Zel3DSemanticBagRep(2)); }},
        {"Zel3DFilterBagRep", [] { return WithFilters(new Zel3DFilterBagRep); }},
        {"Zel3DBagRepWithToleranceScale",
         [] {
             auto* bag = WithContent(new Zel3DBagRepWithToleranceScale);
             bag->SetToleranceScale(2);
             return bag;
         }},
        {"Zel3DFilterBagRepWithToleranceScale",
         [] {
             auto* bag = WithFilters(new Zel3DFilterBagRepWithToleranceScale);
             bag->SetToleranceScale(3);
             return bag;
         }},
        {"ZelSurfacicRep", [] { return MakeSampleSolid(false); }},
        {"ZelSurfacicRep", [] { return MakeSampleSolid(true); }},
        {"ZelSurfacicRep", [] { return new ZelSurfacicRep; }},
        {"ZelVizVertexBufferRep", Buffered},
        {"ZelVizSurfacicRepProxy", Proxy},
        {"ZelMonoWireRep", Wire},
        {"ZelVizVoxelRep",
         [] {
             return new ZelVizVoxelRep({1, 2, 3}, 4, {{{0x81}, {}}, {{0x03, 0x30}, {}}});
         }},
        {"Zel3DLodRep",
         [] {
             auto* rep = new Zel3DLodRep;
             rep->AddLod(new Zel3DPointRep({1, 2, 3}, STAR), 1);
             rep->AddLod(new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)), 2);
             return rep;
         }},
        {"Zel3DCustomRep", Custom},
        {"Zel3DLightSourceRep", Light},
        {"Zel3DCloudOfPointsRep", [] { return new Zel3DCloudOfPointsRep(square, 4, CROSS); }},
        {"Zel3DRep",
         [] {
             return new Zel3DCuboidRep({0, 0, 0}, {1, 0, 0}, {0, 2, 0}, {0, 0, 3}, 5);
         }},
        {"Zel3DMirrorRep",
         [] { return new Zel3DMirrorRep(square, 12, up, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr); }},
        {"Zel3DCylinderRep",
         [] {
             return new Zel3DCylinderRep({0, 0, 0}, {0, 1, 5}, 2, nullptr);
         }},
        {"Zel3DCurvedPipeRep", CurvedPipe},
        {"Zel3DCurveRep", Curve},
        {"Zel3DLineRep", [] { return new Zel3DLineRep(ZelMathPointf(0, 0, 0), ZelMathPointf(1, 2, 3)); }},
        {"Zel3DPointRep",
         [] {
             return new Zel3DPointRep({1, 2, 3}, STAR);
         }},
        {"Zel3DPlanRep",
         [] {
             return new Zel3DPlanRep({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, 10);
         }},
        {"Zel3DArcCircleRep",
         [] {
             return new Zel3DArcCircleRep({1, 2, 3}, {0, 0, 1}, 2, {1, 0, 0}, 0, 3, 0);
         }},
        {"Zel3DArcEllipseRep",
         [] {
             return new Zel3DArcEllipseRep({1, 2, 3}, {0, 0, 1}, 2, 1, {1, 0, 0}, 0, 3, 0);
         }},
        {"Zel3DAxisRep",
         [] {
             Zel4x4Matrix frame(ZelMathVectorf(1, 2, 3));
             return new Zel3DAxisRep(frame, 20, 5);
         }},
        {"Zel3DAxisRep",
         [] {
             Zel4x4Matrix frame(ZelMathVectorf(1, 2, 3));
             return new Zel3DAxisRepWithOutFilter(frame, 20, 5);
         }},
        {"Zel3DAxisSystemRep",
         [] {
             return new Zel3DAxisSystemRep({1, 2, 3}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
         }},
        {"Zel2DTo3DRep", Drawing},
        {"Zel2DBagRep", [] { return WithDrawing(new Zel2DBagRep); }},
        {"Zel2DScissorBagRep",
         [] {
             const float outline[] = {0, 0, 9, 0, 9, 9};
             auto* bag = WithDrawing(new Zel2DScissorBagRep(3, outline, 1));
             bag->ActivateScissor(1);
             return bag;
         }},
        {"Zel2DBagRepWithToleranceScale",
         [] {
             auto* bag = WithDrawing(new Zel2DBagRepWithToleranceScale);
             bag->SetToleranceScale(2);
             return bag;
         }},
        {"Zel2DCustomRep",
         [] {
             return new Zel2DCustomRep(new Zel2DRectangleGP(point, direction, 1),
                                       *std::unique_ptr<ZelGraphicAttributeSet>(Color(2)));
         }},
        {"Zel2DImagePixelRep", [] { return new Zel2DImagePixelRep(point, Image().Get(), 1, 2, 3, 1); }},
        {"Zel2DPointRep",
         [] {
             return new Zel2DPointRep({1, 2}, STAR);
         }},
        {"Zel2DLineRep", [] { return new Zel2DLineRep(ZelMathPoint2Df(0, 0), ZelMathPoint2Df(5, 6)); }},
        {"Zel2DArcCircleRep", [] { return new Zel2DArcCircleRep(point, 2.0f, 0.0f, 3.0f, 0, 0); }},
        {"Zel2DArcEllipseRep", [] { return new Zel2DArcEllipseRep(point, 2.0f, 1.0f, 0.0f, 3.0f, 0.5f, 0, 0); }},
        {"Zel2DArrowSymbolRep", [] { return new Zel2DArrowSymbolRep(point, direction, 2, 0.5f, FILLED_ARROW, 1); }},
        {"Zel2DRep",
         [] {
             return new Zel2DSymbolRep({1, 2}, 3, STAR, 1);
         }},
        {"Zel2DPolygonRep", [] { return new Zel2DPolygonRep(square, 4, 1); }},
        {"Zel2DPerforatedPolygonRep", [] { return Polygon(0); }},
        {"Zel2DPerforatedPolygonRep", [] { return Polygon(2); }},
        {"Zel2DAnnotationTextRep",
         [] { return new Zel2DAnnotationTextRep(point, "Text", ZelAnchorTopCenter, 3, 0, nullptr, nullptr); }},
        {"ZelSorted3DBagRep", [] { return WithContent(new ZelSorted3DBagRep); }},
        {"Zel3DBagRepWithBox",
         [] {
             auto* bag = WithContent(new Zel3DBagRepWithBox);
             bag->SetBoundingBox(square);
             return bag;
         }},
        {"Zel3DBagRep",
         [] {
             auto* bag = WithContent(new Zel3DPLMBagRep);
             bag->SetPLMRenderingStyle(2, 7);
             return bag;
         }},
        {"Zel3DBoundingBoxRep",
         [] {
             const Zel3DBoundingSphere sphere({1, 2, 3}, 4, 0);
             return new Zel3DBoundingBoxRep(&sphere);
         }},
        {"Zel3DScalePlaneRep", [] { return new Zel3DScalePlaneRep(0.5f, 100, 50, 10, 5); }},
        {"ZelVizMonoWireRep", VizWire},
        {"ZelVizUV3DRep", ExactSolid},
        {"ZelWQSRep", [] { return WithContent(new ZelWQSRep); }},
    };
    return samples;
}

Zel3DBagRep* MakeSampleScene()
{
    auto* scene = new Zel3DBagRep;
    auto* drawings = new Zel2DBagRep;
    for (const SampleRep& sample : GetSampleReps()) {
        ZelRep* rep = sample.make();
        if (rep->IsA3DRep())
            scene->AddChild(*rep);
        else
            drawings->AddChild(*rep);
    }
    scene->AddChild(*new Zel2DTo3DRep(drawings, {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed));
    auto *first = new Zel3DBagRep, *second = new Zel3DBagRep;
    ZelSurfacicRep* bolt = MakeSampleSolid(false); // in two places
    for (Zel3DBagRep* place : {first, second}) {
        place->AddChild(*bolt);
        scene->AddChild(*place);
    }
    return scene;
}

std::string GetDrawing(ZelRep& rep)
{
    static const ZelSupport support(100, 100, reinterpret_cast<void*>(-1));
    std::string drawing;
    for (const unsigned int mode : {unsigned(ZelViewDefault), unsigned(ZelViewFaces | ZelViewEdges)}) {
        RecordingRender render(support, RecordingRender::Attributes | RecordingRender::Reps | RecordingRender::Matrices,
                               mode);
        rep.Draw(render, 0);
        drawing += render.Take() + '\n';
    }
    constexpr std::string_view polyline = "Zel3DPolylineGP"; // which files keep as lines
    for (size_t at = 0; (at = drawing.find(polyline, at)) != drawing.npos;)
        drawing.replace(at, polyline.size(), "Zel3DLineGP");
    return drawing;
}

std::string GetBytes(ZelRep& rep, int* result)
{
    ZelStreamer stream;
    ZelWQSSetting setting(3);
    setting.SetAxisFlag(1);
    const HRESULT written = ZelStreamRep(rep, stream, setting);
    if (result) *result = int(written);
    return {stream.GetBuffer(), size_t(stream.GetSize())};
}
