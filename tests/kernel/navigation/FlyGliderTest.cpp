// The flight model with numbers alone.
#include "kernel/navigation/ZelFlyGlider.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <random>

namespace {

void ExpectFrame(const ZelFlyGlider& glider)
{
    EXPECT_NEAR(glider._sight * glider._up, 0, 1e-5);
    EXPECT_NEAR(glider._sight * glider._left, 0, 1e-5);
    EXPECT_NEAR((glider._up ^ glider._sight) * glider._left, 1, 1e-5);
}

TEST(FlyGlider, ReachesWhatItPredictsAndKeepsItsFrame)
{
    std::mt19937 random(5);
    const auto number = [&](double from, double to) {
        return float(from + (to - from) * double(random()) / 4294967296.0);
    };
    for (int flight = 0; flight < 50; ++flight) {
        ZelFlyGlider glider;
        glider.SetVelocity(number(-3, 3));
        glider.Accelerate(number(-0.1, 0.1));
        glider.Turn(number(-0.5, 0.5));
        glider.Pull(number(-0.5, 0.5));
        glider.Bank(number(-0.5, 0.5));
        glider._gravityOn = int(random() % 2);
        glider._gravityStep = {0, 0, -1};
        glider._drift = {number(-1, 1), 0, 0};
        if (random() % 3 == 0) glider._spinVector = {0, 0.1f, 0.1f};
        if (random() % 2) glider.RevertWay();
        for (int step = 0; step < 100; ++step) {
            const unsigned int milliseconds = random() % 100;
            const ZelMathPointf expected = glider.GetNextPosition(milliseconds);
            EXPECT_EQ(glider.GetNextPosition(milliseconds), expected);
            glider.UpdatePosition(milliseconds);
            EXPECT_EQ(glider._eyePosition, expected);
            glider.UpdateSpeed(milliseconds);
        }
        ExpectFrame(glider);
    }
}

TEST(FlyGlider, WalksLevelAndFalls)
{
    ZelFlyGlider glider;
    glider._sight = ZelMathDirectionf(1, 0, 1); // it looks up
    glider.SetVelocity(std::sqrt(2.f));
    glider._gravityOn = 1;
    glider._gravityStep = {0, 0, -1};
    glider._onGround = 1;
    glider.UpdatePosition(60);
    EXPECT_NEAR(glider._eyePosition.x, 2, 1e-5);
    EXPECT_NEAR(glider._eyePosition.z, 0, 1e-5);
    glider._onGround = 0;
    glider.UpdatePosition(0);
    glider.UpdatePosition(0);
    EXPECT_NEAR(glider._eyePosition.z, -3, 1e-5); // 1, then 2
}

TEST(FlyGlider, AddsItsAnglesUpInAbsoluteMode)
{
    ZelFlyGlider glider;
    glider.SetAbsoluteMode(1);
    glider.Turn(0.1f);
    glider.UpdateSpeed(30);
    glider.UpdateSpeed(30);
    EXPECT_NEAR(glider._sight.y, std::sin(0.2), 1e-6);
}

TEST(FlyGlider, NeverBreaksACamera)
{
    const auto view = ZelRef<Zel3DViewpoint>::Take(new Zel3DViewpoint);
    view->Set({1, 2, 3}, {1, 0, 0}, {0, 0, 1});
    view->SetProjectionDirectionAs(ZelMathDirectionf(1, 0.2f, 0));
    ZelFlyGlider glider;
    glider.UpdateFromViewpoint(*view);
    glider.Turn(float(ZelPIBY2));
    glider.UpdateSpeed(30);
    glider.UpdateViewpoint(*view);
    EXPECT_NEAR(view->GetSightDirection().y, 1, 1e-6);
    EXPECT_LT((view->GetProjectionDirection() - ZelMathDirectionf(-0.2f, 1, 0)).Norm(), 1e-6);

    glider.Bank(std::numeric_limits<float>::quiet_NaN());
    glider.UpdateSpeed(30);
    glider.UpdateViewpoint(*view);
    EXPECT_NEAR(view->GetSightDirection().y, 1, 1e-6);
    EXPECT_EQ(glider._up, view->GetUpDirection());

    glider._eyePosition.x = std::numeric_limits<float>::infinity();
    glider.UpdateViewpoint(*view);
    EXPECT_EQ(view->GetOrigin(), ZelMathPointf(1, 2, 3));
    EXPECT_EQ(glider._eyePosition, ZelMathPointf());
}
}
