// Reps that come in several finenesses: those that views refine, and those that hold several versions.
#include "kernel/core/ZelViewMode.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DLodRep.h"
#include "kernel/reps/Zel3DPointRep.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelVizIterators.h"
#include "kernel/reps/ZelVizMonoWireRep.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/uv/ZelVizUV3DEdge.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DMarker.h"
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "tests/support/CurvedSolids.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <vector>

using namespace zel;

namespace {
struct Ending {
    void operator()(ZelRep* rep) const { rep->Destroy(); }
};
template<class Rep> using Owned = std::unique_ptr<Rep, Ending>;

class RefiningRender : public RecordingRender {
public:
    explicit RefiningRender(const ZelSupport& support, unsigned int viewMode = ZelViewDefault)
        : RecordingRender(support, 0, viewMode)
    {
    }
    void ActivateRefinement(unsigned int mode) override { refinement = int(mode); }
    int refinement = -1;
};

class RefinedReps : public testing::Test {
protected:
    int GetRefinement(ZelRep& rep, float distance, int inside = 0)
    {
        Zel3DViewpoint viewpoint({0, 0, distance}, {0, 0, -1}, {0, 1, 0}, 0.1f, 1e5f, ZelPerspective, distance);
        RefiningRender render(support);
        render.BeginDraw(viewpoint);
        rep.DrawShading(render, inside);
        render.EndDraw(viewpoint);
        return render.refinement;
    }
    ZelSupport support{1000, 1000, reinterpret_cast<void*>(-1)}; // no display
};

TEST_F(RefinedReps, AViewRefinesWhatItWouldSeeTheCornersOf)
{
    const Owned<ZelVizUV3DRep> sphere(MakeCoarseSphere(5, 12));
    EXPECT_EQ(GetRefinement(*sphere, 20), 2); // it finds out how coarse it is
    EXPECT_EQ(GetRefinement(*sphere, 20, 1), 1);
    const float qualities[] = {0.5f, 0.1f};
    sphere->SetQualities(0, qualities);
    EXPECT_EQ(GetRefinement(*sphere, 1e6f), 0);
    sphere->SetQualities(2, qualities);
    EXPECT_EQ(sphere->GetMesh0Quality(), 0.5f);
    EXPECT_EQ(GetRefinement(*sphere, 20), 2);
    EXPECT_EQ(GetRefinement(*sphere, 1e6f), 0);
    sphere->SetMesh0Quality(0);
    EXPECT_EQ(GetRefinement(*sphere, 20), 0);
    RefiningRender nowhere(support);
    EXPECT_EQ(sphere->ActivateRefinement(nowhere, 0), E_FAIL);
    EXPECT_EQ(nowhere.refinement, -1);
}

TEST_F(RefinedReps, AWireDrawsItsCurveAndItsEnds)
{
    const float points[] = {0, 0, 0, 1, 0, 0};
    const Owned<ZelVizMonoWireRep> wire(new ZelVizMonoWireRep);
    auto* const curve = new ZelViz3DLine(points, 2, ZelLineOpen, 1, 0);
    auto *const first = new ZelVizUV3DMarker(points, 1, DOT, 1), *const last = new ZelVizUV3DMarker(points, 1, DOT, 1);
    wire->SetWireEdge(curve, {});
    wire->SetWirePoints(first, last, {});
    wire->SetBoundingElement(Zel3DBoundingSphere({}, 1, 0));
    const auto draw = [&](unsigned int viewMode, int refused) {
        RefiningRender render(support, viewMode);
        render.Name(first, "first");
        render.Name(last, "last");
        render.GetAnswers().acceptsElement = [refused](int element) { return element != refused; };
        wire->DrawShading(render, 0);
        return render.Take();
    };
    EXPECT_EQ(draw(ZelViewEdges, -1), "first last");
    EXPECT_EQ(draw(ZelViewEdges, 1), "first");
    EXPECT_EQ(draw(ZelViewFaces, -1), "");
    EXPECT_EQ(draw(ZelViewEdges | ZelViewNoPoints, -1), "");

    EXPECT_EQ(GetRefinement(*wire, 2), 0); // until it has a quality
    wire->SetMesh0Quality(1);
    EXPECT_EQ(GetRefinement(*wire, 2), 2);

    int numbers[] = {2, 7, 0};
    list<int> indices;
    for (int& number : numbers) indices.Append(&number);
    list<ZelVizMeasurableIterator> found;
    EXPECT_EQ(GetCanonicalInformation(*wire, indices, found), S_OK);
    ASSERT_EQ(found.Count(), 3);
    EXPECT_EQ(&found[0]->GetPrimitive(), curve);
    EXPECT_EQ(found[1], nullptr);
    EXPECT_EQ(&found[2]->GetPrimitive(), first);
    for (int i = 0; i < 3; ++i) delete found[i];
    const Owned<Zel3DBagRep> bag(new Zel3DBagRep);
    EXPECT_EQ(GetCanonicalInformation(*bag, indices, found), E_FAIL);
}

TEST_F(RefinedReps, PickedNumbersAndIdentifiersNameTheSame)
{
    const Owned<ZelVizUV3DRep> pipe(MakeCoarsePipe(1, 3, 12)); // faces 1 to 3, edges 101 and 102
    for (const auto& [id, expected] : {std::pair(1, 0u), std::pair(3, 2u), std::pair(102, 4u)}) {
        unsigned int index = 99;
        EXPECT_EQ(pipe->GetIndex((unsigned long)(id), index), S_OK);
        EXPECT_EQ(index, expected);
        EXPECT_EQ(int(GetVizPrimitiveFromIndex(pipe.get(), index)->GetId()), id);
    }
    unsigned int index = 99;
    EXPECT_EQ(pipe->GetIndex(55, index), E_FAIL);
    EXPECT_EQ(index, 99u);
    EXPECT_EQ(GetVizPrimitiveFromIndex(pipe.get(), 5), nullptr);
}

// --- Vertices for each face ---

std::vector<unsigned int> Read(const IndexList& list)
{
    std::vector<unsigned int> vertices;
    for (unsigned int i = 0; i < list.count; ++i) vertices.push_back(list.Vertex(i));
    return vertices;
}

// Two triangles with a common edge, a marker on the last vertex, and a free edge.
struct TwoTriangles {
    explicit TwoTriangles(unsigned int lastVertex = 3)
    {
        const uint8_t first[] = {0, 1, 2}, second[] = {2, 1, uint8_t(lastVertex)};
        const float up[] = {0, 0, 1};
        faces[0] = new ZelVizUV3DFace(first, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, nullptr, 1);
        faces[1] = new ZelVizUV3DFace(second, 1, nullptr, 0, nullptr, nullptr, 0, nullptr, 0, up, 1);
        edge = new ZelVizUV3DEdge;
        const uint32_t common[] = {3, 6}, loose[] = {9, 0};
        edge->ChangeIndices(common, 2, ZelIntIndices);
        edge->SetAdjacentFaces(faces[0], faces[1]);
        freeEdge = new ZelViz3DEdge(loose, 2, ZelIntIndices, 1);
        marker = new ZelVizUVIndexed3DMarker(3, DOT);

        auto** const sets = static_cast<ZelVizPrimitiveSet**>(std::malloc(3 * sizeof(ZelVizPrimitiveSet*)));
        sets[0] = MakeSet({faces[0], faces[1]}, ZelGeomFaces);
        sets[1] = MakeSet({edge, freeEdge}, ZelGeomBorderEdges);
        sets[2] = MakeSet({marker}, ZelGeomMarkers);
        const float points[] = {0, 0, 0, 1, 0, 0, 0, 1, 0, 1, 1, 0}, normals[] = {1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0},
                    uv[] = {0, 0, 1, 0, 0, 1, 1, 1};
        const auto buffer = ZelRef<ZelVizVertexBuffer>::Take(
            new ZelVizOptimizedVertexBuffer(4, 4, points, normals, nullptr, 0, uv, nullptr));
        rep.reset(new ZelVizUV3DRep(buffer.Get(), 3, sets));
    }
    static ZelVizPrimitiveSet* MakeSet(std::vector<ZelVizPrimitive*> primitives, ZelVizGeomType kind)
    {
        auto** const array = new ZelVizPrimitive*[primitives.size()];
        std::copy(primitives.begin(), primitives.end(), array);
        return new ZelVizSimplePrimitiveSet(unsigned(primitives.size()), array, nullptr, kind, 0);
    }
    std::vector<unsigned int> Corners(int face) const
    {
        std::vector<unsigned int> corners;
        faces[face]->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            corners.insert(corners.end(), {a / 3, b / 3, c / 3});
        });
        return corners;
    }
    ZelVizUV3DFace* faces[2];
    ZelVizUV3DEdge* edge;
    ZelViz3DEdge* freeEdge;
    ZelVizUVIndexed3DMarker* marker;
    Owned<ZelVizUV3DRep> rep;
};

