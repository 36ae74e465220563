// Curved solids become classic ones, with geometry that can be measured.
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/ZelVisMeasurableGP.h"
#include "kernel/reps/ZelMeshRefiner.h"
#include "kernel/reps/ZelMonoWireRep.h"
#include "kernel/reps/ZelRefinementLevel.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/reps/ZelVizUVServices.h"
#include "kernel/uv/ZelUVTore.h"
#include "kernel/vertexbuffers/ZelViz3DFaceTrianglesIterator.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "tests/support/CurvedSolids.h"

#include <gtest/gtest.h>

#include <memory>

namespace {
struct Ending {
    void operator()(ZelRep* rep) const { rep->Destroy(); }
};
template<class Rep> using Owned = std::unique_ptr<Rep, Ending>;

ZelVisMeasurableType TypeOf(ZelGraphicPrimitive* primitive)
{
    ZelVisMeasurableType type = ZelMeasurableUnknown;
    ZelVisMeasurableGP(primitive).GetType(type);
    return type;
}

void ExpectPipe(ZelVizUV3DRep& pipe)
{
    float sag = 0;
    pipe.SetSag(0.25f);
    const Owned<ZelRep> converted(ZelVizConvertUVRepToStdRep(pipe, sag));
    ASSERT_TRUE(converted && converted->IsAKindOf(ZelSurfacicRep::MetaObject()));
    auto& solid = static_cast<ZelSurfacicRep&>(*converted);
    EXPECT_EQ(solid.GetGeomSag(), 0.25f);
    EXPECT_EQ(solid.GetBoundingElement().radius, pipe.GetBoundingElement().radius);

    ASSERT_EQ(solid.GeomNumberOfFaces(), 3);
    EXPECT_EQ(TypeOf(solid.GeomFace(0)), ZelMeasurableCylinder);
    EXPECT_EQ(TypeOf(solid.GeomFace(1)), ZelMeasurablePlane);
    EXPECT_EQ(solid.GeomFace(0)->GetNVert(), 3 * 24);
    ASSERT_EQ(solid.GeomNumberOfElt(ZelGeomBorderEdges), 2);
    for (const int i : {0, 1}) {
        auto* const edge = static_cast<Zel3DEdgeGP*>(solid.GeomElt(ZelGeomBorderEdges, i));
        EXPECT_EQ(edge->GetFirstFace(), solid.GeomFace(0));
        EXPECT_EQ(edge->GetSecondFace(), solid.GeomFace(i + 1));
        EXPECT_EQ(TypeOf(edge), ZelMeasurableCircle);
        EXPECT_EQ(edge->GetSize(), 13);
    }
}

TEST(UVServices, ConvertedSolidsLeaveOutDamagedFaces)
{
    const Owned<ZelVizUV3DRep> pipe(MakeCoarsePipe(1, 2, 12));
    auto* const face = ZelViz3DFace::From(pipe->FindPrimitiveSet(ZelGeomFaces)->GetPrimitive(0));
    ZelViz3DFaceTrianglesIterator(*face).SetIndex(0, 100000);
    float sag = 0;
    const Owned<ZelRep> converted(ZelVizConvertUVRepToStdRep(*pipe, sag));
    ASSERT_TRUE(converted);
    EXPECT_EQ(static_cast<ZelSurfacicRep&>(*converted).GeomNumberOfFaces(), 2);
}

TEST(UVServices, ASolidKeepsItsFacesEdgesAndSurfaces)
{
    const Owned<ZelVizUV3DRep> pipe(MakeCoarsePipe(2, 5, 12));
    ExpectPipe(*pipe);

    ZelVizRepInfo info;
    EXPECT_EQ(ZelVizGetRepInfo(*pipe, info), S_OK);
    EXPECT_EQ(info.curvedFaces, 1u);
    EXPECT_EQ(info.planarFaces, 2u);
    EXPECT_EQ(info.borderEdges, 2u);
}

// A refiner that only knows classic primitives: those of another rep.
TEST(UVServices, RefinersOfClassicPrimitivesServeToo)
{
    class ClassicRefiner : public ZelMeshRefiner {
    public:
        using ZelMeshRefiner::RefineMesh;
        HRESULT RefineMesh(unsigned int, unsigned int, const ZelVizRefinementLevel& mesh, ZelRefinementLevel& refined,
                           float&, void*& data, ZelRep*&) override
        {
            data = this;
            std::vector<Zel3DFaceGP*> faces;
            for (unsigned int i = 0; i < mesh.GetNbFaces(); ++i) {
                faces.push_back(new Zel3DFaceGP);
                faces.back()->SetVizPrimitive(mesh.GetFace(i), 1);
                faces.back()->SetVertexBuffer(mesh.GetVertexBuffer());
                refined.AddFace(faces.back());
                faces.back()->Release();
            }
            for (unsigned int i = 0; i < mesh.GetNbPrimitives(ZelGeomBorderEdges); ++i) {
                auto* const edge = new Zel3DEdgeGP(faces[0], faces[i + 1], nullptr, 0);
                edge->SetVizPrimitive(mesh.GetPrimitive(ZelGeomBorderEdges, i), 1);
                refined.AddPrimitive(ZelGeomBorderEdges, edge);
                edge->Release();
                auto* const another = new Zel3DEdgeGP(faces[0], faces[i + 1], nullptr, 0); // of no type
                another->SetVizPrimitive(mesh.GetPrimitive(ZelGeomBorderEdges, i), 1);
                refined.AddEdge(another);
                another->Release();
            }
            return S_OK;
        }
        void ReleaseRefinementData(void* data) override { isReleased = data == this; }
        bool isReleased = false;
    };
    auto* const refiner = new ClassicRefiner;
    ZelMeshRefiner::SetRefiner(refiner);
    EXPECT_EQ(ZelMeshRefiner::GetRefiner(), refiner);
    const Owned<ZelVizUV3DRep> pipe(MakeCoarsePipe(2, 5, 12));
    ExpectPipe(*pipe);
    EXPECT_TRUE(refiner->isReleased);
    EXPECT_EQ(ZelMeshFitter::GetFitter(), nullptr); // and the refiner has ended
    EXPECT_TRUE(ZelMeshRefiner::GetRefiner());
    ZelMeshRefiner::SetRefiner(nullptr);
}

TEST(UVServices, AWireKeepsItsCurveAndEnds)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 2, 1, 0};
    const Owned<ZelVizMonoWireRep> wire(new ZelVizMonoWireRep);
    wire->SetWireEdge(new ZelViz3DLine(points, 3, ZelLineOpen, 1, 0), {});
    wire->SetWirePoints(new ZelViz3DMarker(points, 1, DOT, 1), new ZelViz3DMarker(points + 6, 1, DOT, 1), {});
    float sag = 0;
    const Owned<ZelRep> converted(ZelVizConvertUVRepToStdRep(*wire, sag));
    ASSERT_TRUE(converted && converted->IsAKindOf(ZelMonoWireRep::MetaObject()));
    const auto& classic = static_cast<ZelMonoWireRep&>(*converted);
    ASSERT_EQ(classic.GeomNumberOfElt(ZelGeomCurves), 1);
    EXPECT_EQ(static_cast<Zel3DLineGP*>(classic.GeomElt(ZelGeomCurves, 0))->GetNumberOfPoints(), 3);
    EXPECT_EQ(classic.GeomNumberOfElt(ZelGeomPoints), 2);

    ZelVizRepInfo info;
    EXPECT_EQ(ZelVizConvertUVRepToStdRep(*converted, sag), nullptr);
    EXPECT_EQ(ZelVizGetRepInfo(*converted, info), E_FAIL);
    EXPECT_EQ(ZelVizUVDecorate(*ZelRef<ZelUVGeometry>::Take(new ZelUVTore), *classic.GeomElt(ZelGeomCurves, 0)),
              E_FAIL);
}
}
