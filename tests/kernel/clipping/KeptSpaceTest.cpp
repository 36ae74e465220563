#include "kernel/clipping/VisKeptSpace.h"
#include "kernel/clipping/ZelVisClippingProfile.h"
#include "kernel/clipping/ZelVisClippingTrihedron.h"
#include "kernel/clipping/ZelVisTetrahedron.h"
#include "kernel/clipping/l_ZelVisClippingSectionsFilter.h"
#include "platform/framework/ZelRef.h"

#include <cmath>
#include <random>
#include <vector>

#include <gtest/gtest.h>

namespace {
class KeptSpace : public testing::Test {
protected:
    float Random(float size) { return std::uniform_real_distribution<float>(-size, size)(m_random); }
    ZelMathPointf RandomPoint(float size) { return {Random(size), Random(size), Random(size)}; }
    ZelMathDirectionf RandomDirection() { return ZelMathDirectionf(Random(1), Random(1), Random(1)); }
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
        const float size = scene % 3 == 0 ? 0.1f : 10, place = scene % 2 ? 3000 : 0;
        const auto filter = ZelRef<l_ZelVisClippingSectionsFilter>::Take(l_ZelVisClippingSectionsFilter::Create());
        for (int i = 0; i < 1 + scene % 4; ++i)
            filter->AddClippingGeom(
                ((i + scene) % 3 == 0 ? MakeCorner(size, place) : MakeCurve(i % 2 ? 1 : 12, size, place)).Get());
        const auto space = filter->GetKeptSpace();
        list<ZelVisTetrahedron> cells;
        ASSERT_EQ(filter->GetKeptTetrahedra(cells), S_OK);
        ASSERT_NE(space, nullptr);
        int wrong = 0;
        for (int i = 0; i < 300; ++i) {
            const ZelMathPoint point(place + 2 * Random(size), 2 * Random(size), 2 * Random(size));
            int inside = 0;
            for (int k = 0; k < cells.Count() && !inside; ++k)
                filter->GetManager().ComputeVertexInsideTetrahedra(point, cells[k], inside);
            wrong += space->Contains(point) != (inside != 0);
        }
        EXPECT_EQ(wrong, 0) << scene;
    }
}
}
