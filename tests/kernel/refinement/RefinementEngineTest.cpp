// Refined solids stay closed, whatever the view, and their edges run where their faces end.
#include "kernel/refinement/ZelRefinementEngine.h"
#include "kernel/refinement/ZelVizUVQuality.h"
#include "kernel/reps/ZelVizUV3DRep.h"
#include "kernel/uv/ZelVizUV3DFace.h"
#include "kernel/uv/ZelVizUV3DLine.h"
#include "kernel/uv/ZelVizUV3DStdEdge.h"
#include "kernel/vertexbuffers/ZelVizPrimitiveSet.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "tests/support/CurvedSolids.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <random>
#include <set>

namespace {
using Engine = ZelRefinementEngine;
using Point = std::array<float, 3>;

ZelRef<Engine> MakeEngine()
{
    return ZelRef<Engine>::Take(Engine::GetEngine(Engine::ZelBuiltInEngine, Engine::ZelPrivateEngine));
}

class RefinementEngine : public testing::Test {
protected:
    RefinementEngine()
    {
        engine->SetQuality(std::numeric_limits<float>::max());
        engine->SetScale(0.001f);
        engine->SetViewport(&viewport);
        engine->SetMeshCallback([](void* test, Engine::MeshCBData& mesh) { Self(test).Take(mesh); }, this);
        engine->SetBarsCallback([](void* test, Engine::BarsCBData& bars) { Self(test).Take(bars); }, this);
        engine->ActivateFrustumCulling(0);
    }
    static RefinementEngine& Self(void* test) { return *static_cast<RefinementEngine*>(test); }

    void Look(const ZelMathPointf& eye, ZelProjectionType projection = ZelPerspective)
    {
        const ZelMathVectorf sight = ZelMathPointf() - eye;
        viewpoint = ZelRef<Zel3DViewpoint>::Take(
            new Zel3DViewpoint(eye, ZelMathDirectionf(sight), ZelMathDirectionf(sight ^ ZelMathVectorf(0.3f, 1, 0.2f)),
                               0.01f, 1e5f, projection, sight.Norm()));
        engine->SetViewpoint(viewpoint.Get());
    }
    static Point At(const float* points, size_t i) { return {points[3 * i], points[3 * i + 1], points[3 * i + 2]}; }
    void AddSides(const Point& a, const Point& b, const Point& c)
    {
        for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)})
            if (from != to) ++sides[{from, to}];
        points.insert({a, b, c});
    }
    void Take(const Engine::MeshCBData& mesh)
    {
        ++meshes;
        refined += mesh.triangleCount;
        const auto corner = [&](size_t i) {
            return At(mesh.vertices, ZelLoadIndex(mesh.triangles, i, mesh.indexWidth));
        };
        for (size_t t = 0; t < mesh.triangleCount; ++t) AddSides(corner(3 * t), corner(3 * t + 1), corner(3 * t + 2));
    }
    void Take(const Engine::BarsCBData& bars)
    {
        ++meshes;
        for (size_t i = 0; i < bars.count; ++i)
            line.push_back(At(bars.points, bars.indices ? ZelLoadIndex(bars.indices, i, bars.indexWidth) : i));
    }
    // As renders do: a primitive that isn't refined is taken as it stands.
    void Refine(ZelVizUV3DRep& rep)
    {
        sides.clear();
        points.clear();
        line.clear();
        refined = 0;
        ZelVizVertexBuffer& buffer = *rep.GetVertexBuffer();
        const ZelVizPrimitiveSet *const faces = rep.FindPrimitiveSet(ZelGeomFaces), *const edges = rep.FindPrimitiveSet(
                                                                                        ZelGeomBorderEdges);
        for (unsigned int i = 0; i < faces->GetCount(); ++i) {
            auto& face = static_cast<ZelVizUV3DFace&>(*faces->GetPrimitive(i));
            if (engine->Refine(face, buffer) >= 0) continue;
            face.ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
                const float* const vertices = buffer.GetVertices();
                AddSides(At(vertices, a / 3), At(vertices, b / 3), At(vertices, c / 3));
            });
        }
        for (unsigned int i = 0; i < edges->GetCount(); ++i)
            engine->Refine(static_cast<ZelVizUV3DEdge&>(*edges->GetPrimitive(i)), buffer);
    }
    int CountOpenSides() const
    {
        int open = 0;
        for (const auto& [side, count] : sides) {
            const auto back = sides.find({side.second, side.first});
            open += back == sides.end() || back->second != count;
        }
        return open;
    }

    ZelRef<Engine> engine = MakeEngine();
    ZelRef<Zel3DViewpoint> viewpoint;
    Zel3DViewport viewport;
    std::map<std::pair<Point, Point>, int> sides;
    std::set<Point> points;
    std::vector<Point> line;
    size_t refined = 0;
    int meshes = 0;
};

