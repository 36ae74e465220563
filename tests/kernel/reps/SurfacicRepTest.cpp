#include "kernel/primitives/Zel3DEdgeGPWithCrvParams.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DPlanarFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelGeomGPSet.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelOutlineBuilder.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <random>

#include <gtest/gtest.h>

using namespace zel;

namespace {
using Attributes = ZelGraphicAttributeSet;

Attributes* Colored(unsigned int color)
{
    auto* set = new Attributes;
    set->SetColor(color);
    return set;
}

Attributes Transparent()
{
    Attributes set;
    set.SetTransparentMode(1);
    return set;
}

// A square in the plane of z, one unit wide, with a normal for each vertex or one for all.
struct Square {
    float vertices[12], normals[12], textures[12];
    int triangles[6] = {0, 3, 6, 0, 6, 9};
    Square(float x, float y, float z)
    {
        const float corners[4][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
        for (int i = 0; i < 4; ++i) {
            const float point[] = {x + corners[i][0], y + corners[i][1], z}, normal[] = {0, 0, 1};
            std::copy_n(point, 3, vertices + 3 * i);
            std::copy_n(normal, 3, normals + 3 * i);
            std::copy_n(point, 3, textures + 3 * i);
        }
    }
    Zel3DFaceGP* Face(int mode = ZelCopyVertices | ZelCopyNormals | ZelCopyTextures) const
    {
        return new Zel3DFaceGP(vertices, 12, normals, 12, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                               textures, 3, char(mode), nullptr);
    }
    Zel3DFaceGP* PlanarFace() const
    {
        return new Zel3DPlanarFaceGP(vertices, 12, normals, triangles, 2, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                     nullptr, 0, ZelCopyVertices | ZelCopyNormals);
    }
};

Zel3DLineGP* Line()
{
    const float points[] = {0, 0, 0, 1, 0, 0};
    return new Zel3DLineGP(points, 2, 1, 0);
}

int EdgeAlong(Zel3DBoundingGP* first, Zel3DBoundingGP* second, ZelSurfacicRep& rep, std::vector<int> offsets)
{
    return rep.AddGeomEdge(new Zel3DEdgeGP(first, second, offsets.data(), int(offsets.size())));
}

TEST(SurfacicRep, StartsEmptyWithTheDefaultAttributesForEdges)
{
    ZelSurfacicRep rep;
    int lines = 7;
    EXPECT_EQ(rep.GetNumberOfGeomElements(), 0);
    EXPECT_EQ(rep.GeomIso(0, &lines), nullptr);
    EXPECT_EQ(lines, 0);
    EXPECT_EQ(rep.GetGeomElement(0), nullptr);
    EXPECT_EQ(rep.GetGPDimension(0), -1);
    EXPECT_EQ(rep.NumberOfLODs(), 0);
    EXPECT_EQ(rep.IsUVMeshToCompute(), 0);
    EXPECT_EQ(*rep.GeomEdgeAttributes(), Attributes());
    EXPECT_EQ(rep.SetEditMode(1), 0);
}

// What a refused call was given is given back: leaks and double releases show under the sanitizers.
TEST(SurfacicRep, RefusesWhatIsIncomplete)
{
    ZelSurfacicRep rep;
    const Square square(0, 0, 0);
    EXPECT_EQ(rep.AddGeomFace(nullptr, Colored(3)), E_FAIL);
    EXPECT_EQ(rep.AddGeomFace(square.Face(), nullptr), E_FAIL);
    EXPECT_EQ(rep.AddGeomEdge(nullptr), E_FAIL);
    EXPECT_EQ(rep.AddLOD(nullptr, Colored(3), 1), E_FAIL);
    EXPECT_EQ(rep.AddLOD(square.Face(), nullptr, 1), E_FAIL);
    EXPECT_EQ(rep.AddLOD(square.Face(), Colored(3), -0.1f), E_FAIL);

    auto** lines = static_cast<Zel3DLineGP**>(std::malloc(3 * sizeof(Zel3DLineGP*)));
    lines[0] = Line(), lines[1] = nullptr, lines[2] = Line();
    EXPECT_EQ(rep.AddGeomIso(lines, Colored(3), 3), E_FAIL);
    EXPECT_EQ(rep.AddGeomIso(nullptr, Colored(3), 1), E_FAIL);

    const std::unique_ptr<Attributes> kept(Colored(3)); // this operation takes nothing when it refuses
    EXPECT_EQ(rep.AddGeomElt(ZelGeomCurves, nullptr, kept.get()), E_FAIL);
    auto curve = ZelRef<Zel3DLineGP>::Take(Line());
    EXPECT_EQ(rep.ReplaceGeomElt(ZelGeomCurves, curve.Get(), 0), E_FAIL);
    EXPECT_EQ(rep.GetNumberOfGeomElements() + rep.GeomNumberOfIsos() + rep.NumberOfLODs(), 0);
}

TEST(SurfacicRep, NumbersFacesThenEdgesThenElementsByType)
{
    ZelSurfacicRep rep;
    const Square square(0, 0, 0);
    for (int i = 0; i < 2; ++i) rep.AddGeomFace(square.Face(), Colored(unsigned(i)));
    EdgeAlong(rep.GeomFace(0), rep.GeomFace(1), rep, {3, 6});
    for (const ZelGeomType type : {ZelGeomCurves, ZelGeomPoints, ZelGeomMarkers, ZelGeomOthers, ZelGeomCurves})
        EXPECT_EQ(rep.AddGeomElt(type, Line(), Colored(10 + type)), S_OK);

    std::vector<int> types, dimensions;
    for (const ZelGeomGPSet* set = rep.GetGeomGPSet(); set; set = set->GetNext()) types.push_back(set->GetType());
    EXPECT_EQ(types, std::vector<int>({3, 6, 8, 9}));
    ASSERT_EQ(rep.GetNumberOfGeomElements(), 8);
    for (int i = 0; i <= 8; ++i) dimensions.push_back(rep.GetGPDimension(i));
    EXPECT_EQ(dimensions, std::vector<int>({2, 2, 1, 0, 0, 1, 1, 2, -1}));
    for (int i = 0; i < 8; ++i) EXPECT_EQ(rep.GetGeomIndex(rep.GetGeomElement(i)), i);
    EXPECT_EQ(rep.GetGeomElement(6), rep.GeomElt(ZelGeomCurves, 1));
    EXPECT_EQ(rep.GetGeomIndex(rep.LODFace(0)), -1);

    auto replacement = ZelRef<Zel3DLineGP>::Take(Line());
    replacement->AddRef();
    rep.SetGeomElement(6, replacement.Get());
    EXPECT_EQ(rep.GeomElt(ZelGeomCurves, 1), replacement.Get());
    rep.SetGeomElement(8, nullptr);
    rep.SetGeomElement(-1, nullptr);
}

TEST(SurfacicRep, KeepsAttributesForEachElementOrForAllOfAType)
{
    ZelSurfacicRep rep;
    Attributes* first = Colored(1);
    rep.AddGeomElt(ZelGeomPoints, Line(), first);
    Attributes* shared = Colored(2);
    rep.AddGeomElt(ZelGeomPoints, Line(), shared);
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomPoints), shared);
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomPoints, 0), shared);
    EXPECT_EQ(rep.GetGeomGPSet()->SetGAS(shared), S_OK); // the one that it has

    Attributes* own = Colored(3);
    rep.AddGeomElt(ZelGeomCurves, Line(), own);
    rep.AddGeomElt(ZelGeomCurves, Line(), nullptr);
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomCurves), nullptr);
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomCurves, 0), own);
    EXPECT_EQ(rep.SetGeomEltAttribut(ZelGeomCurves, Transparent()), E_FAIL);
    EXPECT_EQ(rep.SetGeomEltAttribut(ZelGeomCurves, 1, Transparent()), E_FAIL);
    EXPECT_EQ(rep.SetGraphicAttribut(2, Transparent()), S_OK);
    EXPECT_EQ(*own, Transparent());
}

