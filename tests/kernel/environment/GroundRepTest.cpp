#include "kernel/environment/ZelGroundRep.h"
#include "kernel/render/Zel3DBoundingBoxRender.h"
#include "kernel/supports/ZelSupport.h"
#include "platform/mathematics/ZelMathTransformation.h"
#include "tests/support/RecordingRender.h"

#include <gtest/gtest.h>

namespace {
class GroundSquare : public testing::Test {
protected:
    void ExpectBox(ZelGroundRep& ground, const ZelMathPointf& min, const ZelMathPointf& max)
    {
        Zel3DBoundingBoxRender render(m_support, ZelMathTransformation());
        ground.Draw(render, 0);
        ZelMathPointf foundMin, foundMax;
        EXPECT_EQ(render.GetBoundingBox(foundMin, foundMax), S_OK);
        EXPECT_NEAR(foundMin.DistanceTo(min) + foundMax.DistanceTo(max), 0, 1e-4)
            << foundMin.x << " " << foundMin.y << " " << foundMin.z << " to " << foundMax.x << " " << foundMax.y << " "
            << foundMax.z;
    }

    ZelSupport m_support{100, 100, nullptr};
};

TEST_F(GroundSquare, LiesWhereItsOriginAndItsVerticalSay)
{
    const ZelMathDirectionf up(0, 0, 1);
    ZelGroundRep ground({1, 2, 3}, up, 10, 1, 1, 0, 0, 1), below({1, 2, 3}, up, 10, 1, 0, 0, 0, 1);
    ExpectBox(ground, {-9, -8, 3}, {11, 12, 3});
    ExpectBox(below, {-9, -8, -7}, {11, 12, -7});

    ground.Translate(2);
    ground.Translate(2);
    ZelGroundRep copy(ground);
    ExpectBox(copy, {-9, -8, 5}, {11, 12, 5});

    below.SetVertical({1, 0, 0});
    EXPECT_EQ(below.GetNewOrigin(), ZelMathPointf(1, 2, 3));
    below.SetVertical({1, 1, 1});
    EXPECT_GT(below.GetBoundingElement().radius, 0);
    Zel3DBoundingBoxRender render(m_support, ZelMathTransformation());
    below.Draw(render, 0);
    ZelMathPointf min, max;
    EXPECT_EQ(render.GetBoundingBox(min, max), S_OK);
    EXPECT_GT(max.DistanceTo(min), 20) << "the diagonal has no plane of its own";
}

TEST_F(GroundSquare, HasAFaceTwoFamiliesOfLinesAndAxes)
{
    const auto draw = [&](ZelGroundRep& ground) {
        RecordingRender render(m_support, RecordingRender::Primitives, 1);
        ground.Draw(render, 0);
        return render.Take();
    };
    ZelGroundRep all({0, 0, 0}, {0, 0, 1}, 10, 1, 1, 1, 1, 1), lines({0, 0, 0}, {0, 0, 1}, 10, 0, 1, 1, 0, 1);
    EXPECT_EQ(draw(all), "Zel3DPlanarFaceGP Zel3DLineGP Zel3DLineGP Zel3DLineGP");
    EXPECT_EQ(draw(lines), "Zel3DLineGP Zel3DLineGP");
}
}
