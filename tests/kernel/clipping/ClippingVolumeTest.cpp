// The partition of space by sections, its zones and their surfaces, judged by what must hold for every input.
#include "kernel/clipping/ZelVisClipGeomFullZonesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomLimTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClipGeomSurfacesGenerator.h"
#include "kernel/clipping/ZelVisClipGeomTetrahedraGenerator.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/clipping/ZelVisCountedLists.h"
#include "kernel/clipping/ZelVisPolyhedronVertex.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/ZelVisTriangle3D.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

namespace {
const ZelMathDirectionf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Owns what the stages hand out.
template<class T> struct Counted : list<T> {
    Counted() = default;
    Counted(const Counted&) = delete;
    ~Counted() { ZelVisReleaseAll(*this); }
};

struct Volume {
    Counted<ZelVisClippingGeom> geometries;
    Counted<ZelVisTetrahedron> cells, limitroph;
    Counted<ZelVisTriangle3D> onSections, onBox;
    ZelRawCollint fullZones, sectionCounts, boxCounts;
    HRESULT result = E_FAIL;

    void AddProfile(const ZelMathDirectionf& direction, int orientation, const std::vector<float>& points)
    {
        auto* profile = ZelVisClippingProfile::Create({}, direction, orientation);
        profile->SetPolygon(int(points.size() / 3), points.data());
        geometries.Append(profile);
    }
    void Compute()
    {
        ZelVisClipGeomTetrahedraGenerator partition;
        partition.SetClippingGeomList(geometries);
        result = partition.GetTetrahedronList(cells);

        ZelVisClipGeomLimTetrahedraGenerator faces;
        faces.SetClippingGeomList(geometries);
        faces.SetTetrahedronList(cells);
        faces.GetLimitrophTetrahedronList(limitroph);

        ZelVisClipGeomFullZonesGenerator zones;
        zones.SetClippingGeomList(geometries);
        zones.SetTetrahedronList(cells);
        zones.GetFullZones(fullZones);

        ZelVisClipGeomSurfacesGenerator surfaces;
        surfaces.SetClippingGeomList(geometries);
        surfaces.SetTetrahedronList(cells);
        surfaces.SetLimitrophTetrahedronList(limitroph);
        surfaces.SetFullZones(fullZones);
        surfaces.GetTriangle3DListForFullZones(onSections, sectionCounts, onBox, boxCounts);
    }
    double HalfSize() const
    {
        double half = 0;
        for (int i = 0; i < cells.Count(); ++i)
            for (int k = 0; k < 4; ++k) half = std::max(half, std::abs(cells[i]->GetVertices()[k]->point.x));
        return half;
    }
    double Cube() const { return 8 * std::pow(HalfSize(), 3); }
    std::vector<double> VolumesOfZones() const
    {
        std::vector<double> volumes(fullZones.Size() + 1);
        for (int i = 0; i < cells.Count(); ++i) {
            int zone = 0;
            cells[i]->GetZoneNum(zone);
            volumes.at(zone) += cells[i]->GetVolume();
        }
        return volumes;
    }
    double KeptShare() const
    {
        double kept = 0;
        const auto volumes = VolumesOfZones();
        for (int zone = 1; zone <= fullZones.Size(); ++zone) kept += fullZones[zone] ? volumes[zone] : 0;
        return kept / Cube();
    }
};

// How far a cell reaches over both sides of a section's plane.
double depthAcross(const ZelVisTetrahedron& cell, const ZelMathPlane& plane)
{
    double above = 0, below = 0;
    for (int k = 0; k < 4; ++k) {
        const double d = plane.GetNormal() * (cell.GetVertices()[k]->point - plane.GetOrigin());
        above = std::max(above, d);
        below = std::max(below, -d);
    }
    return std::min(above, below);
}

void expectSoundPartition(const Volume& volume, bool endlessSections)
{
    ASSERT_EQ(volume.result, S_OK);
    EXPECT_EQ(CheckTetraedraList(volume.cells, volume.geometries.Count()), S_OK);

    double sum = 0;
    for (int i = 0; i < volume.cells.Count(); ++i) sum += volume.cells[i]->GetVolume();
    EXPECT_NEAR(sum / volume.Cube(), 1, 1e-12);

    for (int g = 0; endlessSections && g < volume.geometries.Count(); ++g) {
        int sections = 0;
        volume.geometries[g]->GetSectionCount(sections);
        for (int s = 0; s < sections; ++s) {
            ZelMathPlane plane;
            ZelMathVector clipVector;
            volume.geometries[g]->GetSectionPlane(s, plane, clipVector);
            double deepest = 0;
            for (int i = 0; i < volume.cells.Count(); ++i)
                deepest = std::max(deepest, depthAcross(*volume.cells[i], plane));
            EXPECT_LE(deepest, 0.0102) << "section " << s << " of geometry " << g;
        }
    }
}

// The triangles of a full zone enclose just its volume, with their normals inwards.
void expectClosedSurfaces(const Volume& volume)
{
    const auto volumes = volume.VolumesOfZones();
    int full = 0, nextOnSection = 0, nextOnBox = 0;
    for (int zone = 1; zone <= volume.fullZones.Size(); ++zone) {
        if (!volume.fullZones[zone]) continue;
        ++full;
        double enclosed = 0;
        const auto add = [&](const ZelVisTriangle3D& triangle) {
            const ZelMathPoint &a = triangle.GetVertex(0)->point, &b = triangle.GetVertex(1)->point,
                               &c = triangle.GetVertex(2)->point;
            const double cone = ((b - a) ^ (c - a)) * ZelMathVector(a) / 6;
            enclosed += ((b - a) ^ (c - a)) * triangle.GetFullNormal() > 0 ? -cone : cone;
        };
        ASSERT_LE(full, volume.sectionCounts.Size());
        for (int i = 0; i < volume.sectionCounts[full]; ++i) add(*volume.onSections[nextOnSection++]);
        for (int i = 0; i < volume.boxCounts[full]; ++i) add(*volume.onBox[nextOnBox++]);
        EXPECT_NEAR(enclosed / volume.Cube(), volumes[zone] / volume.Cube(), 2e-6) << "zone " << zone;
    }
    EXPECT_EQ(full, volume.sectionCounts.Size());
    EXPECT_EQ(nextOnSection, volume.onSections.Count());
    EXPECT_EQ(nextOnBox, volume.onBox.Count());
}

enum Kind { Planes, NearlyCoincident, Polylines, SlantedPolylines, Trihedra };

void addRandom(Volume& volume, Kind kind, double scale, int index, std::mt19937& random)
{
    std::uniform_real_distribution<float> unit(-1, 1);
    const auto number = [&] { return unit(random); };
    const auto point = [&] {
        return std::vector<float>{float(scale * number()), float(scale * number()), float(scale * number())};
    };
    const int orientation = index % 2 ? 1 : -1;
    if (kind == Trihedra) {
        const ZelMathDirectionf a(number(), number(), number()), other(number(), number(), number()), c(a ^ other);
        const auto at = point();
        volume.geometries.Append(
            ZelVisClippingTrihedron::Create({at[0], at[1], at[2]}, a, ZelMathDirectionf(c ^ a), c, orientation));
        return;
    }
    std::vector<float> points;
    for (int i = 0; i < (kind == Planes || kind == NearlyCoincident ? 2 : 5); ++i) {
        auto p = point();
        if (kind == NearlyCoincident) p = {float(scale * i + 0.01 * number()), 0.01f * number(), 0.01f * number()};
        if (kind == Polylines) p[2] = 0;
        points.insert(points.end(), p.begin(), p.end());
    }
    const bool isUpright = kind == NearlyCoincident || kind == Polylines;
    volume.AddProfile(isUpright ? Z : ZelMathDirectionf(number(), number(), number()), orientation, points);
}

TEST(ClippingVolume, KeepsItsInvariantsForRandomSections)
{
    struct Case {
        const char* name;
        Kind kind;
        double scale;
        int geometries, runs;
    } const cases[] = {
        {"one plane", Planes, 100, 1, 20},
        {"three planes", Planes, 100, 3, 20},
        {"three planes in a scene in metres", Planes, 0.5, 3, 20},
        {"three planes within the tolerances", Planes, 0.02, 3, 20},
        {"three planes in a point", Planes, 1e-7, 3, 20},
        {"three planes in a scene in microns", Planes, 1e8, 3, 20},
        {"three planes at the largest size", Planes, 1e30, 3, 20},
        {"five planes that nearly coincide", NearlyCoincident, 100, 5, 20},
        {"nine planes", Planes, 100, 9, 5},
        {"24 planes", Planes, 100, 24, 1},
        {"a polyline", Polylines, 100, 1, 20},
        {"two polylines", Polylines, 100, 2, 5},
        {"a polyline drawn out at a slant", SlantedPolylines, 100, 1, 20},
        {"a trihedron", Trihedra, 100, 1, 20},
        {"two trihedra", Trihedra, 100, 2, 5},
    };
    for (const Case& c : cases)
        for (int run = 0; run < c.runs; ++run) {
            SCOPED_TRACE(testing::Message() << c.name << ", run " << run);
            std::mt19937 random(run);
            Volume volume;
            for (int i = 0; i < c.geometries; ++i) addRandom(volume, c.kind, c.scale, i, random);
            volume.Compute();
            expectSoundPartition(volume, c.scale < 1e20 && c.kind != Polylines && c.kind != SlantedPolylines);
            expectClosedSurfaces(volume);
        }
}

// The corner of a profile or a trihedron stands in the middle of the cube, so that the kept share is a simple fraction.
TEST(ClippingVolume, KeepsTheRightSide)
{
    struct Case {
        const char* name;
        ZelMathDirectionf direction;
        int orientation;
        std::vector<float> points;
        double kept;
    } const cases[] = {
        {"left side removed", Z, 1, {-1, 0, 0, 1, 0, 0}, 1. / 2},
        {"a corner, left of the way", Z, 1, {0, 50, 0, 0, 0, 0, 50, 0, 0}, 3. / 4},
        {"the rest", Z, -1, {0, 50, 0, 0, 0, 0, 50, 0, 0}, 1. / 4},
        {"points on the straight", Z, 1, {0, 50, 0, 0, 25, 0, 0, 10, 0, 0, 0, 0, 20, 0, 0, 50, 0, 0}, 3. / 4},
        {"only straight on", Z, 1, {-9, 0, 0, 0, 0, 0, 3, 0, 0, 40, 0, 0}, 1. / 2},
        {"repeated points", Z, 1, {0, 50, 0, 0, 50, 0, 0, 0, 0, 0, 0, 0, 50, 0, 0, 50, 0, 0}, 3. / 4},
        {"points at several heights", Z, 1, {0, 50, 20, 0, 0, -30, 50, 0, 7}, 3. / 4},
        {"a last point repeated with an error", Z, 1, {0, 50, 0, 0, 0, 0, 50, 0, 0, 49.999f, 0, 0}, 3. / 4},
        {"any orientation above 0", Z, 5, {0, 50, 0, 0, 0, 0, 50, 0, 0}, 3. / 4},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Volume volume;
        volume.AddProfile(c.direction, c.orientation, c.points);
        volume.Compute();
        expectSoundPartition(volume, false);
        expectClosedSurfaces(volume);
        EXPECT_NEAR(volume.KeptShare(), c.kept, 1e-9);
    }

    for (const bool leftHanded : {false, true})
        for (const int orientation : {1, -1}) {
            SCOPED_TRACE(testing::Message() << "trihedron " << leftHanded << orientation);
            Volume volume;
            volume.geometries.Append(
                ZelVisClippingTrihedron::Create({}, leftHanded ? Y : X, leftHanded ? X : Y, Z, orientation));
            volume.Compute();
            expectClosedSurfaces(volume);
            EXPECT_NEAR(volume.KeptShare(), orientation > 0 ? 7. / 8 : 1. / 8, 1e-9);
        }
}

// Neither rounding nor a slight bend may leave a hole between the sections.
TEST(ClippingVolume, AProfileSeparatesTwoZonesHoweverStraightItIs)
{
    for (const double degrees : {0., 1e-5, 1e-4, 0.003, 0.01, 0.02, 0.03, 0.1, 1., 10.})
        for (int run = 0; run < 10; ++run) {
            SCOPED_TRACE(testing::Message() << degrees << " degrees, run " << run);
            double x = 3 * run, y = 1, heading = run;
            std::vector<float> points;
            for (int i = 0; i < 6; ++i, heading += degrees * ZelPI / 180) {
                points.insert(points.end(), {float(x), float(y), 0});
                x += 20 * std::cos(heading);
                y += 20 * std::sin(heading);
            }
            Volume volume;
            volume.AddProfile(Z, 1, points);
            volume.Compute();
            ASSERT_EQ(volume.fullZones.Size(), 2);
            EXPECT_EQ(volume.fullZones[1] + volume.fullZones[2], 1);
        }
}

// Of eight zones just one lies on the kept side of all three planes, however the cells fall.
TEST(ClippingVolume, RemovesWhatAnySectionRemoves)
{
    for (int run = 0; run < 60; ++run) {
        std::mt19937 random(run);
        Volume volume;
        for (int i = 0; i < 3; ++i) addRandom(volume, Planes, 100, i, random);
        volume.Compute();
        int full = 0;
        for (int zone = 1; zone <= volume.fullZones.Size(); ++zone) full += volume.fullZones[zone];
        EXPECT_EQ(full, 1) << "run " << run;
    }
}

// Drawn curves, as the height over x. Each cell lies wholly on one side, and there are few.
TEST(ClippingVolume, FollowsACurve)
{
    std::mt19937 random(1);
    const struct {
        const char* name;
        int segments;
        std::function<double(double)> height;
    } cases[] = {
        {"arc", 200, [](double x) { return std::sqrt(110 * 110 - x * x); }},
        {"wave", 200, [](double x) { return 30 * std::sin(x / 10); }},
        {"wave with straight turning points", 150, [](double x) { return 30 * std::sin(x * ZelPI * 3 / 100); }},
        {"saw", 60, [&](double) { return double(random() % 50); }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Volume volume;
        std::vector<float> points;
        for (int i = 0; i <= c.segments; ++i) {
            const double x = -100 + 200. * i / c.segments;
            points.insert(points.end(), {float(x), float(c.height(x)), 0});
        }
        volume.AddProfile(Z, 1, points);
        volume.Compute();
        expectSoundPartition(volume, false);
        expectClosedSurfaces(volume);
        EXPECT_EQ(volume.fullZones.Size(), 2);
        EXPECT_LT(volume.cells.Count(), 30 * c.segments);

        for (int i = 0; i < volume.cells.Count(); ++i) {
            ZelMathVector middle;
            for (int k = 0; k < 4; ++k) middle += ZelMathVector(volume.cells[i]->GetVertices()[k]->point) / 4.;
            const double place = (middle.x + 100) / 200 * c.segments;
            if (place < 0 || place >= c.segments) continue;
            const float *from = &points[3 * int(place)], *to = from + 3;
            const double above = middle.y - (from[1] + (to[1] - from[1]) * (place - int(place)));
            int zone = 0;
            volume.cells[i]->GetZoneNum(zone);
            if (std::abs(above) > 0.05) {
                ASSERT_EQ(volume.fullZones[zone], above < 0) << middle.x << ", " << middle.y;
            }
        }
    }
}

TEST(ClippingVolume, TakesInTrihedraFarFromTheOrigin)
{
    Volume volume;
    volume.geometries.Append(ZelVisClippingTrihedron::Create({5000, 0, 0}, X, Y, Z, 1));
    volume.Compute();
    EXPECT_EQ(volume.HalfSize(), 501000);
    EXPECT_EQ(volume.fullZones.Size(), 2);
}

TEST(ClippingVolume, CoincidentSectionsCountOnce)
{
    for (const int second : {1, -1}) { // -1 removes what the first leaves
        Volume volume;
        for (const int orientation : {1, second, 1}) volume.AddProfile(Z, orientation, {0, 0, 0, 50, 0, 0});
        volume.Compute();
        expectSoundPartition(volume, true);
        EXPECT_EQ(volume.fullZones.Size(), 2);
        EXPECT_LT(volume.cells.Count(), 40);
        if (second == 1) { EXPECT_NEAR(volume.KeptShare(), 1. / 2, 1e-9); }
    }
}

TEST(ClippingVolume, KeepsTheTwoSidesOfASectionApart)
{
    const ZelMathPoint corners[] = {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}};
    const ZelVisPolyhedronVertex* v[4];
    for (int i = 0; i < 4; ++i) v[i] = new ZelVisPolyhedronVertex(corners[i]);
    Counted<ZelVisTriangle3D> triangles;
    for (int i : {1, 2}) {
        triangles.Append(new ZelVisTriangle3D(v[0], v[i], v[i + 1]));
        triangles[i - 1]->SetFullNormal({0, 0, i == 1 ? 81. : -81.});
    }
    ZelVisClipGeomSurfacesGenerator().SimplifyTriangle3DList(triangles);
    ASSERT_EQ(triangles.Count(), 2);
    EXPECT_LT(triangles[0]->GetFullNormal() * triangles[1]->GetFullNormal(), 0);
    for (const auto* vertex : v) vertex->Release();
}

TEST(ClippingVolume, SurvivesNumbersWithoutSense)
{
    const float infinite = std::numeric_limits<float>::infinity(), none = std::numeric_limits<float>::quiet_NaN();
    for (const float odd : {infinite, none, -3e38f})
        for (int at = 0; at < 6; ++at) {
            Volume volume;
            std::vector<float> points{0, 0, 0, 50, 0, 0, 50, 50, 0};
            points[at] = odd;
            volume.AddProfile(Z, 1, points);
            volume.AddProfile(ZelMathDirectionf::Raw(at ? odd : 0, 0, 0), 1, {0, 0, 0, 50, 0, 0});
            volume.geometries.Append(ZelVisClippingTrihedron::Create({odd, 0, 0}, X, X, Z, 1));
            volume.Compute();
            EXPECT_EQ(CheckTetraedraList(volume.cells, volume.geometries.Count()), S_OK);
        }
}

TEST(ClippingVolume, WithoutSectionsThereIsNoPartition)
{
    Volume volume;
    volume.AddProfile(Z, 1, {7, 7, 7});
    volume.Compute();
    EXPECT_EQ(volume.result, E_FAIL);
    EXPECT_EQ(volume.cells.Count(), 0);
    EXPECT_EQ(volume.fullZones.Size(), 0);

    // One that is switched off cuts nothing and leaves the others alone.
    Volume halfOff;
    halfOff.AddProfile(Z, 0, {0, 0, 0, 0, 50, 0});
    halfOff.AddProfile(Z, 1, {0, 0, 0, 50, 0, 0});
    halfOff.Compute();
    EXPECT_EQ(halfOff.result, S_OK);
    EXPECT_NEAR(halfOff.KeptShare(), 1. / 2, 1e-9);
}
}
