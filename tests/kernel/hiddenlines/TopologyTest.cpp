// The topology of solids: bodies of faces, edges and points that know each other.
#include "kernel/hiddenlines/ZelConnectivityMatrix.h"
#include "kernel/hiddenlines/ZelVisHLR3DGPCountRender.h"
#include "kernel/hiddenlines/ZelVisHLRRender.h"
#include "kernel/hiddenlines/ZelVisHLRSortAndMergeRender.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DBagRepWithToleranceScale.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DCylinderRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/supports/ZelSupport.h"

#include <gtest/gtest.h>

namespace {
const float cube[] = {-1, -1, -1, 1, -1, -1, 1, 1, -1, -1, 1, -1, -1, -1, 1, 1, -1, 1, 1, 1, 1, -1, 1, 1};
const int sides[6][4] = {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {2, 3, 7, 6}, {0, 4, 7, 3}, {1, 2, 6, 5}};

Zel3DFaceGP* MakeFace(const float* vertices, int count, std::vector<int> corners)
{
    for (int& corner : corners) corner *= 3;
    return new Zel3DFaceGP(vertices, 3 * count, vertices, 3 * count, corners.data(), int(corners.size()) / 3, nullptr,
                           0, nullptr, nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr);
}

class Topology : public testing::Test {
protected:
    ZelVisHLRBody& Build(ZelRep& rep, int edgeMode = ZelVisHLRRender::FaceBorders)
    {
        render.DestroyBodies();
        render.SetEdgeMode(edgeMode);
        list<ZelRep> reps;
        reps.Append(&rep);
        render.Draw(reps);
        return *(*render.GetVisHLRBodies())[0];
    }
    void AddSides(ZelSurfacicRep& rep)
    {
        for (const auto& s : sides)
            rep.AddGeomFace(MakeFace(cube, 8, {s[0], s[1], s[2], s[0], s[2], s[3]}), new ZelGraphicAttributeSet);
        rep.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 2, 0));
    }

    ZelSupport support{100, 100, reinterpret_cast<void*>(-1)}; // no display
    ZelVisHLRRender render{support};
};

TEST_F(Topology, FacesOfASolidShareTheirBorders)
{
    ZelSurfacicRep box;
    AddSides(box);
    for (const bool isStripped : {false, true}) {
        box.SetEditMode(!isStripped); // with one vertex buffer
        ZelVisHLRBody& body = Build(box);
        EXPECT_EQ(body.GetPoints()->Count(), 8);
        EXPECT_EQ(body.GetTesselEdges()->Count(), 18) << "with a diagonal in each side";
        EXPECT_EQ(body.GetEdges()->Count(), 12);
        ASSERT_EQ(body.GetFaces()->Count(), 6);
        for (int i = 0; i < 6; ++i) {
            ZelVisHLRFace& face = *(*body.GetFaces())[i];
            EXPECT_EQ(face.GetEdges()->Count(), 4);
            EXPECT_EQ(face.GetTesselEdges()->Count(), 5);
            const ZelVisHLRTriangle& triangle = *(*face.GetTriangles())[0];
            const ZelMathPointf& corner = *triangle.GetTesselEdge1()->GetPoint1();
            EXPECT_NEAR(*triangle.GetNormal() * (corner - ZelMathPointf(0, 0, 0)), 1, 1e-6f) << "outwards";
        }
        for (int i = 0; i < 18; ++i) EXPECT_EQ((*body.GetTesselEdges())[i]->GetTriangles()->Count(), 2);
    }
}

TEST_F(Topology, BodiesStandWhereTheirRepsAre)
{
    ZelSurfacicRep box;
    AddSides(box);
    Zel3DBagRep outer, inner;
    outer.SetMatrix(Zel4x4Matrix(ZelMathVectorf(10, 0, 0)));
    inner.SetMatrix(Zel4x4Matrix(ZelMathVectorf(0, 5, 0)));
    inner.AddChild(box);
    outer.AddChild(inner);
    outer.AddChild(box);
    Build(outer);
    ASSERT_EQ(render.GetVisHLRBodies()->Count(), 2);
    for (int i = 0; i < 2; ++i) {
        ZelVisHLRBody& body = *(*render.GetVisHLRBodies())[i];
        const ZelMathPointf& first = *(*body.GetPoints())[0];
        EXPECT_EQ(first.x, 9);
        EXPECT_EQ(body.GetBoundingSphere()->center.y, first.y + 1);
    }
}

TEST_F(Topology, SolidsKeepTheEdgesThatTheyAreDrawnWith)
{
    ZelSurfacicRep box;
    AddSides(box);
    const int border[] = {0, 3, 6, 9, 0}; // around the side at z = -1
    box.AddGeomEdge(new Zel3DEdgeGP(box.GeomFace(0), nullptr, border, 5));
    ZelVisHLRBody& body = Build(box, ZelVisHLRRender::OwnEdges);
    EXPECT_EQ(body.GetEdges()->Count(), 9) << "four sides in one";
    EXPECT_EQ((*body.GetEdges())[0]->GetTesselEdges()->Count(), 4);
    EXPECT_TRUE((*body.GetEdges())[0]->IsGeometryEdge());
    EXPECT_EQ((*body.GetFaces())[5]->GetEdges()->Count(), 1) << "the last face is drawn first";
}

