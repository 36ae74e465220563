/*
 * Tests the cells that clipping is computed on: vertices that remember their sections, tetrahedra
 * with neighbours and zones, prisms split into tetrahedra, and the generator that divides cells
 * and collapses edges. Cells are tied together by shared vertex objects and by the links that Join
 * makes, and cut points reach neighbours along these links. Dividing a mesh has a fixed order:
 * prepare all cells, cut each and make its children, link the children, and only then release the
 * parents. Sums of volumes and counts of neighbours show whether the cells still fill their space
 * without gaps.
 */
#include "kernel/clipping/ZelVisClipGeomTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPentahedron.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <gtest/gtest.h>

#include <random>

namespace {
using Vertex = const ZelVisPolyhedronVertex;
using VertexRef = ZelRef<ZelVisPolyhedronVertex>;
using CellRef = ZelRef<ZelVisTetrahedron>;

VertexRef makeVertex(double x, double y, double z) { return VertexRef::Take(new ZelVisPolyhedronVertex({x, y, z})); }

TEST(ZelVisPolyhedronVertex, KeepsSectionsAsASetInTheirOrder)
{
    const auto a = makeVertex(0, 0, 0), b = makeVertex(1, 0, 0), common = makeVertex(2, 0, 0);
    for (int section : {1, 2, 1}) a->AddGeomAndSectionNum(0, section);
    b->AddGeomAndSectionNum(0, 2);
    b->AddGeomAndSectionNum(3, 5);
    b->AddGeomAndSectionNum(16384, 65537); // wraps to (0, 1)
    // The vertex a holds (0, 1) and (0, 2); b holds (0, 2), (3, 5) and the wrapped (0, 1). The two
    // common pairs come back sorted, not in the order in which b got them.
    common->SetCommunGeomAndSectionNum(a.Get(), b.Get());

    ZelRawCollint geometries, sections;
    common->GetGeomAndSectionNum(geometries, sections);
    ASSERT_EQ(sections.Size(), 2);
    // ZelRawCollint counts from 1, so the two entries are at 1 and 2.
    EXPECT_EQ(sections[1], 1);
    EXPECT_EQ(sections[2], 2);

    // Adding another vertex forms the union: only (3, 5) is new to a, which makes three pairs.
    a->AddGeomAndSectionNum(b.Get());
    EXPECT_EQ(a->GetPairs().size(), 3u);
    // Three geometries against two sections do not form pairs. The call is refused and a keeps
    // what it had.
    geometries.Append(9);
    EXPECT_EQ(a->SetGeomAndSectionNum(geometries, sections), E_FAIL);
    EXPECT_TRUE(a->IsInsideSection(3, 5));
}

// Two cells on the common base v[0], v[1], v[2], with their tips at z = 9 and z = -9. The vertices
// must be declared before the cells, since members are initialised in that order.
struct TetrahedronTest : testing::Test {
    VertexRef v[5] = {makeVertex(0, 0, 0), makeVertex(9, 0, 0), makeVertex(0, 9, 0), makeVertex(0, 0, 9),
                      makeVertex(0, 0, -9)};
    CellRef cell = CellRef::Take(ZelVisTetrahedron::Create(v[0].Get(), v[1].Get(), v[2].Get(), v[3].Get()));
    CellRef below = CellRef::Take(ZelVisTetrahedron::Create(v[0].Get(), v[1].Get(), v[2].Get(), v[4].Get()));

