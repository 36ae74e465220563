// What has a size on the screen, below bags that scale.
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/DrawnPixels.h"

#include <functional>

#include <gtest/gtest.h>

namespace {
constexpr int Width = 200, Height = 150;

class SizesOnScreen : public DrawnPixels {
protected:
    SizesOnScreen() : DrawnPixels(Width, Height) {}
};

TEST_F(SizesOnScreen, DoNotDependOnTheBagsAbove)
{
    const struct {
        const char* name;
        std::function<Zel3DRep*(float scale)> make; // sizes in the model are divided by the scale of the bag
    } cases[] = {{"axis",
                  [](float) {
                      Zel4x4Matrix frame;
                      return new Zel3DAxisRep(frame, 10, 3);
                  }},
                 {"axis system",
                  [](float) {
                      return new Zel3DAxisSystemRep({}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1});
                  }},
                 {"plane",
                  [](float) {
                      return new Zel3DPlanRep({}, {1, 0, 0}, {0, 1, 0}, 15);
                  }},
                 {"arc",
                  [](float) {
                      auto* const arc = new Zel3DArcCircleRep({}, {0, 0, 1}, 12, {1, 0, 0}, 0, 6, 0);
                      arc->FixArc(1);
                      return arc;
                  }},
                 {"text",
                  [](float scale) {
                      return new Zel3DCustomRep(new Zel3DAnnotationTextGP({}, "Text", ZelAnchorBaseLeft, 4 / scale, 0),
                                                {});
                  }},
                 {"voxels", [](float scale) {
                      return new ZelVizVoxelRep({}, int(4 / scale), {{{0x81}, {}}, {{0x03, 0x30}, {}}});
                  }}};
    for (const ZelProjectionType type : {ZelPerspective, ZelParallel})
        for (const auto& c : cases) {
            int alone = 0;
            for (const float scale : {1.0f, 0.01f, 0.5f, 2.0f, 4.0f}) {
                auto* const bag = new Zel3DBagRep;
                bag->SetMatrix({{scale, 0, 0}, {0, scale, 0}, {0, 0, scale}, {0, 0, 0}});
                bag->AddChild(*c.make(scale));
                const int count = Draw(
                    new Zel3DViewpoint({10, 20, 30}, {-1, -2, -3}, {0, 1, 0}, 1, 1000, type, std::sqrt(1400.0f)), bag);
                if (scale == 1) alone = count;
                EXPECT_GT(count, 50) << c.name << type;
                EXPECT_NEAR(count, alone, 2) << c.name << type << ' ' << scale;
            }
        }
}

TEST_F(SizesOnScreen, TextsOfDrawingsGrowWithTheBagsAbove)
{
    for (const float height : {3.0f, 5.0f, 7.0f}) {
        int alone = 0;
        for (const float scale : {1.0f, 0.5f, 2.0f}) {
            auto* const bag = new Zel2DBagRep;
            bag->SetMatrix(Zel3x3Matrix({scale, 0}, {0, scale}, {0, 0}));
            const float position[] = {0, 0};
            bag->AddChild(
                *new Zel2DAnnotationTextRep(position, "Text", ZelAnchorBaseLeft, height / scale, 0, nullptr, nullptr));
            const int count = Draw(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 1), bag);
            if (scale == 1) alone = count;
            EXPECT_EQ(count, alone) << height << ' ' << scale;
        }
    }
}

TEST(LargePictures, HaveTheGradientEverywhere)
{
    const auto viewer = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawing", Width, Height, 0));
    viewer->SetGraduatedBackground(1);
    const auto take = [&](int width, int height) { // a column of ten pixels on both sides
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGB));
        ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
        std::vector<int> reds;
        for (int row = height / 20; row < height; row += height / 10)
            for (const int column : {0, width - 1})
                reds.push_back(image->GetPixelsToRead()[3 * (row * width + column)]);
        return reds;
    };
    const std::vector<int> expected = take(Width, Height);
    EXPECT_GT(expected.front(), expected.back() + 50);
    for (const auto& [width, height] :
         {std::pair(3 * Width, 3 * Height), std::pair(6 * Width, Height), std::pair(50, 90)}) {
        const std::vector<int> reds = take(width, height);
        for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(reds[i], expected[i], 8) << width << ' ' << i;
    }
}
}
