/*
 * Checks the space that a clipping filter keeps by asking it about points and spheres whose answer
 * is known in another way: from the filter's own tetrahedra, from the layout of a comb, from a
 * scaled copy or from plain geometry. Shapes are added to a fresh filter first, then GetKeptSpace
 * is called and its result is queried. The fixture draws random shapes from one generator with a
 * constant seed, so each test has its own repeatable series.
 */
#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "platform/framework/ZelRef.h"

#include <cmath>
#include <random>
#include <string>
#include <vector>

#include <gtest/gtest.h>

namespace {
class KeptSpace : public testing::Test {
protected:
    float Random(float size) { return std::uniform_real_distribution<float>(-size, size)(m_random); }
    ZelMathPointf RandomPoint(float size) { return {Random(size), Random(size), Random(size)}; }
    ZelMathDirectionf RandomDirection() { return ZelMathDirectionf(Random(1), Random(1), Random(1)); }
    // Builds an open profile of count sides from count + 1 points. With count 12, x advances from
    // -1 to 1 by 1/6; with count 1 a single flat wall is left.
    ZelRef<ZelVisClippingGeom> MakeCurve(int count, float size, float place)
    {
        auto* const curve = ZelVisClippingProfile::Create({}, RandomDirection(), 1);
        std::vector<float> points;
        const ZelMathPointf middle = RandomPoint(size);
        for (int i = 0; i <= count; ++i) {
            const float x = count > 1 ? float(i) / float(count) * 2 - 1 : float(2 * i - 1);
            points.insert(points.end(), {place + middle.x + x * size, middle.y + 0.3f * size * std::sin(7 * x),
                                         middle.z + size * x * x});
        }
        curve->SetPolygon(count + 1, points.data());
        return ZelRef<ZelVisClippingGeom>::Take(curve);
    }
    static ZelRef<ZelVisClippingGeom> MakeComb(const ZelMathPointf& start, const ZelMathDirectionf& along,
                                               const ZelMathDirectionf& across, float pitch, float length)
    {
        std::vector<ZelMathPointf> line;
        // Odd walls run backwards so that the line goes on where the last wall ended. Wall 0 goes
        // from -length to length; wall 1, one pitch further, goes from length back to -length.
        for (int i = 0; i < 12; ++i)
            for (const float end : {-length, length})
                line.push_back(start + across * (pitch * float(i)) + (along ^ across) * (i % 2 ? -end : end));
        auto* const comb = ZelVisClippingProfile::Create({}, along, -1);
        // The 24 points are read as one row of floats, which needs ZelMathPointf to hold its three
        // coordinates without padding.
        comb->SetPolygon(int(line.size()), line[0].Data());
        return ZelRef<ZelVisClippingGeom>::Take(comb);
    }
    ZelRef<ZelVisClippingGeom> MakeCorner(float size, float place)
    {
        const ZelMathPointf corner(place + Random(size), Random(size), Random(size));
        return ZelRef<ZelVisClippingGeom>::Take(ZelVisClippingTrihedron::Create(
            corner, RandomDirection(), RandomDirection(), RandomDirection(), Random(1) > 0 ? 1 : -1));
    }
    std::mt19937 m_random{1};
};

TEST_F(KeptSpace, AgreesWithItsCells)
{
    for (int scene = 0; scene < 60; ++scene) {
        // Floats near 3000 are about 0.00024 apart, so scene 3, with size 0.1 at that place, has
        // only some hundreds of steps across a shape.
        const float size = scene % 3 == 0 ? 0.1f : 10, place = scene % 2 ? 3000 : 0;
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        for (int i = 0; i < 1 + scene % 4; ++i)
            filter->AddClippingGeom(
                ((i + scene) % 3 == 0 ? MakeCorner(size, place) : MakeCurve(i % 2 ? 1 : 12, size, place)).Get());
        const auto space = filter->GetKeptSpace();
        list<ZelVisTetrahedron> cells;
        ASSERT_EQ(filter->GetTetraedronList(cells), S_OK);
        ASSERT_NE(space, nullptr);
        int wrong = 0;
        for (int i = 0; i < 30; ++i) {
            const ZelMathPoint point(place + 2 * Random(size), 2 * Random(size), 2 * Random(size));
            int inside = 0;
            for (int k = 0; k < cells.Count() && !inside; ++k) {
                // A cell with less volume than this is too flat to settle where a point lies, so
                // it is passed over.
                constexpr double flat = 1e-9;
                int isKept = 0;
                if (filter->GetManager().IsFullTetrahedron(cells[k], isKept) == S_OK && isKept &&
                    cells[k]->GetVolume() >= flat)
                    filter->GetManager().ComputeVertexInsideTetrahedra(point, cells[k], inside);
            }
            wrong += space->Contains(point) != (inside != 0);
        }
        EXPECT_EQ(wrong, 0) << scene;
    }
}

TEST_F(KeptSpace, HasAllTeethOfCombs)
{
    for (int comb = 0; comb < 60; ++comb) {
        const float pitch = comb % 2 ? 0.01f : 5;
        // Every third comb starts about 3000 pitches away, near 15000 for pitch 5 and 30 for pitch
        // 0.01. Float steps there are about a 5000th of the pitch in both cases.
        const ZelMathPointf start = RandomPoint(10 * pitch) + ZelMathVectorf(comb % 3 ? 0 : 3000 * pitch, 0, 0);
        const ZelMathDirectionf along = RandomDirection(), across(along ^ RandomDirection());
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        filter->AddClippingGeom(MakeComb(start, along, across, pitch, pitch * float(2 + comb)).Get());
        const auto space = filter->GetKeptSpace();
        ASSERT_NE(space, nullptr);
        std::string kept;
        // Twelve walls leave 13 gaps, with -1 outside before the first wall and 11 outside after
        // the last. Crossing a wall changes the answer, and as their number is even both outsides
        // are alike.
        for (int i = -1; i < 12; ++i) {
            const ZelMathPoint middle(start + across * (pitch * (float(i) + 0.5f)));
            kept += space->Contains(middle) ? '#' : '-';
            // The nearest wall is half a pitch away, as the closed ends of the teeth are at least
            // two pitches off. A radius of 0.4 stays in its gap, while 0.6 reaches the next one,
            // and one of two neighbours is kept.
            EXPECT_EQ(space->MeetsSphere(middle, 0.4 * pitch), space->Contains(middle)) << comb;
            EXPECT_TRUE(space->MeetsSphere(middle, 0.6 * pitch)) << comb;
        }
        EXPECT_EQ(kept, "#-#-#-#-#-#-#") << comb;
    }
}

TEST_F(KeptSpace, IsFoundWhereCombsCross)
{
    for (int i = 0; i < 30; ++i) {
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        for (int comb = 0; comb < 2; ++comb) {
            const ZelMathDirectionf along = RandomDirection(), across(along ^ RandomDirection());
            // The starts differ by no more than a few pitches, so the walls of both combs cut each
            // other at the scale of the teeth.
            filter->AddClippingGeom(MakeComb(RandomPoint(0.01f), along, across, 0.01f, 0.02f).Get());
        }
        EXPECT_NE(filter->GetKeptSpace(), nullptr) << i;
    }
}

TEST_F(KeptSpace, IsTheSameInMetres)
{
    const auto make = [](float unit) {
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        const auto add = [&](int orientation, std::vector<float> points) {
            for (float& value : points) value *= unit;
            const auto profile =
                ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 1, 0}, orientation));
            profile->SetPolygon(int(points.size() / 3), points.data());
            filter->AddClippingGeom(profile.Get());
        };
        // A thin slice between a plane and a wave
        std::vector<float> wave;
        for (int i = 0; i <= 40; ++i) {
            const float x = float(i) - 20;
            wave.insert(wave.end(), {x, 0, 4 + 2 * std::sin(x / 4)});
        }
        add(-1, wave);
        add(1, {-1000, 0, -4, 1000, 0, -4});
        // The local reference to the filter ends with this call, so the returned space has to keep
        // whatever it needs by itself.
        return filter->GetKeptSpace();
    };
    const auto expected = make(1), space = make(0.001f);
    ASSERT_TRUE(expected && space);
    int kept = 0, different = 0;
    for (int i = 0; i < 2000; ++i) {
        const ZelMathPoint point(Random(18), Random(18), Random(8));
        const bool isKept = expected->Contains(point);
        kept += isKept;
        different += isKept != space->Contains(ZelMathPoint() + 0.001 * (point - ZelMathPoint()));
    }
    // The wave lies at 4 on average and the plane at -4, so about half of the box from -8 to 8 is
    // kept, near 1000 points. The limits rule out a space that takes all or nothing.
    EXPECT_GT(kept, 500);
    EXPECT_LT(kept, 1500);
    // Floats round differently in the two units, so a few points close to a surface may change
    // sides.
    EXPECT_LT(different, 10);
}