    TetrahedronTest()
    {
        Vertex* face[] = {v[0].Get(), v[1].Get(), v[2].Get()};
        EXPECT_EQ(ZelVisTetrahedron::Join(cell.Get(), below.Get(), face), S_OK);
    }
};

TEST_F(TetrahedronTest, NamesItsFacesAndEdges)
{
    // The 7 is neither a result nor the -1 for failure, so a call that wrote nothing would be
    // noticed.
    int face = 7, edge = 7;
    EXPECT_EQ(cell->GetFaceNumFromVertices(v[3].Get(), v[0].Get(), v[1].Get(), face), S_OK);
    EXPECT_EQ(face, 2);
    EXPECT_EQ(cell->GetFaceNumFromVertices(v[4].Get(), v[0].Get(), v[1].Get(), face), E_FAIL);
    EXPECT_EQ(face, -1);
    Vertex *ends[] = {v[2].Get(), v[1].Get()}, *same[] = {v[1].Get(), v[1].Get()};
    // Edges count from 0 here, in the order 01, 02, 03, 12, 13, 23 of the corners, so the one
    // between corners 1 and 2 is number 3, whichever end is given first.
    EXPECT_EQ(cell->GetEdgeFromVertices(ends, edge), S_OK);
    EXPECT_EQ(edge, 3);
    EXPECT_EQ(cell->GetEdgeFromVertices(same, edge), E_FAIL);
    // A cell needs four different vertices; with one repeated, Create returns null.
    EXPECT_EQ(ZelVisTetrahedron::Create(v[0].Get(), v[1].Get(), v[2].Get(), v[1].Get()), nullptr);
}

TEST_F(TetrahedronTest, FlagsTheEdgesThatMayCollapse)
{
    // A flag of 0 marks the shortest edge. With the corner at x = 5 that is edge 0, against 9 for
    // the next; at x = 9 the three edges at the origin all measure 9 and the others about 12.7.
    // Valid cells get their flags too.
    struct Case {
        ZelMathPoint moved; // of the second corner
        int valid, flags[6];
    } const cases[] = {
        {{0.0001, 0, 0}, 0, {0, 1, 1, 1, 1, 1}},
        {{5, 0, 0}, 1, {0, 1, 1, 1, 1, 1}},
        {{9, 0, 0}, 1, {0, 0, 0, 1, 1, 1}}, // a tie
    };
    for (const Case& c : cases) {
        const auto moved = makeVertex(c.moved.x, c.moved.y, c.moved.z);
        const auto t = CellRef::Take(ZelVisTetrahedron::Create(v[0].Get(), moved.Get(), v[2].Get(), v[3].Get()));
        EXPECT_EQ(t->GetValidity(), c.valid);
        int flags[6];
        EXPECT_EQ(t->ComputeValidity(flags), c.valid);
        for (int e = 0; e < 6; ++e) EXPECT_EQ(flags[e], c.flags[e]) << c.moved.x << ", edge " << e;
        // Moving the corner back to (9, 0, 0) has to renew the stored validity, as the first case
        // was invalid until now.
        t->ReplacePoint(moved.Get(), v[1].Get());
        EXPECT_EQ(t->GetValidity(), ZelVisTetrahedron::Valid);
    }
}

TEST_F(TetrahedronTest, KeepsTheSectionsOfEachFace)
{
    Vertex* face[] = {v[0].Get(), v[1].Get(), v[3].Get()}; // number 2
    ZelRawCollint geometries, sections, none;
    // The pairs are (1, 11) twice and (2, 12). Unlike a vertex, a face keeps the repeated pair, as
    // the comparison below shows.
    for (int i : {1, 1, 2}) geometries.Append(i), sections.Append(i + 10);
    EXPECT_EQ(cell->SetGeomAndSectionNumToFaceAsDone(face, geometries, sections), E_FAIL); // no record yet

    cell->InitForFullZoneComputing();
    cell->AddGeomAndSectionNumToFace(3, 8, 9);
    EXPECT_EQ(cell->SetGeomAndSectionNumToFaceAsDone(face, geometries, sections), S_OK);
    ZelRawCollint g, s;
    cell->GetGeomAndSectionNumForFace(2, g, s);
    EXPECT_TRUE(g == geometries && s == sections);

    // Empty lists are accepted and clear face 2 alone: face 3 keeps its pair, and face 2 still
    // counts as done.
    EXPECT_EQ(cell->SetGeomAndSectionNumToFaceAsDone(face, none, none), S_OK);
    cell->GetGeomAndSectionNumForFace(2, g, s);
    EXPECT_EQ(g.Size(), 0);
    cell->GetGeomAndSectionNumForFace(3, g, s);
    EXPECT_EQ(g.Size(), 1);
    int state = 0;
    cell->GetGeomAndSectionNumToFaceAsDone(2, state);
    EXPECT_EQ(state, 1);
}

TEST_F(TetrahedronTest, NumbersZonesBeyondAByte)
{
    int zone = 0;
    // SetZoneNum keeps a signed byte, so 200 becomes 200 - 256 = -56, and a negative number counts
    // as undefined. AssignZone keeps the number whole.
    cell->SetZoneNum(200);
    cell->GetZoneNum(zone);
    EXPECT_EQ(zone, -56);
    EXPECT_FALSE(cell->IsZoneNumDefined());
    cell->AssignZone(200);
    cell->GetZoneNum(zone);
    EXPECT_EQ(zone, 200);
}

TEST_F(TetrahedronTest, IsCutByAPlane)
{
    // Here edges count from 1, in the order 01, 02, 03, 12, 13, 23, and 0 fills the unused places.
    // With two corners off, x + y is 9 at corners 1 and 2 and 0 at the others; the plane at 4
    // therefore crosses 01, 02, 13 and 23, which are 1, 2, 5 and 6. Touching without separating
    // corners is type 0.
    struct Case {
        const char* name;
        ZelMathPoint origin;
        ZelMathVector normal;
        int type, edges[4];
    } const cases[] = {
        {"missed", {0, 0, 20}, {0, 0, 1}, 0, {}},
        {"through a corner", {0, 0, 9}, {0, 0, 1}, 0, {}},
        {"through an edge", {0, 0, 0}, {1, 1, 0}, 0, {}},
        {"through a face", {0, 0, 0}, {0, 0, 1}, 0, {}},
        {"one corner off", {0, 0, 3}, {0, 0, 1}, 1, {3, 5, 6}},
        {"two corners off", {4, 0, 0}, {1, 1, 0}, 2, {1, 2, 5, 6}},
        {"a corner and two edges", {0, 0, 0}, {1, 1, -1}, 3, {5, 6}},
        {"an edge and another", {0, 0, 0}, {1, -1, 0}, 4, {4}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        // Both cells are prepared anew, so that no cut point of the previous case is left on an
        // edge.
        cell->InitForSubdivision();
        below->InitForSubdivision();
        const int section = int(&c - cases);
        ZelVisPolyhedronVertex* points[4];
        int edges[4], onPlane[3];
        EXPECT_EQ(cell->IntersectWithPlane(nullptr, {c.origin, c.normal}, 0, section, points, edges, onPlane), c.type);
        for (int i = 0; i < 4; ++i) {
            EXPECT_EQ(edges[i], c.edges[i]);
            EXPECT_EQ(points[i], edges[i] ? cell->GetCutVertex(edges[i]) : nullptr);
            // A returned point carries a reference for the caller. The cells hold their own, since
            // they are asked for the point again below.
            if (points[i]) points[i]->Release();
        }
        // Its neighbour has the same points on the edges that they share.
        for (int edge : {1, 2, 4}) EXPECT_EQ(cell->GetCutVertex(edge), below->GetCutVertex(edge));
    }
}

TEST(ZelVisPentahedron, FollowsAllImposedDiagonals)
{
    const VertexRef b1[] = {makeVertex(0, 0, 0), makeVertex(6, 0, 0), makeVertex(0, 6, 0)},
                    b2[] = {makeVertex(0, 0, 5), makeVertex(6, 0, 7), makeVertex(0, 6, 4)};
    Vertex *base1[] = {b1[0].Get(), b1[1].Get(), b1[2].Get()}, *base2[] = {b2[0].Get(), b2[1].Get(), b2[2].Get()};
    constexpr int sides[3][2] = {{0, 1}, {1, 2}, {0, 2}};

    // Each side face: free, or one of its diagonals.
    for (int code = 0; code < 27; ++code) {
        // The code is read as three digits to base 3, one per side: 0 leaves it free, 1 joins the
        // first corner below to the second above, 2 the second below to the first above.
        SCOPED_TRACE(code);
        const auto prism = ZelRef<ZelVisPentahedron>::Take(ZelVisPentahedron::Create(base1, base2));
        Vertex *a[3] = {}, *b[3] = {};
        HRESULT imposed[3];
        for (int k = 0, rest = code; k < 3; ++k, rest /= 3) {
            imposed[k] = rest % 3 ? S_OK : E_FAIL;
            if (rest % 3) a[k] = base1[sides[k][rest % 3 - 1]], b[k] = base2[sides[k][2 - rest % 3]];
        }
        ASSERT_EQ(prism->DivideInTetrahedronWithNeighboursInfo(imposed[0], imposed[1], imposed[2], a[0], b[0], a[1],
                                                               b[1], a[2], b[2]),
                  S_OK);

        int cells = 0, innerFaces = 0;
        double volume = 0;
        // The array has eight places and ends early with null when fewer are used; the bound is
        // tested first because a full one has no null at its end.
        for (; cells < 8 && prism->GetTetrahedra()[cells]; ++cells) {
            volume += prism->GetTetrahedra()[cells]->GetVolume();
            innerFaces += prism->GetTetrahedra()[cells]->GetNumberOfNeighbour();
        }
        // Code 22 has the digits 1, 1, 2 and joins 0 to 1, 1 to 2 and 2 to 0; code 17 runs the
        // other way round. No three tetrahedra fit such a ring of diagonals, so there is one cell
        // for each of the 2 + 6 outer triangles.
        const bool isCyclic = code == 1 + 3 + 18 || code == 2 + 6 + 9;
        EXPECT_EQ(cells, isCyclic ? 8 : 3);
        EXPECT_EQ(innerFaces, 4 * cells - 8); // two triangles on each side, one on each base
        // The base has the area 6 * 6 / 2 = 18, and the mean of the heights 5, 7 and 4 gives the
        // volume 96.
        EXPECT_NEAR(volume, 18 * (5 + 7 + 4) / 3., 1e-9);
        for (int k = 0; k < 3; ++k) {
            Vertex *q[4], *from = nullptr, *to = nullptr;
            prism->GetPointsFromFace(k + 1, q);
            EXPECT_EQ(prism->FaceSubdivision(q[0], q[1], q[2], q[3], from, to), S_OK);
            if (!a[k]) continue;
            // The diagonal may be reported from either end. A side left free only has to have one.
            EXPECT_TRUE((from == a[k] && to == b[k]) || (from == b[k] && to == a[k])) << "side " << k + 1;
        }
    }
}

TEST(TetrahedraGenerator, CutCellsStayConforming)
{
    list<ZelVisClippingGeom> geometries;
    geometries.Append(ZelVisClippingProfile::Create({}, {0, 0, 1}, 1));
    const float segment[] = {0, 0, 0, 9, 0, 0};
    static_cast<ZelVisClippingProfile*>(geometries[0])->SetPolygon(2, segment);
    ZelVisClipGeomTetrahedraGenerator generator;
    generator.SetClippingGeomList(geometries);
    list<ZelVisTetrahedron> cells;
    ASSERT_EQ(generator.GetTetrahedronList(cells), S_OK);

    std::mt19937 random(1);
    std::uniform_real_distribution<double> unit(-1, 1);
    for (int section = 1; section < 6; ++section) {
        const double x = unit(random), y = unit(random), z = unit(random);
        // The plane passes within 100 of the centre on each axis and so always crosses the cube.
        const ZelMathPlane plane({100 * x, 100 * y, 100 * z}, {y, z, x});
        list<ZelVisTetrahedron> next;
        // A separate loop, because cutting one cell also puts points on its neighbours; preparing
        // a cell after that would lose them.
        for (int i = 0; i < cells.Count(); ++i) cells[i]->InitForSubdivision();
        for (int i = 0; i < cells.Count(); ++i) {
            ZelVisPolyhedronVertex* points[4];
            int edges[4], onPlane[3];
            cells[i]->SetSubdivisionDone(true);
            const int type = cells[i]->IntersectWithPlane(nullptr, plane, 0, section, points, edges, onPlane);
            // Cells that the plane misses come with type 0 and go through here as well, so that
            // next fills the whole cube.
            ASSERT_EQ(generator.ComputeTetrahedronChildren(cells[i], type, points, edges, onPlane, next), S_OK);
            for (auto* point : points)
                if (point) point->Release();
        }
        // Children can be linked across parents only when all of them exist. The parents lead to
        // them, so they are released afterwards.
        for (int i = 0; i < cells.Count(); ++i) ASSERT_EQ(cells[i]->ComputeNeighbourForChildren(), S_OK);
        ZelVisReleaseAll(cells);
        cells = next;

        EXPECT_EQ(CheckTetraedraList(cells, 1), S_OK);
        double volume = 0;
        for (int i = 0; i < cells.Count(); ++i) volume += cells[i]->GetVolume();
        // A cube with sides of 2000 has the volume 8e9, and cutting must not change it.
        EXPECT_NEAR(volume / 8e9, 1, 1e-12); // the cube reaches 1000 to each side
    }
    ZelVisReleaseAll(cells);
    ZelVisReleaseAll(geometries);
}

TEST(TetrahedraGenerator, CollapsesAnEdgeOntoTheCornerWithMoreSections)
{
    // A bipyramid around the edge (low, high).
    const auto low = makeVertex(0, 0, -0.1), high = makeVertex(0, 0, 0.1);
    const VertexRef ring[] = {makeVertex(5, 0, 0), makeVertex(-3, 4, 0), makeVertex(-3, -4, 0)};
    const auto top = makeVertex(0, 0, 6);
    // One section on low and two on high, all different, so the merged vertex must end with three.
    low->AddGeomAndSectionNum(0, 0);
    high->AddGeomAndSectionNum(0, 1);
    high->AddGeomAndSectionNum(0, 2);

    CellRef around[3], above[3];
    for (int i = 0; i < 3; ++i) {
        Vertex *a = ring[i].Get(), *b = ring[(i + 1) % 3].Get();
        around[i] = CellRef::Take(ZelVisTetrahedron::Create(low.Get(), high.Get(), a, b));
        above[i] = CellRef::Take(ZelVisTetrahedron::Create(top.Get(), high.Get(), a, b));
    }
    for (int i = 0; i < 3; ++i) {
        // Each lower cell meets the upper one across the lid, and the next in the ring across the
        // face that holds their common ring corner b.
        Vertex *b = ring[(i + 1) % 3].Get(), *lid[] = {high.Get(), ring[i].Get(), b},
               *wall[] = {low.Get(), high.Get(), b}, *upper[] = {top.Get(), high.Get(), b};
        ZelVisTetrahedron::Join(around[i].Get(), above[i].Get(), lid);
        ZelVisTetrahedron::Join(around[i].Get(), around[(i + 1) % 3].Get(), wall);
        ZelVisTetrahedron::Join(above[i].Get(), above[(i + 1) % 3].Get(), upper);
    }

    ZelVisClipGeomTetrahedraGenerator generator;
    // Only the first cell is passed in; the other two around the edge have to be found through the
    // joins.
    EXPECT_EQ(generator.ReplacePoint(low.Get(), high.Get(), around[0].Get()), S_OK);
    EXPECT_EQ(high->GetPairs().size(), 3u);
    for (int i = 0; i < 3; ++i) {
        // These cells had both ends of the edge as corners and would be flat after the collapse.
        EXPECT_EQ(around[i]->GetValidity(), ZelVisTetrahedron::Removed);
        EXPECT_TRUE(above[i]->BelongToPolyhedron(high.Get()));
        EXPECT_EQ(above[i]->GetAdjacentTetrahedronFromOppositeVertex(top.Get()), nullptr); // the outside by now
        // The two upper cells beside it remain; only the link through the lid is gone.
        EXPECT_EQ(above[i]->GetNumberOfNeighbour(), 2);
    }
}
}