struct Ending { // a rep that nobody holds any more
    void operator()(ZelRep* rep) const { rep->Destroy(); }
};
using Solid = std::unique_ptr<ZelVizUV3DRep, Ending>;

TEST_F(RefinementEngine, SolidsStayClosedFromEverywhere)
{
    const Solid solids[] = {Solid(MakeCoarseSphere(5, 12)), Solid(MakeCoarsePipe(5, 12, 12))};
    std::mt19937 random{3};
    std::normal_distribution<float> coordinate;
    for (const Solid& solid : solids)
        for (const float distance : {5.5f, 8.f, 30.f, 120.f, 3000.f})
            for (int round = 0; round < 8; ++round) {
                const ZelMathDirectionf from(coordinate(random), coordinate(random), coordinate(random));
                Look(ZelMathPointf() + distance * from, round % 4 ? ZelPerspective : ZelParallel);
                engine->SetQuality(round % 2 ? std::numeric_limits<float>::max() : 0.3f); // some sides are too far
                Refine(*solid);
                EXPECT_EQ(CountOpenSides(), 0) << "from " << distance << ", round " << round;
                if (round % 2) EXPECT_EQ(refined > 0, distance < 3000) << distance;
                for (const Point& point : line) EXPECT_TRUE(points.count(point)) << distance;
            }
}

TEST_F(RefinementEngine, SolidsStayClosedWithVerticesForEachFace)
{
    const Solid sphere(MakeCoarseSphere(5, 12)), pipe(MakeCoarsePipe(5, 12, 12));
    Look({12, 3, 4});
    for (const Solid* solid : {&sphere, &pipe}) {
        Refine(**solid);
        const auto before = sides;
        EXPECT_EQ((*solid)->Explode(), S_OK);
        Refine(**solid);
        EXPECT_EQ(sides, before);
    }
}

// Two flat faces meet at an angle, in an edge that nobody knows the tangents of.
TEST_F(RefinementEngine, SharpBordersWithoutTangentsStayStraightOnBothSides)
{
    const Solid pipe(MakeCoarsePipe(5, 12, 12));
    const ZelVizPrimitiveSet* const edges = pipe->FindPrimitiveSet(ZelGeomBorderEdges);
    for (unsigned int i = 0; i < edges->GetCount(); ++i)
        static_cast<ZelVizUV3DCanonicalEdge&>(*edges->GetPrimitive(i)).SetGeometry(nullptr);
    Look({12, 3, 4});
    Refine(*pipe);
    EXPECT_EQ(CountOpenSides(), 0);
}

