/*
 * Tests flat polygons made of shared vertices: splitting an outline into triangles, growing a
 * polygon triangle by triangle, and cutting it by a plane. Results are judged by number of
 * triangles and total area, which do not depend on the diagonals chosen. Corners are the same only
 * if they are the same object, so the tests pass one pointer wherever outlines meet.
 */
#include "kernel/clipping/ZelVisPolygon3DFromTriangle.h"

#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

namespace {
using Vertex = const ZelVisPolyhedronVertex;

// Corners named by letters on a grid of the plane, so that outlines can be written as words.
struct Polygon3DTest : testing::Test {
    // Holds the references that keep the raw pointers from At valid for the whole test; the vector
    // may grow, as the vertices themselves do not move.
    std::vector<ZelRef<ZelVisPolyhedronVertex>> vertices;

    Vertex* At(double x, double y)
    {
        vertices.push_back(ZelRef<ZelVisPolyhedronVertex>::Take(new ZelVisPolyhedronVertex({x, y, 5})));
        return vertices.back().Get();
    }
    // Half the length of the cross product is never negative, so triangles that overlap or are
    // turned over add to the sum instead of cancelling out.
    static double Area(const list<ZelVisTriangle3D>& triangles)
    {
        double area = 0;
        for (int i = 0; i < triangles.Count(); ++i) {
            const ZelMathPoint& a = triangles[i]->GetVertex(0)->point;
            area += ((triangles[i]->GetVertex(1)->point - a) ^ (triangles[i]->GetVertex(2)->point - a)).Norm() / 2;
        }
        return area;
    }
};

TEST_F(Polygon3DTest, TriangulatesWhatTheOutlineEncloses)
{
    Vertex* const grid[] = {At(0, 0), At(4, 0), At(8, 0), At(8, 4), At(8, 8), At(4, 8), At(0, 8), At(4, 4), At(3, 1)};
    // Corners that do not bend the outline count for nothing, and n that remain give n - 2
    // triangles. "acdhfg" keeps its six: 4 triangles over 64 - 16 = 48. In "abibceg" the spike
    // b-i-b encloses nothing and b lies on a side, which leaves the square.
    struct Case {
        const char* name;
        std::string outline; // a to i, places in the grid
        int triangles;
        double area;
    } const cases[] = {
        {"triangle", "ace", 1, 32},           {"square", "aceg", 2, 64},     {"corners on the sides", "abcdefg", 2, 64},
        {"a corner cut in", "acdhfg", 4, 48}, {"a spike", "abibceg", 2, 64}, {"repeated corners", "aacceeg", 2, 64},
        {"nothing but a line", "abcb", 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        std::vector<Vertex*> corners;
        for (char name : c.outline) corners.push_back(grid[name - 'a']);
        ZelVisPolygon3D polygon(corners.data(), int(corners.size()));
        list<ZelVisTriangle3D> triangles, again;
        EXPECT_EQ(polygon.GetTriangle3DList(triangles), S_OK);
        EXPECT_EQ(triangles.Count(), c.triangles);
        EXPECT_DOUBLE_EQ(Area(triangles), c.area);
        // The line yields no triangles, so there is no first one to compare. For the others a
        // second request must return the same triangle object, not a fresh copy.
        if (!c.triangles) continue;
        polygon.GetTriangle3DList(again);
        EXPECT_EQ(again[0], triangles[0]);
    }
    ZelVisPolygon3D empty(nullptr, 4);
    list<ZelVisTriangle3D> none;
    EXPECT_EQ(empty.GetTriangle3DList(none), E_FAIL);
}

TEST_F(Polygon3DTest, TriangulatesRandomStars)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> radius(10, 100);
    for (int run = 0; run < 50; ++run) {
        const int count = 4 + run;
        std::vector<Vertex*> corners;
        for (int i = 0; i < count; ++i) {
            // The angle rises in equal steps of at most a quarter turn, so the outline goes once
            // round the origin and cannot cross itself, whatever the radii.
            const double r = radius(random), angle = Zel2PI * i / count;
            corners.push_back(At(r * std::cos(angle), r * std::sin(angle)));
        }
        double area = 0;
        for (int i = 0; i < count; ++i) {
            const ZelMathPoint &a = corners[i]->point, &b = corners[(i + 1) % count]->point;
            // The shoelace sum is positive because the corners run counterclockwise; it gives the
            // area without using the triangulation.
            area += (a.x * b.y - a.y * b.x) / 2;
        }
        ZelVisPolygon3D polygon(corners.data(), count);
        list<ZelVisTriangle3D> triangles;
        polygon.GetTriangle3DList(triangles);
        EXPECT_EQ(triangles.Count(), count - 2) << "run " << run;
        EXPECT_NEAR(Area(triangles), area, 1e-9 * area) << "run " << run;
    }
}

TEST_F(Polygon3DTest, GrowsFromTrianglesAndForgetsClosedInCorners)
{
    Vertex *centre = At(1, 1), *rim[] = {At(9, 0), At(0, 9), At(-9, 0), At(0, -9)};
    ZelVisPolygon3DFromTriangle polygon;
    int added = 0;
    for (int i = 0; i < 4; ++i) {
        ZelVisTriangle3D triangle(centre, rim[i], rim[(i + 1) % 4]);
        triangle.SetFullNormal({0, 0, i + 2.}); // squares 4, 9, 16, 25: the third is good enough
        polygon.AddTriangle(&triangle, added);
        EXPECT_EQ(added, 1);
    }
    // This one shares the corner rim[0] with the polygon but no edge, so it is not added.
    ZelVisTriangle3D apart(At(50, 50), At(60, 50), rim[0]);
    polygon.AddTriangle(&apart, added);
    EXPECT_EQ(added, 0);

    list<ZelVisTriangle3D> triangles;
    polygon.GetTriangle3DList(triangles);
    // Once the fourth triangle closes the ring the centre is no longer on the outline. The four
    // rim corners remain: two triangles, 18 * 18 / 2 = 162.
    EXPECT_EQ(triangles.Count(), 2);
    EXPECT_DOUBLE_EQ(Area(triangles), 162);
    // The third normal is kept although the fourth is longer.
    EXPECT_EQ(triangles[0]->GetFullNormal().z, 4);
}

TEST_F(Polygon3DTest, PolygonsWithACommonEdgeShareItsCut)
{
    ZelMathPlane plane({3, 0, 0}, {1, 0, 0}); // keeps x below 3
    Vertex *a = At(0, 0), *b = At(9, 0), *c = At(9, 9), *d = At(0, 9), *e = At(0, -9), *f = At(9, -9);
    list<Vertex> cuts;
    Vertex* met[2][2];
    double areas = 0;
    int side = 0;
    // Two squares of side 9 above and below the edge from a to b, which they run through in
    // opposite directions. Each keeps a strip of 3 by 9, together 54.
    for (const auto& outline : {std::vector{b, c, d, a}, std::vector{a, e, f, b}}) {
        ZelVisTriangle3D first(outline[0], outline[1], outline[2]), second(outline[0], outline[2], outline[3]);
        ZelVisPolygon3DFromTriangle polygon;
        int added = 0, status = 0;
        polygon.AddTriangle(&first, added);
        polygon.AddTriangle(&second, added);
        // The list of cuts is carried from one polygon to the next; that is how the second finds
        // the point already made on the common edge.
        polygon.CutAccordingToPlane(plane, 1, 0, 0, -3, cuts, status, met[side++]);
        EXPECT_EQ(status, 1);
        list<ZelVisTriangle3D> triangles;
        polygon.GetTriangle3DList(triangles);
        areas += Area(triangles);
    }
    EXPECT_DOUBLE_EQ(areas, 54);
    // A cut edge takes three entries. The edges at y = 9, 0 and -9 make 9; a second entry for the
    // common one would make 12.
    EXPECT_EQ(cuts.Count(), 9); // three edges
    EXPECT_TRUE(met[0][0] == met[1][0] || met[0][0] == met[1][1] || met[0][1] == met[1][0] || met[0][1] == met[1][1]);

    // A line open at both ends loses its far part only.
    ZelVisPolygon3DFromTriangle line;
    int index = 0, status = 0, count = 0;
    for (Vertex* vertex : {a, b, c}) line.AddPoint(vertex, index++);
    // The line from a to b is cut at x = 3, where the list already has a point, so the list does
    // not grow. The stretch from b to c lies wholly beyond the plane and goes.
    line.CutAsPolylineAccordingToPlane(plane, 1, 0, 0, -3, cuts, status, met[0]);
    Vertex** corners = nullptr;
    line.GetVertexTab(corners, count);
    ASSERT_EQ(count, 2);
    EXPECT_EQ(corners[0], a);
    EXPECT_EQ(corners[1]->point.x, 3);
    EXPECT_EQ(cuts.Count(), 9);
    // The list holds references to its vertices; they are given back after the last look at the
    // cut points.
    ZelVisReleaseAll(cuts);
}
}