TEST(SurfacicRep, MeasuresItselfUntilItIsGivenBounds)
{
    const auto covers = [](ZelSurfacicRep& rep, float x) {
        const Zel3DBoundingSphere& sphere = rep.GetBoundingElement();
        return sphere.IsFinite() && ZelMathVectorf(sphere.center, ZelMathPointf(x, 0.5f, 0)).Norm() <= sphere.radius;
    };
    ZelSurfacicRep rep;
    EXPECT_EQ(rep.GetBoundingElement().GetState(), ZelBoundingElement::Empty);
    rep.AddGeomFace(Square(0, 0, 0).Face(), new Attributes);
    EXPECT_TRUE(covers(rep, 0) && !covers(rep, 20));
    const float points[] = {20, 0, 0, 20, 1, 0};
    rep.AddGeomElt(ZelGeomCurves, new Zel3DLineGP(points, 2, 1, 0), new Attributes);
    EXPECT_TRUE(covers(rep, 0) && covers(rep, 20));

    rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(100, 0, 0), 2, 0));
    rep.AddGeomFace(Square(5, 0, 0).Face(), new Attributes);
    rep.SetShowMode(0, 0); // computes all bounds anew
    EXPECT_EQ(rep.GetBoundingElement().center.x, 100);
}

TEST(SurfacicRep, HasItsBoundsInBagsHoweverTheseAreAsked)
{
    const auto isMeasured = [](auto ask) {
        ZelSurfacicRep rep;
        rep.AddGeomFace(Square(0, 0, 0).Face(), new Attributes);
        Zel3DBagRep bag;
        bag.AddChild(rep);
        return ask(bag).IsFinite() && bag.GetBoundingElement().IsFinite();
    };
    int hidden = 0;
    EXPECT_TRUE(isMeasured([](Zel3DBagRep& bag) { return bag.GetShowBoundingElement(); }));
    EXPECT_TRUE(isMeasured([&](Zel3DBagRep& bag) { return bag.GetNoshowBoundingElement(hidden); }));
}

