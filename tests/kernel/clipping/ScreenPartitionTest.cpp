// The partition of the screen: whatever is laid over it, its cells fill the picture once and know what covers them.
#include "kernel/clipping/ZelVisClipGeomScreenPartitionGenerator.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolygon2D.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisProfileSectionManager.h"
#include "kernel/clipping/ZelVisTriangle2D.h"
#include "kernel/clipping/ZelVisTriangle3D.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

#include <array>
#include <random>
#include <set>
#include <vector>

namespace {
using Corner = ZelRef<ZelVisTriangle2DVertex>;
constexpr float width = 1000, height = 800;

// Releases its triangles when it goes out of scope. A copy would release the same ones again, so
// copying is ruled out; a plain list made from it has to get references of its own.
struct Counted : list<ZelVisTriangle2D> {
    Counted() = default;
    Counted(const Counted&) = delete;
    ~Counted() { ZelVisReleaseAll(*this); }
};

// Overlaps add to this sum and gaps take from it, so one can hide the other.
// CellsFillThePictureAndKnowWhatCoversThem therefore also counts the cells at single points.
double AreaOf(const list<ZelVisTriangle2D>& cells)
{
    double area = 0;
    for (int i = 0; i < cells.Count(); ++i) area += cells[i]->GetArea();
    return area;
}

// How far within the triangle the point lies, below 0 outside.
double DepthIn(const ZelVisTriangle2D& t, const ZelMathPoint2D& p)
{
    // Takes the smallest of the signed distances to the three edges. ZelVisTurn gives twice the
    // area of a, b and p, which divided by the edge length is the distance; the triangle's own
    // turn sets the sign so that inside is positive either way round. For corners (0,0), (4,0) and
    // (0,4) the point (1,1) gets 1, 1.41 and 1, so the depth is 1, while (-1,1) gets -1.
    double depth = 1e9;
    const double turn = ZelVisTurn(t.GetVertex(0)->point, t.GetVertex(1)->point, t.GetVertex(2)->point);
    for (int i = 0; i < 3; ++i) {
        const ZelMathPoint2D &a = t.GetVertex(i)->point, &b = t.GetVertex((i + 1) % 3)->point;
        depth = std::min(depth, ZelVisTurn(a, b, p) / (b - a).Norm() * (turn < 0 ? -1 : 1));
    }
    return depth;
}

std::set<int> GeometriesOf(const ZelVisTriangle2D& cell)
{
    ZelRawCollint geometries, sections, facings;
    cell.GetGeomAndSectionNum(geometries, sections, facings);
    std::set<int> set;
    // This collection counts from 1. The set drops repeats, so equal sizes below mean that no
    // geometry is named twice.
    for (int i = 1; i <= geometries.Size(); ++i) set.insert(geometries[i]);
    EXPECT_EQ(int(set.size()), geometries.Size());
    return set;
}

TEST(ScreenPartition, PolygonsAreCutUpWholeWhicheverWayTheyTurn)
{
    std::mt19937 random(1);
    std::uniform_real_distribution<double> radius(10, 100);
    for (int count = 3; count < 50; ++count)
        for (const int way : {1, -1}) {
            std::vector<Corner> corners;
            std::vector<const ZelVisTriangle2DVertex*> outline;
            double area = 0;
            for (int i = 0; i < count; ++i) {
                // Equal angles with random radii give a dented outline that does not cross itself;
                // a negative way runs it the other way round.
                const double r = radius(random), angle = way * Zel2PI * i / count;
                corners.push_back(Corner::Take(new ZelVisTriangle2DVertex(r * std::cos(angle), r * std::sin(angle))));
                outline.push_back(corners[i].Get());
            }
            // The origin sees the whole outline, as neighbouring corners are at most 120 degrees
            // apart, so the triangles from it to each side add up to the area.
            for (int i = 0; i < count; ++i)
                area += std::abs(ZelVisTurn({}, outline[i]->point, outline[(i + 1) % count]->point)) / 2;
            ZelVisPolygon2D polygon(outline.data(), count);
            list<ZelVisTriangle2D> triangles;
            EXPECT_EQ(polygon.GetTriangle2DList(triangles), S_OK);
            EXPECT_EQ(triangles.Count(), count - 2);
            if (count > 4) { EXPECT_NEAR(AreaOf(triangles), area, 1e-9 * area); }
        }
}

TEST(ScreenPartition, CellsFillThePictureAndKnowWhatCoversThem)
{
    // The first grid rounds next to nothing. At 250 the corners fall on just 7 by 6 places, which
    // makes shared points, overlapping edges and triangles without area likely.
    const double grids[] = {1e-9, 100, 250};
    for (const double grid : grids)
        for (int run = 0; run < 30; ++run) {
            SCOPED_TRACE(testing::Message() << "grid " << grid << ", run " << run);
            std::mt19937 random(run);
            std::uniform_real_distribution<double> unit(-0.2, 1.2);
            const auto at = [&](double size) { return std::round(unit(random) * size / grid) * grid; };
            std::vector<Corner> corners;
            for (int i = 0; i < 12; ++i)
                corners.push_back(Corner::Take(new ZelVisTriangle2DVertex(at(width), at(height))));

            Counted laid, partition;
            for (int i = 0; i < 10; ++i) {
                const auto any = [&] { return corners[random() % corners.size()].Get(); };
                auto* triangle = new ZelVisTriangle2D(any(), any(), any());
                triangle->SetGeomAndSectionNum(i, 0, 0);
                laid.Append(triangle);
            }
            // The generator gets a list with references of its own, as laid is still read
            // afterwards and releases its triangles at the end of the run.
            list<ZelVisTriangle2D> handed = laid;
            ZelVisShareAll(handed);
            ZelVisClipGeomScreenPartitionGenerator generator;
            generator.ComputeTriangles2DOverlapping(handed, width, height, nullptr, nullptr, nullptr, nullptr,
                                                    partition);
            EXPECT_NEAR(AreaOf(partition), width * height, 1);
            for (int pixel = 0; pixel < 50; ++pixel) {
                // Maps the range from -0.2 to 1.2 back to 0 to 1, so that the points lie in the
                // picture.
                const ZelMathPoint2D p((unit(random) + 0.2) / 1.4 * width, (unit(random) + 0.2) / 1.4 * height);
                std::set<int> expected;
                bool isNearEdge = false;
                for (int i = 0; i < laid.Count(); ++i) {
                    if (!laid[i]->IsValid()) continue;
                    const double depth = DepthIn(*laid[i], p);
                    isNearEdge |= std::abs(depth) < 0.05;
                    if (depth > 0) expected.insert(i);
                }
                if (isNearEdge) continue;
                int holders = 0;
                for (int i = 0; i < partition.Count(); ++i)
                    if (DepthIn(*partition[i], p) > 0) {
                        ++holders;
                        EXPECT_EQ(GeometriesOf(*partition[i]), expected) << "at " << p.x << ", " << p.y;
                    }
                EXPECT_EQ(holders, 1) << "at " << p.x << ", " << p.y;
            }
        }
}

struct View {
    ZelRef<Zel3DViewpoint> viewpoint;
    // back is the inverse of placement and has to be computed again whenever placement changes,
    // before Lift or SectionsAt use it.
    Zel4x4Matrix placement, back; // of the clipping geometries
    Zel3DViewport* Port() const { return static_cast<Zel3DViewport*>(viewpoint->GetViewport()); }
    // Gives the ends of the line of sight through a pixel in the space of the clipping geometries:
    // from on the front plane, to on the back plane. The viewpoint answers in model space, hence
    // the step through back.
    void Lift(double x, double y, ZelMathPoint& from, ZelMathPoint& to) const
    {
        ZelMathPointf a, b;
        viewpoint->ComputeModelFromPixel(float(x), float(y), a, b, width, height, 4, 1);
        from = back * a;
        to = back * b;
    }
};

View Look(const ZelMathPointf& eye, const ZelMathVectorf& sight, const ZelMathVectorf& up, ZelProjectionType type)
{
    View view;
    view.viewpoint = ZelRef<Zel3DViewpoint>::Take(
        new Zel3DViewpoint(eye, ZelMathDirectionf(sight), ZelMathDirectionf(up), 1, 1000, type, 300));
    view.viewpoint->SetClippingMode(3);
    view.viewpoint->SetClippingValue(50, 1000);
    view.viewpoint->CreateViewport(width, height, 4, 1);
    return view;
}

using Section = std::array<int, 2>;

// The sections that the line of sight through a pixel meets, judged in space. Before the front plane and behind the
// back plane a section may count or not.
struct Met {
    std::set<Section> within, elsewhere;
    // Both sets are compared, so a change in front of or behind the planes also marks a pixel as
    // near an edge.
    bool operator==(const Met&) const = default;
};
Met SectionsAt(const list<ZelVisTriangle3D>& surfaces, const View& view, double x, double y)
{
    ZelMathPoint from, to;
    view.Lift(x, y, from, to);
    const ZelMathPoint eye = view.back * view.viewpoint->GetOrigin();
    Met met;
    for (int i = 0; i < surfaces.Count(); ++i) {
        const ZelMathPoint &a = surfaces[i]->GetVertex(0)->point, &b = surfaces[i]->GetVertex(1)->point,
                           &c = surfaces[i]->GetVertex(2)->point;
        const ZelMathVector n = (b - a) ^ (c - a), ray = to - from;
        // Runs from 0 at the front plane to 1 at the back plane. If the line of sight is parallel
        // to the triangle, the divisor is 0.
        const double t = ((a - from) * n) / (ray * n);
        const ZelMathPoint p = from + t * ray;
        // The line is endless, so in perspective it would also meet walls behind the eye, which no
        // pixel shows.
        if (view.viewpoint->IsPerspective() && (p - eye) * ray < 0) continue;
        // p is inside if it lies on the inner side of all three edges as seen along n. The negated
        // form also throws out not-a-number, which 0 / 0 above leads to when a wall is seen edge
        // on.
        if (!(((b - a) ^ (p - a)) * n >= 0 && ((c - b) ^ (p - b)) * n >= 0 && ((a - c) ^ (p - c)) * n >= 0)) continue;
        ZelRawCollint geometries, numbers;
        surfaces[i]->GetGeomAndSectionNum(geometries, numbers);
        (t > 0 && t < 1 ? met.within : met.elsewhere).insert({geometries[1], numbers[1]});
    }
    return met;
}

void ExpectTruePartition(ZelVisProfileSectionManager& manager, const View& view, std::mt19937& random)
{
    list<ZelVisTriangle3D> surfaces;
    list<ZelVisTriangle2D> cells;
    ZelRawCollint counts;
    ASSERT_EQ(manager.GetTriangle3DListForFullZones(surfaces, counts), S_OK);
    // Without surfaces there is nothing to partition and the call has to fail, so its result is
    // tied to their count.
    ASSERT_EQ(manager.GetScreenPartitioningTriangle2D(view.viewpoint.Get(), view.Port(), view.placement, width, height,
                                                      4, 1, cells),
              surfaces.Count() ? S_OK : E_FAIL);
    if (!surfaces.Count()) return;
    EXPECT_NEAR(AreaOf(cells), width * height, 1e-5 * width * height);

    std::uniform_real_distribution<double> unit(0, 1);
    int checked = 0;
    for (int pixel = 0; pixel < 60; ++pixel) {
        const ZelMathPoint2D p(unit(random) * width, unit(random) * height);
        const auto expected = SectionsAt(surfaces, view, p.x, p.y);
        bool isNearEdge = false;
        // A pixel counts only if the points 0.7 to its left, right, above and below meet the same
        // sections, which lets the borders of the cells be off by a fraction of a pixel.
        for (const double d : {-0.7, 0.7})
            isNearEdge |= SectionsAt(surfaces, view, p.x + d, p.y) != expected ||
                          SectionsAt(surfaces, view, p.x, p.y + d) != expected;
        if (isNearEdge) continue;
        ++checked;
        for (int i = 0; i < cells.Count(); ++i) {
            if (DepthIn(*cells[i], p) < 0) continue;
            ZelRawCollint geometries, sections, facings;
            cells[i]->GetGeomAndSectionNum(geometries, sections, facings);
            std::set<Section> found;
            for (int k = 1; k <= geometries.Size(); ++k)
                if (!expected.elsewhere.count({geometries[k], sections[k]})) found.insert({geometries[k], sections[k]});
            EXPECT_EQ(found, expected.within) << "at " << p.x << ", " << p.y;

            int attribute = 0, zone = 0;
            cells[i]->GetFrontClippingAtt(attribute);
            ZelMathPoint onFront, onBack;
            view.Lift(p.x, p.y, onFront, onBack);
            ZelRawCollint fullZones;
            manager.GetFullZones(fullZones);
            // Where no section is named, the attribute tells about the front plane alone: it is 1
            // if the zone there is not full and 0 if it is. Points without a zone are passed over.
            if (!geometries.Size() && manager.ComputeVertexInsideZoneNum(onFront, zone) == S_OK) {
                EXPECT_EQ(attribute, !fullZones[zone]) << "at " << p.x << ", " << p.y;
            }
        }
    }
    // Keeps the check from passing with nearly all 60 pixels skipped.
    EXPECT_GT(checked, 5);
}

// Kind 0 has single walls in random directions, kind 1 profiles of three sides along z, and kind 2
// single walls on a grid of 50 seen straight along z. In kind 2 the walls are edge on in parallel
// projection and run towards one point in perspective.
TEST(ScreenPartition, TellsTheSectionsBehindEachPixel)
{
    for (int run = 0; run < 10; ++run)
        for (const ZelProjectionType type : {ZelPerspective, ZelParallel})
            for (const int kind : {0, 1, 2}) {
                SCOPED_TRACE(testing::Message() << "run " << run << ", projection " << type << ", kind " << kind);
                std::mt19937 random(run);
                std::uniform_real_distribution<float> unit(-1, 1);
                const auto any = [&] { return ZelMathVectorf(unit(random), unit(random), unit(random)); };
                list<ZelVisClippingGeom> geometries;
                for (int g = 0; g < 1 + run % 3; ++g) {
                    const ZelMathDirectionf direction =
                        kind == 0 ? ZelMathDirectionf(any()) : ZelMathDirectionf(0, 0, 1);
                    auto* profile = ZelVisClippingProfile::Create({}, direction, 1);
                    float points[12];
                    for (float& x : points) x = kind == 2 ? std::round(2 * unit(random)) * 50 : 100 * unit(random);
                    profile->SetPolygon(kind == 1 ? 4 : 2, points);
                    geometries.Append(profile);
                }
                ZelVisProfileSectionManager manager;
                manager.SetClippingGeomList(geometries);
                // These are the references from Create, so from here on the manager has to hold
                // its own.
                ZelVisReleaseAll(geometries);
                const ZelMathVectorf sight = kind == 2 ? ZelMathVectorf(0, 0, -1) : any();
                const ZelMathPointf eye = ZelMathPointf() - 300.f * ZelMathDirectionf(sight);
                View view = Look(eye, sight, kind == 2 ? ZelMathVectorf(0, 1, 0) : any(), type);
                if (run % 2 && kind != 2) view.placement = Zel4x4Matrix(20.f * any(), 3.f * any(), {10, 20, 30});
                view.placement.GetInvertedMatrix(view.back);
                ExpectTruePartition(manager, view, random);
            }
}

// All walls of the curve run towards one point; cells that break up there would be cut again by every other wall.
TEST(ScreenPartition, StaysSmallUnderADrawnCurve)
{
    const int count = 200;
    std::vector<float> points;
    for (int i = 0; i <= count; ++i)
        points.insert(points.end(),
                      {float(10000 * std::cos(ZelPI * i / count)), float(10000 * std::sin(ZelPI * i / count)), 0});
    list<ZelVisClippingGeom> geometries;
    auto* profile = ZelVisClippingProfile::Create({}, {0, 0, 1}, 1);
    profile->SetPolygon(count + 1, points.data());
    geometries.Append(profile);
    ZelVisProfileSectionManager manager;
    manager.SetClippingGeomList(geometries);
    ZelVisReleaseAll(geometries);

    // The sight runs along the walls, so in perspective they all head for the middle of the
    // picture, with the eye inside the half circle.
    const View view = Look({0, 5000, 20000}, {0, 0, -1}, {0, 1, 0}, ZelPerspective);
    list<ZelVisTriangle2D> cells;
    ASSERT_EQ(
        manager.GetScreenPartitioningTriangle2D(view.viewpoint.Get(), view.Port(), {}, width, height, 4, 1, cells),
        S_OK);
    EXPECT_NEAR(AreaOf(cells), width * height, 1e-3);
    // That is five cells for each of the 200 walls, while cutting every wall's cells by all others
    // would grow with 200 * 200 = 40000.
    EXPECT_LT(cells.Count(), 1000);

    // The third axis is zero, which flattens the geometries and leaves the matrix without an
    // inverse.
    const Zel4x4Matrix flat({1, 0, 0}, {0, 1, 0}, {0, 0, 0}, {0, 0, 0});
    EXPECT_EQ(
        manager.GetScreenPartitioningTriangle2D(view.viewpoint.Get(), view.Port(), flat, width, height, 4, 1, cells),
        E_FAIL);
    // The list still held the cells of the first call, so the failing call has to empty it.
    EXPECT_EQ(cells.Count(), 0);
}
}