TEST_F(RefinementEngine, OnlyWhatTheViewNeedsIsReported)
{
    const Solid sphere(MakeCoarseSphere(5, 12));
    ZelVizVertexBuffer& buffer = *sphere->GetVertexBuffer();
    auto& face = static_cast<ZelVizUV3DFace&>(*sphere->FindPrimitiveSet(ZelGeomFaces)->GetPrimitive(0));

    EXPECT_EQ(engine->Refine(face, buffer), E_FAIL); // without a view
    Look({0, 0, 1e6f});
    EXPECT_EQ(engine->Refine(face, buffer), E_FAIL); // too far
    engine->SetScale(0);
    Look({0, 0, 20});
    EXPECT_EQ(engine->Refine(face, buffer), E_FAIL);
    EXPECT_EQ(meshes, 0);

    engine->SetScale(0.001f);
    const ZelMathPointf planePoint(0, 0, -100);
    const ZelMathDirectionf up(0, 0, 1);
    const ZelMathPointf planePoints[] = {planePoint, planePoint, planePoint};
    const ZelMathDirectionf normals[] = {up, up, up};
    Zel3DViewport below(3, planePoints, normals), nearAndFar(2, planePoints, normals);
    engine->ActivateFrustumCulling(1);
    engine->SetViewport(&below);
    EXPECT_EQ(engine->Refine(face, buffer), S_OK); // outside
    EXPECT_EQ(meshes, 0);
    engine->SetViewport(&nearAndFar);
    EXPECT_EQ(engine->Refine(face, buffer), S_OK);
    EXPECT_GT(meshes, 0);

    const size_t before = refined;
    refined = 0;
    ZelVizSetUVQuality(16);
    engine->Refine(face, buffer);
    ZelVizSetUVQuality(4);
    EXPECT_LT(refined, before);
}

TEST_F(RefinementEngine, LinesBecomeCurvesWhereTheyBend)
{
    // An arc, then two straight segments.
    const float points[] = {1, 0, 0, 0, 1, 0, -5, 1, 0, -9, 1, 0};
    const std::vector<float> tangents = {0, 1, 0, -1, 0, 0, -1, 0, 0, -1, 0, 0};
    void* const block = ZelVizArrayPool::AllocateArray(unsigned(tangents.size() * sizeof(float)));
    std::copy(tangents.begin(), tangents.end(), static_cast<float*>(block));
    ZelVizUV3DStdLine bent(points, 4, ZelLineOpen, 1, 0), segments(points, 4, ZelLineSegments, 1, 0),
        unknown(points, 4, ZelLineOpen, 1, 0), single(points, 1, ZelLineOpen, 1, 0);
    bent.SetTangents(static_cast<float*>(block));
    Look({0, 0, 20});
    EXPECT_EQ(engine->Refine(segments), E_FAIL);
    EXPECT_EQ(engine->Refine(unknown), E_FAIL);
    EXPECT_EQ(meshes, 0);

    EXPECT_EQ(engine->Refine(bent), S_OK);
    EXPECT_EQ(meshes, 2);
    ASSERT_EQ(line.size(), 9u + 4);
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(std::hypot(line[size_t(i)][0], line[size_t(i)][1]), 1, 0.001);
    EXPECT_EQ(line[9], (Point{0, 1, 0}));
    EXPECT_EQ(line[12], (Point{-9, 1, 0}));
}

TEST(RefinementEngines, OneIsSharedAndAnotherCanStandInForAll)
{
    const auto get = [](int type, int safety) {
        return ZelRef<Engine>::Take(Engine::GetEngine(Engine::ZelEngineType(type), Engine::ZelEngineSafety(safety)));
    };
    const auto shared = get(0, 0), own = get(0, 1);
    EXPECT_EQ(get(0, 0).Get(), shared.Get());
    EXPECT_NE(own.Get(), shared.Get());
    EXPECT_FALSE(get(1, 0));
    EXPECT_FALSE(get(0, 2));
    Engine::SetHRVEngine(own.Get());
    EXPECT_EQ(get(0, 0).Get(), own.Get());
    EXPECT_EQ(get(1, 1).Get(), own.Get());
    Engine::ResetHRVEngine();
    EXPECT_EQ(get(0, 0).Get(), shared.Get());
}

TEST(UVQuality, StepsWithinItsBounds)
{
    for (const auto& [result, expected] : {std::pair(S_OK, 2), std::pair(S_OK, 1), std::pair(E_FAIL, 1)}) {
        EXPECT_EQ(ZelVizIncreaseUVQuality(), result);
        EXPECT_EQ(ZelVizGetUVQuality(), expected);
    }
    ZelVizSetUVQuality(32);
    EXPECT_EQ(ZelVizDecreaseUVQuality(), E_FAIL);
    for (const float bad : {0.f, -1.f, std::nanf(""), std::numeric_limits<float>::infinity()}) ZelVizSetUVQuality(bad);
    EXPECT_EQ(ZelVizGetUVQuality(), 32);
    ZelVizSetUVQuality(4);
}
}