// Parts of applications get at the sphere that they fill by asking for it.
TEST(SurfacicRep, MayAskForItsBoundsWhileItComputesThem)
{
    struct Ball : ZelSurfacicRep {
        void ComputeBoundingElement(int) override { GetShowBoundingElement() = Zel3DBoundingSphere({5, 0, 0}, 2, 0); }
    } ball;
    Zel3DBagRep bag;
    bag.AddChild(ball);
    EXPECT_EQ(bag.GetBoundingElement().center.x, 5);
    ball.SetInvalid();
    EXPECT_EQ(bag.GetShowBoundingElement().center.x, 5);
}

TEST(SurfacicRep, LiesTightlyInItsBounds)
{
    ZelSurfacicRep block;
    block.AddGeomFace(Square(1000, 0, 0).Face(), new Attributes);
    block.AddGeomFace(new Zel3DFaceGP(nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                      nullptr, 0, ZelCopyVertices, nullptr),
                      new Attributes);
    EXPECT_LT(block.GetBoundingElement().radius, 1) << "an empty face lies nowhere";

    ZelSurfacicRep ring;
    constexpr int sides = 48;
    for (int i = 0; i < sides; ++i) { // a stray point beside each
        const float from = float(Zel2PI) * float(i) / sides, to = float(Zel2PI) * float(i + 1) / sides;
        const float points[] = {std::cos(from), std::sin(from), 0, std::cos(to), std::sin(to), 0,
                                std::cos(from), std::sin(from), 1, 100,          100,          100};
        const int triangle[] = {0, 3, 6};
        ring.AddGeomFace(new Zel3DFaceGP(points, 12, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                                         nullptr, 0, ZelCopyVertices, nullptr),
                         new Attributes);
    }
    const Zel3DBoundingSphere& bounds = ring.GetBoundingElement();
    EXPECT_LT(bounds.center.DistanceTo(ZelMathPointf(0, 0, 0.5f)), 1e-3);
    EXPECT_NEAR(bounds.radius, std::sqrt(1.25f), 0.06);
}