TEST(ExplodedUVRep, FacesOwnTheirVerticesAndEdgesKnowBoth)
{
    using Vertices = std::vector<unsigned int>;
    TwoTriangles solid;
    EXPECT_EQ(solid.rep->Explode(), S_OK);
    EXPECT_EQ(solid.Corners(0), (Vertices{0, 1, 2}));
    EXPECT_EQ(solid.Corners(1), (Vertices{3, 4, 5}));
    EXPECT_EQ(Read(solid.edge->GetIndicesOnSide(0)), (Vertices{1, 2}));
    EXPECT_EQ(Read(solid.edge->GetIndicesOnSide(1)), (Vertices{4, 3}));
    EXPECT_EQ(Read(solid.freeEdge->GetIndices()), (Vertices{6, 7}));
    EXPECT_EQ(solid.marker->GetVertex(), 6u);

    ZelVizVertexBuffer& buffer = *solid.rep->GetVertexBuffer();
    ASSERT_EQ(buffer.GetNumberOfVertices(), 8u);
    const auto at = [](const float* array, int size, int i) {
        return std::vector<float>(array + size * i, array + size * (i + 1));
    };
    EXPECT_EQ(at(buffer.GetVertices(), 3, 5), (std::vector<float>{1, 1, 0}));
    EXPECT_EQ(at(buffer.GetUV(), 2, 5), (std::vector<float>{1, 1}));
    EXPECT_EQ(at(buffer.GetNormals(), 3, 1), (std::vector<float>{1, 0, 0}));
    EXPECT_EQ(at(buffer.GetNormals(), 3, 4), (std::vector<float>{0, 0, 1})); // of its flat face

    EXPECT_EQ(solid.rep->Explode(), S_OK);
    EXPECT_EQ(solid.rep->GetVertexBuffer(), &buffer);
}

