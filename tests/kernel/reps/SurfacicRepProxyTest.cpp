#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizSurfacicRepProxy.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <gtest/gtest.h>

namespace {
const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1};
const int triangle[] = {0, 3, 6};

Zel3DFaceGP* Face()
{
    return new Zel3DFaceGP(points, 9, normals, 9, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, nullptr, 0, 5,
                           nullptr);
}

TEST(SurfacicRepProxy, HoldsTheGeometryOfItsSource)
{
    for (const int copies : {0, 1}) {
        auto* source = new ZelSurfacicRep;
        auto* red = new ZelGraphicAttributeSet;
        red->SetColor(4);
        source->AddGeomFace(Face(), red);
        source->AddGeomEdge(new Zel3DEdgeGP(source->GeomFace(0), nullptr, triangle, 2));
        source->AddGeomElt(ZelGeomCurves, new Zel3DLineGP(points, 2, 1, 0), nullptr);
        source->AddLOD(Face(), new ZelGraphicAttributeSet, 0.5f);
        source->SetGeomSag(0.1f);
        source->SetLayerNumber(12);
        source->StripGeometry();

        auto* proxy = new ZelVizSurfacicRepProxy;
        proxy->BuildFrom(nullptr, copies);
        proxy->BuildFrom(source, copies);
        proxy->BuildFrom(source, copies); // changes nothing
        const ZelVizPrimitive* const held = source->GeomFace(0)->GetVizFace();
        EXPECT_EQ(proxy->FindPrimitiveSet(ZelGeomFaces)->GetPrimitive(0) == held, !copies);
        source->ExplodeGeometry(); // its faces are others from now on
        source->Destroy();

        ASSERT_EQ(proxy->GetPrimitiveSets().size(), 3u);
        EXPECT_EQ(proxy->GetLayerNumber(), 12);
        EXPECT_EQ(proxy->NumberOfLODs(), 1u);
        EXPECT_EQ(proxy->GetSag(), 0.1f);
        EXPECT_EQ(proxy->FindPrimitiveSet(ZelGeomFaces)->GetGraphicAttributeSet(0)->GetColor(), 4);
        EXPECT_EQ(*proxy->FindPrimitiveSet(ZelGeomCurves)->GetGraphicAttributeSet(0), ZelGraphicAttributeSet(0, 255));
        const auto* face = static_cast<ZelViz3DFace*>(proxy->FindPrimitiveSet(ZelGeomFaces)->GetPrimitive(0));
        face->ForEachTriangle([&](unsigned int, unsigned int b, unsigned int) {
            EXPECT_EQ(proxy->GetVertexBuffer()->GetVertices()[b], 1);
        });
        proxy->Destroy();
    }
}
}