TEST(SurfacicRep, LevelsOfDetailKeepTheirOrder)
{
    ZelSurfacicRep rep;
    const Square square(0, 0, 0);
    for (const float sag : {0.3f, 0.1f, 0.2f}) EXPECT_EQ(rep.AddLOD(square.Face(), Colored(1), sag), S_OK);
    EXPECT_EQ(std::vector({rep.LODSag(0), rep.LODSag(1), rep.LODSag(2)}), std::vector({0.3f, 0.1f, 0.2f}));
    Attributes set;
    EXPECT_EQ(rep.GetLODFaceAttribut(3, set), E_FAIL);
    auto held = ZelRef<Zel3DFaceGP>::Share(rep.LODFace(0)); // a level may outlive its rep
    rep.CleanLODs();
    EXPECT_EQ(rep.NumberOfLODs(), 0);
    EXPECT_NE(held->GetVertexBuffer(), nullptr);
}

TEST(SurfacicRep, ForgetsWithoutReleasingWhatItsCallerHasTakenOver)
{
    ZelSurfacicRep rep;
    const Square square(0, 0, 0);
    auto face = ZelRef<Zel3DFaceGP>::Take(square.Face());
    const std::unique_ptr<Attributes> set(Colored(1));
    const std::unique_ptr<ZelGeomGPSet> sets(ZelGeomGPSet::Allocate(1, ZelGeomPoints));
    rep.AddGeomFace(face.Get(), set.get());
    rep.SetGeomGPSet(sets.get());
    rep.EmptyInit();
    EXPECT_EQ(rep.GetNumberOfGeomElements(), 0);
}

// --- Sets of primitives ---

TEST(GeomGPSets, ChangeTheirClassInTheirPlace)
{
    ZelSurfacicRep rep;
    for (const ZelGeomType type : {ZelGeomBorderEdges, ZelGeomInnerEdges, ZelGeomSmoothEdges})
        rep.AddGeomElt(type, Line(), Colored(type));
    ZelGeomGPSet* first = rep.GetGeomGPSet();
    Zel3DLineGP* line = static_cast<Zel3DLineGP*>(first->GetNext()->GetGP(0));

    auto* colored = new ZelGeomGPSetWithNotStreamedGAS(static_cast<ZelGeomGPSetWithoutGAS&>(*first->GetNext()), first);
    Attributes computed = Transparent();
    EXPECT_EQ(colored->SetGAS(0, &computed), S_OK);
    computed = Attributes();
    EXPECT_EQ(colored->Reallocate(2), S_OK);
    EXPECT_EQ(std::vector({*colored->GetGAS(0), *colored->GetGAS(1)}), std::vector({Transparent(), Attributes()}));
    EXPECT_EQ(first->GetNext(), colored);
    EXPECT_EQ(colored->GetNext()->GetType(), ZelGeomSmoothEdges);
    EXPECT_EQ(colored->GetGAS()->GetColor(), 1); // what the rep answers with
    EXPECT_EQ(rep.GeomEltAttribut(ZelGeomInnerEdges, 0), colored->GetGAS());

    const auto* plain = new ZelGeomGPSetWithoutGAS(*colored, first);
    EXPECT_EQ(first->GetNext(), plain);
    EXPECT_EQ(plain->GetGP(0), line);
    EXPECT_EQ(plain->GetGAS()->GetColor(), 1);
    EXPECT_EQ(plain->GetCount(), 2);
    EXPECT_EQ(first->GetNext()->Reallocate(1), E_FAIL);
}

// --- Edit form and stripped form ---