// A fan of three squares about one line, as the pages of a book; then a fourth.
TEST_F(Topology, AtMostTwoTrianglesMeetAtATesselEdge)
{
    const float pages[] = {0, 0, 0, 0, 0, 1, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0};
    ZelSurfacicRep book;
    for (int page = 2; page < 6; ++page) book.AddGeomFace(MakeFace(pages, 6, {0, 1, page}), new ZelGraphicAttributeSet);
    book.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 2, 0));
    ZelVisHLRBody& body = Build(book);
    EXPECT_EQ(body.GetFaces()->Count(), 4);
    int triangles = 0;
    for (int i = 0; i < body.GetTesselEdges()->Count(); ++i) {
        ZelVisHLRTesselEdge& edge = *(*body.GetTesselEdges())[i];
        EXPECT_LE(edge.GetTriangles()->Count(), 2);
        triangles += edge.GetTriangles()->Count();
    }
    EXPECT_EQ(triangles, 4 * 3);
}

TEST_F(Topology, CylindersHaveCapsAndTwoHalves)
{
    Zel3DCylinderRep tube({0, 0, 0}, {0, 0, 4}, 1, nullptr); // 16 facets
    ZelVisHLRBody& body = Build(tube);
    EXPECT_EQ(body.GetPoints()->Count(), 32);
    ASSERT_EQ(body.GetFaces()->Count(), 4);
    const int triangles[] = {14, 14, 16, 16};
    for (int i = 0; i < 4; ++i) EXPECT_EQ((*body.GetFaces())[i]->GetTriangles()->Count(), triangles[i]) << i;
    EXPECT_EQ(Build(tube, ZelVisHLRRender::JoinedBorders).GetPoints()->Count(), 32);
}

TEST_F(Topology, LinesAreEdgesWhateverTheirLength)
{
    const float points[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 0, 0};
    Zel3DCustomRep lines;
    lines.AddGP(new Zel3DLineGP(points, 3, 1, ZelLineClosed), {});
    lines.AddGP(MakeFace(points, 3, {0, 1, 2}), {});
    lines.AddGP(new Zel3DLineGP(points, 3, 1, ZelLineSegments), {}); // the last point has no partner
    lines.AddGP(new Zel3DLineGP(points, 1, 1, ZelLineOpen), {});
    lines.SetBoundingElement(Zel3DBoundingSphere(ZelMathPointf(0, 0, 0), 2, 0));
    ZelVisHLR3DGPCountRender count(support);
    count.Draw(lines);
    EXPECT_EQ(count.GetNumberOf3DGP(), 1);
    EXPECT_EQ(count.GetNumberOfLineicGP(), 3);

    ZelVisHLRBody& body = Build(lines);
    EXPECT_EQ(body.GetPoints()->Count(), 3);
    ASSERT_EQ(body.GetEdges()->Count(), 5) << "two lines and three borders";
    EXPECT_EQ((*body.GetEdges())[0]->GetTesselEdges()->Count(), 3);
    EXPECT_EQ((*body.GetFaces())[0]->GetTriangles()->Count(), 1);
}

TEST_F(Topology, ArcsAreAsFineAsTheBagAroundThemAsks)
{
    Zel3DArcCircleRep arc({0, 0, 0}, {0, 0, 1}, 5, {1, 0, 0}, 0, 3, 0);
    const int points = Build(arc).GetPoints()->Count();
    Zel3DBagRepWithToleranceScale bag;
    bag.SetToleranceScale(0.1f);
    bag.AddChild(arc);
    EXPECT_GT(Build(bag).GetPoints()->Count(), points);
}

TEST(SortAndMerge, EqualVerticesBecomeOne)
{
    const float vertices[] = {1, 2, 3, 0, 5, 5, 1, 2, 1, 1, 2, 3, -0.0f, 5, 5};
    std::vector<float> merged;
    std::vector<int> mapping;
    ZelVisHLRSortAndMergeRender::SortAndMerge(vertices, 15, 3, merged, mapping);
    EXPECT_EQ(merged, (std::vector<float>{0, 5, 5, 1, 2, 1, 1, 2, 3}));
    for (size_t i = 0; i < 15; ++i) EXPECT_EQ(merged[size_t(mapping[i])], vertices[i]);
}

TEST(ConnectivityMatrix, FindsAnEdgeByItsEndsInAnyOrder)
{
    ZelVisHLRTesselEdge first(nullptr, nullptr, 1), second(nullptr, nullptr, 2);
    ZelConnectivityMatrix matrix(6);
    matrix.AddCell(5, 2, &first);
    matrix.AddCell(2, 5, &second);
    matrix.AddCell(2, 6, &second); // there is no vertex 6
    EXPECT_EQ(matrix.IsInMatrix(2, 5), &first);
    EXPECT_EQ(matrix.IsInMatrix(5, 2), &first);
    EXPECT_EQ(matrix.IsInMatrix(2, 6), nullptr);
    EXPECT_EQ(matrix.IsInMatrix(-1, 2), nullptr);
}
}