TEST(ExplodedUVRep, DamageLeavesEverythingAsItWas)
{
    TwoTriangles damaged(200);
    const ZelVizVertexBuffer* const buffer = damaged.rep->GetVertexBuffer();
    EXPECT_EQ(damaged.rep->Explode(), E_FAIL);
    EXPECT_EQ(damaged.rep->GetVertexBuffer(), buffer);
    EXPECT_EQ(damaged.Corners(1), (std::vector<unsigned int>{2, 1, 200}));
    EXPECT_EQ(Owned<ZelVizUV3DRep>(new ZelVizUV3DRep)->Explode(), S_FALSE);
}

TEST(ExplodedUVRep, EachFaceIsMappedOnItsOwn)
{
    class CountingOperator : public ZelMappingOperator {
    public:
        using ZelMappingOperator::ComputeTextureCoordinates;
        void ComputeTextureCoordinates(const float*, const int count, const float*, const int, const float* uv,
                                       const int, float* coordinates) const override
        {
            ++faces;
            for (int i = 0; i < count; ++i) coordinates[3 * i] = float(faces) + uv[2 * i];
        }
        mutable int faces = 0;
    } mapping;
    TwoTriangles solid;
    solid.rep->UpdateTextureCoordinates(&mapping);
    EXPECT_EQ(mapping.faces, 2);
    const float* const coordinates = solid.rep->GetVertexBuffer()->GetTextures();
    EXPECT_EQ(coordinates[3 * 1], 2); // the same corner in both faces
    EXPECT_EQ(coordinates[3 * 4], 3);
}

// --- Several versions ---

TEST_F(RefinedReps, SeveralVersionsReachAsFarAsTheFinestOneDoesNow)
{
    const Owned<Zel3DBagRep> assembly(new Zel3DBagRep);
    auto* const versions = new Zel3DLodRep;
    auto* const fine = new Zel3DBagRep;
    fine->AddChild(*new Zel3DPointRep({1, 0, 0}, CROSS));
    versions->AddLod(fine, 0);
    versions->AddLod(new Zel3DPointRep({1, 0, 0}, CROSS), 1);
    assembly->AddChild(*versions);
    EXPECT_EQ(assembly->GetBoundingElement().center.x, 1);
    fine->SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0)));
    EXPECT_EQ(versions->GetBoundingElement().center.x, 11);
    EXPECT_EQ(assembly->GetBoundingElement().center.x, 11);
}

TEST_F(RefinedReps, AViewTakesOneOfSeveralVersions)
{
    const Owned<Zel3DLodRep> rep(new Zel3DLodRep);
    Zel3DPointRep* versions[3];
    for (int i = 0; i < 3; ++i) {
        versions[i] = new Zel3DPointRep;
        versions[i]->Modify({float(i), 0, 0});
        EXPECT_EQ(rep->AddLod(versions[i], float(i)), i);
        EXPECT_EQ(rep->GetBoundingElement().center.x, 0);
    }
    const auto draw = [&](int level) {
        RecordingRender render(support, RecordingRender::Reps, ZelViewDefault);
        for (int i = 0; i < 3; ++i) render.Name(versions[i], std::to_string(i));
        render.GetAnswers().levelOfDetail = level;
        rep->DrawShading(render, 0);
        return render.Take().substr(0, 2);
    };
    EXPECT_EQ(draw(0), "0{");
    EXPECT_EQ(draw(2), "2{");
    rep->SuppressLod(1);
    EXPECT_EQ(draw(1), "2{");
    versions[0]->Destroy(); // by somebody else
    EXPECT_EQ(draw(0), "2{");
    rep->SuppressLod(5); // the last one in any case
    EXPECT_EQ(rep->GetNumberOfLods(), 0);
    EXPECT_EQ(draw(0), "");
    rep->SuppressLod(0);
}
}