// All that a frame would show of a rep, whatever buffers it lies in.
using Corner = std::array<float, 9>; // position, normal, texture
struct Shape {
    std::vector<std::vector<Corner>> faces;
    std::vector<std::vector<float>> edges;
    bool operator==(const Shape&) const = default;
};

std::vector<Corner> CornersOf(Zel3DFaceGP& face)
{
    std::vector<Corner> corners;
    ZelVizVertexBuffer* buffer = face.GetVertexBuffer();
    const float* normal = face.GetVizFace()->GetNormal();
    face.GetVizFace()->ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
        for (const unsigned offset : {a, b, c}) {
            EXPECT_LT(offset, 3 * buffer->GetNumberOfVertices());
            Corner corner{};
            std::copy_n(buffer->GetVertices() + offset, 3, corner.begin());
            EXPECT_TRUE(normal || offset < 3 * buffer->GetNumberOfNormals());
            std::copy_n(normal ? normal : buffer->GetNormals() + offset, 3, corner.begin() + 3);
            if (!normal) std::copy_n(buffer->GetTextures() + offset, 3, corner.begin() + 6);
            corners.push_back(corner);
        }
    });
    return corners;
}

Shape ShapeOf(ZelSurfacicRep& rep)
{
    Shape shape;
    for (int i = 0; i < rep.GeomNumberOfFaces(); ++i) shape.faces.push_back(CornersOf(*rep.GeomFace(i)));
    for (int i = 0; i < rep.NumberOfLODs(); ++i) shape.faces.push_back(CornersOf(*rep.LODFace(i)));
    for (int i = rep.GeomNumberOfFaces(); i < rep.GetNumberOfGeomElements(); ++i) {
        const auto* edge = static_cast<Zel3DEdgeGP*>(rep.GetGeomElement(i));
        const float* vertices = edge->GetFirstFace()->GetVertexBuffer()->GetVertices();
        const IndexList indices = edge->GetVizEdge()->GetIndices();
        std::vector<float>& points = shape.edges.emplace_back();
        for (unsigned int p = 0; p < indices.count; ++p)
            points.insert(points.end(), vertices + indices.Offset(p), vertices + indices.Offset(p) + 3);
    }
    return shape;
}

// A grid of patches that meet in their border vertices: triangles, strips and fans, some planar, with edges between
// neighbours, and a coarse level of detail.
void BuildGrid(ZelSurfacicRep& rep, int size, unsigned int seed)
{
    std::mt19937 random(seed);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const Square square(float(x), float(y), 0);
            if (random() % 3 == 0) {
                rep.AddGeomFace(square.PlanarFace(), Colored(1));
                continue;
            }
            const int strip[] = {0, 3, 9, 6}, fan[] = {0, 3, 6, 9}, length[] = {4};
            const bool isFan = random() % 2;
            rep.AddGeomFace(new Zel3DFaceGP(square.vertices, 12, square.normals, 12, nullptr, 0, strip, !isFan, length,
                                            fan, isFan, length, square.textures, 3, 0x15, nullptr),
                            Colored(2));
        }
    const Square coarse(0, 0, 0.5f);
    rep.AddLOD(coarse.Face(), Colored(3), 0.5f);
    for (int i = 1; i < rep.GeomNumberOfFaces(); ++i) EdgeAlong(rep.GeomFace(i), rep.GeomFace(i - 1), rep, {0, 9});
    const int offsets[] = {0, 3, 6};
    const float parameters[] = {0, 0.5f, 1};
    rep.AddGeomElt(ZelGeomBorderEdges, new Zel3DEdgeGPWithCrvParams(rep.GeomFace(0), nullptr, offsets, 3, parameters),
                   nullptr);
}

