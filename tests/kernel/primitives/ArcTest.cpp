#include "kernel/core/TessFlag.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/render/ZelRender.h"
#include "kernel/streaming/ZelStreamer.h"
#include "kernel/supports/ZelSupport.h"

#include <gtest/gtest.h>

namespace {
class PointRender : public ZelRender { // keeps the points of the last line
public:
    using ZelRender::ZelRender;
    void ImmediateDraw3DPolyline(const float* xyz, int count, TessFlag) override
    {
        points.clear();
        for (int i = 0; i < count; ++i, xyz += 3) points.push_back({xyz[0], xyz[1], xyz[2]});
    }
    std::vector<ZelMathPointf> points;
};

const auto fullTurn = float(Zel2PI), halfTurn = float(ZelPI);

TEST(Arc, HasAsManyPointsAsItNeeds)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    const struct {
        float first, second, start, end;
        int sampling;
        int count;
    } cases[] = {{2, 1, 0, fullTurn, 1, 402}, {2, 1, 0, halfTurn, 1, 202}, {0, 0, 0, fullTurn, 1, 0},
                 {2, 1, 0, 1e9f, 1, 402},     {2, 1, NAN, 1, 1, 0},        {INFINITY, 1, 0, 1, 1, 0},
                 {2, 0, 0, fullTurn, 1, 402}};
    for (const auto& c : cases) {
        PointRender render(support);
        Zel3DArcEllipseGP arc({1, 0, 0}, {0, 0, 1}, c.first, c.second, {1, 0, 0}, c.start, c.end, c.sampling);
        arc.ImmediateDraw(render, nullptr, nullptr);
        ASSERT_EQ(int(render.points.size()), c.count) << c.first << ' ' << c.end;
        for (const ZelMathPointf& point : render.points) {
            const float x = (point.x - 1) / 2;
            EXPECT_NEAR(c.second == 0 ? point.y : x * x + point.y * point.y, c.second, 1e-5);
        }
    }
}

TEST(Arc, KeepsAnglesInOrderAndReadsBack)
{
    const Zel3DArcCircleGP across({}, {0, 0, 1}, 2, {1, 0, 0}, -halfTurn / 2, halfTurn / 2, 0);
    EXPECT_NEAR(across.GetStartAngle(), 1.5 * ZelPI, 1e-6);
    EXPECT_NEAR(across.GetEndAngle(), 2.5 * ZelPI, 1e-6);
    Zel3DArcEllipseGP arc({1, 2, 3}, {0, 1, 0}, 2, 3, {0, 0, 1}, 1, 0.5f, 1);
    EXPECT_NEAR(arc.GetEndAngle(), 0.5 + Zel2PI, 1e-6);

    ZelStreamer stream;
    arc.Stream(stream, 0);
    stream.Reset();
    Zel3DArcEllipseGP copy;
    copy.UnStream(stream);
    EXPECT_FALSE(stream.IsCorrupted());
    ZelStreamer first, second;
    arc.Stream(first, 1);
    copy.Stream(second, 1);
    EXPECT_EQ(std::string(first.GetBuffer(), first.GetSize()), std::string(second.GetBuffer(), second.GetSize()));
    ZelStreamer older;
    older.SetVersion(1101600);
    arc.Stream(older, 1);
    EXPECT_EQ(older.GetSize(), 1u);
}
}
