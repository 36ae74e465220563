#include "kernel/navigation/VirtualBall.h"
#include "kernel/core/Zel4x4Matrix.h"

#include <gtest/gtest.h>

#include <random>

using namespace zel;

namespace {

const ZelMathPointf eye(0, 0, 100); // rays of a perspective camera that looks along -z

PointerRay RayTo(float x, float y) { return {eye + (ZelMathPointf(x, y, 0) - eye) * 0.1f, {x, y, 0}}; }

TEST(VirtualBall, KeepsWhatWasGrabbedUnderThePointer)
{
    const zel::VirtualBall ball{{3, -2, 0}, 10};
    std::mt19937 random(1);
    std::uniform_real_distribution<float> place(-6, 6);
    for (int i = 0; i < 1000; ++i) {
        const PointerRay from = RayTo(3 + place(random), -2 + place(random));
        const PointerRay to = RayTo(3 + place(random), -2 + place(random));
        ZelMathPointf grabbed, under;
        ASSERT_TRUE(ball.GetPoint(from, grabbed));
        ASSERT_TRUE(ball.GetPoint(to, under));
        EXPECT_NEAR(grabbed.DistanceTo(ball.center), ball.radius, 1e-4);

        // The camera turns, and its rays with it.
        const Zel4x4Matrix turn(ball.GetTurn(from, to), ball.center);
        if ((grabbed - ball.center) * (under - ball.center) < 0) continue; // more than a quarter turn
        EXPECT_LT((turn * under).DistanceTo(grabbed), 1e-3);
    }
}

TEST(VirtualBall, GoesOverItsEdge)
{
    const zel::VirtualBall ball{{0, 0, 0}, 10};
    const auto parallel = [](float x) { return PointerRay{{x, 0, 50}, {x, 0, -50}}; };
    ZelMathPointf point;
    EXPECT_TRUE(ball.GetPoint(parallel(10), point));
    EXPECT_NEAR(point.x, 10, 1e-4);
    EXPECT_FALSE(ball.GetPoint(parallel(20), point)); // one radius further: one radian
    EXPECT_NEAR(point.x, 10 * std::cos(1), 1e-4);
    EXPECT_NEAR(point.z, -10 * std::sin(1), 1e-4);

    EXPECT_EQ(ball.GetTurn(parallel(3), parallel(3)), ZelMathVectorf());
    const ZelMathVectorf about = ball.GetTurnAbout({0, 1, 0}, RayTo(1, 2), RayTo(4, -3));
    EXPECT_EQ(about.x, 0);
    EXPECT_NE(about.y, 0);
    EXPECT_EQ(about.z, 0);
}

} // namespace