TEST(SurfacicRep, ShowsTheSameInBothForms)
{
    for (unsigned int seed = 0; seed < 8; ++seed) {
        ZelSurfacicRep rep;
        BuildGrid(rep, 7, seed);
        const Shape shape = ShapeOf(rep);
        const auto former = ZelRef<Zel3DFaceGP>::Share(rep.GeomFace(3)); // as a running frame holds it
        const auto formerCorners = CornersOf(*former);

        EXPECT_EQ(rep.SetEditMode(0), S_OK);
        ASSERT_NE(rep.GetVertexBuffer(), nullptr);
        EXPECT_EQ(ShapeOf(rep), shape);
        EXPECT_EQ(CornersOf(*former), formerCorners);
        EXPECT_LE(rep.GetNumberOfVertices(), 3 * (64 + 4 + 4 * 16)); // a grid of 8 x 8 points, some twice
        for (int i = 0; i < rep.GeomNumberOfFaces(); ++i)
            EXPECT_EQ(rep.GeomFace(i)->GetVertexBuffer(), rep.GetVertexBuffer());
        float* curve = nullptr;
        static_cast<Zel3DEdgeGP*>(rep.GeomElt(ZelGeomBorderEdges, 0))->GetCrvParams(&curve);
        ASSERT_NE(curve, nullptr);
        EXPECT_EQ(curve[1], 0.5f);

        const auto stripped = ZelRef<Zel3DFaceGP>::Share(rep.GeomFace(3));
        EXPECT_EQ(rep.SetEditMode(1), S_OK);
        EXPECT_EQ(CornersOf(*stripped), formerCorners);
        EXPECT_EQ(rep.GetVertexBuffer(), nullptr);
        EXPECT_EQ(ShapeOf(rep), shape);
        EXPECT_EQ(rep.GeomFace(0)->GetVertexBuffer()->GetNumberOfVertices(), 4u);
        EXPECT_EQ(rep.SetEditMode(0), S_OK);
        EXPECT_EQ(ShapeOf(rep), shape);
    }
}

TEST(SurfacicRep, AFaceOfItsOwnBringsTheRepBackToEditForm)
{
    ZelSurfacicRep rep;
    BuildGrid(rep, 3, 1);
    rep.SetEditMode(0);
    const auto selected = ZelRef<Zel3DFaceGP>::Share(rep.GeomFace(0));
    const Zel3DFaceGP* const face = rep.GeomFace(1);
    const Zel3DEdgeGP* const edge = rep.GeomEdge(0);
    const Square square(5, 5, 5);
    rep.AddGeomFace(square.Face(), Colored(1));
    EXPECT_EQ(rep.GetVertexBuffer(), nullptr);
    EXPECT_EQ(rep.GeomFace(1), face) << "callers go on with what they have asked for";
    ASSERT_EQ(rep.GeomEdge(0), edge);
    EXPECT_EQ(edge->GetFirstFace(), face);
    EXPECT_EQ(edge->GetSecondFace(), rep.GeomFace(0));
    const Shape shape = ShapeOf(rep);
    rep.AddGeomFace(rep.GeomFace(0), Colored(2)); // twice in the rep, but still one face
    rep.GeomFace(0)->AddRef();
    EXPECT_EQ(rep.SetEditMode(0), S_OK);
    EXPECT_EQ(rep.SetEditMode(1), S_OK);
    EXPECT_EQ(ShapeOf(rep).edges, shape.edges);
}

TEST(SurfacicRep, FacesWhoseVerticesFoundNoMemoryStayAlone)
{
    ZelSurfacicRep rep;
    const Square square(0, 0, 0);
    rep.AddGeomFace(square.Face(), Colored(1));
    rep.AddGeomFace(new Zel3DFaceGP(nullptr, 12, nullptr, 0, square.triangles, 2, nullptr, 0, nullptr, nullptr, 0,
                                    nullptr, nullptr, 0, ZelCopyVertices, nullptr),
                    Colored(1));
    EXPECT_LT(rep.SetEditMode(0), 0);
    EXPECT_EQ(rep.GetVertexBuffer(), nullptr);
}