TEST_F(KeptSpace, HasThinSlicesOfSmallParts)
{
    for (const float unit : {1.f, 0.001f}) { // of a millimetre
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        for (const int side : {1, -1}) {
            // The walls are 0.05 units apart, just 0.00005 at the smaller unit. The points below
            // lie in the middle of the slice and half its thickness beyond it.
            const float y = side < 0 ? 0 : 0.05f * unit, line[] = {-9 * unit, y, 0, 9 * unit, y, 0};
            const auto profile =
                ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 0, 1}, side));
            profile->SetPolygon(2, line);
            filter->AddClippingGeom(profile.Get());
        }
        const auto space = filter->GetKeptSpace();
        ASSERT_TRUE(space) << unit;
        EXPECT_TRUE(space->Contains({0, 0.025 * unit, 0})) << unit;
        EXPECT_FALSE(space->Contains({0, 0.075 * unit, 0})) << unit;
    }
}

TEST_F(KeptSpace, EndsStraightBehindASmallArcFarFromTheOrigin)
{
    constexpr float far = 200000, radius = 10;
    std::vector<float> line;
    for (int i = 0; i <= 20; ++i) { // its last side leads upwards
        const float angle = float(ZelPI) * float(i) / 20;
        line.insert(line.end(), {far - radius * std::cos(angle), -radius * std::sin(angle), 0});
    }
    const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
    const auto arc = ZelRef<ZelVisClippingProfile>::Take(ZelVisClippingProfile::Create({}, {0, 0, 1}, 1));
    arc->SetPolygon(int(line.size() / 3), line.data());
    filter->AddClippingGeom(arc.Get());
    const auto space = filter->GetKeptSpace();
    ASSERT_TRUE(space);
    constexpr double high = 40, aside = radius + 0.0787 * high; // the last side leans by 4.5 degrees
    // The last side leans out by about 0.12 over its height of 1.56, which leads to 13.15 at
    // height 40. Floats near 200000 are 1/64 apart, and one such step shifts the continued line
    // there by 0.4, so the points keep 2 to either side. Which of them is kept does not matter
    // here.
    EXPECT_NE(space->Contains({far + aside - 2, high, 0}), space->Contains({far + aside + 2, high, 0}));
}
}