TEST(SurfacicRep, GivesOneFaceArraysOfItsOwn)
{
    for (const bool stripped : {false, true}) {
        ZelSurfacicRep rep;
        BuildGrid(rep, 3, 2);
        const Shape shape = ShapeOf(rep);
        if (stripped) rep.StripGeometry();
        const auto former = ZelRef<Zel3DFaceGP>::Share(rep.GeomFace(4));
        Zel3DFaceGP* face = rep.ReallocateFace(4);
        ASSERT_NE(face, nullptr);
        EXPECT_EQ(rep.GeomFace(4), face);
        EXPECT_EQ(ShapeOf(rep), shape);
        EXPECT_EQ(face->GetVertexBuffer()->GetNumberOfVertices(), 4u);
        EXPECT_EQ(rep.GeomEdge(3)->GetFirstFace(), face);
        EXPECT_EQ(rep.GeomEdge(4)->GetSecondFace(), face);
        const Zel3DFaceGP* level = rep.ReallocateFace(9);
        EXPECT_EQ(rep.LODFace(0), level);
        EXPECT_EQ(rep.ReallocateFace(10), nullptr);
        rep.SetEditMode(stripped);
        EXPECT_EQ(ShapeOf(rep), shape);
    }
}

TEST(SurfacicRep, ComputesTextureCoordinatesFaceByFace)
{
    ZelSurfacicRep rep;
    BuildGrid(rep, 4, 3);
    rep.StripGeometry();
    ZelMappingOperator mapping;
    rep.UpdateTextureCoordinates(&mapping);
    EXPECT_NE(rep.GetVertexBuffer(), nullptr);
    rep.UpdateTextureCoordinates(nullptr);
}

TEST(SurfacicRep, MakesOneMeshOfAllFaces)
{
    struct Mesh {
        float *vertices, *normals, *textures;
        int *triangles, *strips, *stripSizes, *fans, *fanSizes;
        int vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
        explicit Mesh(ZelSurfacicRep& rep)
        {
            rep.GroupFaces(&vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                           &stripCount, &stripSizes, &fans, &fanCount, &fanSizes, &textures);
        }
        ~Mesh()
        {
            for (void* array : {(void*)vertices, (void*)normals, (void*)textures, (void*)triangles, (void*)strips,
                                (void*)stripSizes, (void*)fans, (void*)fanSizes})
                ::operator delete(array);
        }
    };
    ZelSurfacicRep rep;
    EXPECT_EQ(Mesh(rep).vertices, nullptr);

    const Square square(0, 0, 0);
    rep.AddGeomFace(square.Face(), Colored(1));
    {
        const Mesh one(rep);
        ASSERT_EQ(one.vertexFloats, 18);
        EXPECT_EQ(std::vector(one.triangles, one.triangles + 6), std::vector({0, 3, 6, 9, 12, 15}));
        EXPECT_TRUE(std::equal(one.textures, one.textures + 18, one.vertices));
    }
    const int strip[] = {0, 3, 9, 6, 0}, length[] = {5};
    rep.AddGeomFace(new Zel3DPlanarFaceGP(square.vertices, 12, square.normals, nullptr, 0, strip, 1, length, nullptr, 0,
                                          nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals),
                    Colored(1));
    const Mesh two(rep);
    ASSERT_EQ(two.vertexFloats, 18 + 15);
    EXPECT_EQ(two.textures, nullptr); // one face has none
    EXPECT_EQ(two.stripCount, 1);
    EXPECT_EQ(two.stripSizes[0], 5);
    EXPECT_EQ(two.strips[4], 30);
    EXPECT_EQ(std::vector(two.normals + 30, two.normals + 33), std::vector({0.0f, 0.0f, 1.0f}));

    Mesh untouched(rep); // all outputs but the texture coordinates must be there
    rep.GroupFaces(&untouched.vertices, nullptr, &untouched.normals, nullptr, &untouched.triangles, nullptr,
                   &untouched.strips, nullptr, &untouched.stripSizes, &untouched.fans, nullptr, &untouched.fanSizes,
                   nullptr);
    EXPECT_NE(untouched.vertices, nullptr);
}
}
