// What has a size on the screen, below bags that scale.
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/core/ZelColorIndex.h"
#include "kernel/core/ZelSymbolType.h"
#include "kernel/core/ZelVisAdvancedHighlightData.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DBagRep.h"
#include "kernel/drawing2d/Zel2DImagePixelRep.h"
#include "kernel/drawing2d/Zel2DLineRep.h"
#include "kernel/drawing2d/Zel2DPointRep.h"
#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/drawing2d/Zel2DTo3DRep.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/reps/Zel3DArcEllipseRep.h"
#include "kernel/reps/Zel3DAxisRep.h"
#include "kernel/reps/Zel3DAxisSystemRep.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/Zel3DCuboidRep.h"
#include "kernel/reps/Zel3DCustomRep.h"
#include "kernel/reps/Zel3DLineRep.h"
#include "kernel/reps/Zel3DPlanRep.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/reps/ZelVizBasePathElementRep.h"
#include "kernel/reps/ZelVizVoxelRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/DrawnPixels.h"
#include "tests/support/AllEffects.h"

#include <climits>
#include <functional>
#include <set>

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

// --- Pictures that are larger than their window ---

// The pixels in the middle of those that stand for one of the window.
std::vector<std::array<int, 3>> TakePicture(ZelVizViewer& viewer, int scale)
{
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(scale * Width, scale * Height, ZelPixelImageRGB));
    ZelRef<ZelSupport>::Take(createSupport(viewer.GetSupport(), image.Get()))->Draw();
    std::vector<std::array<int, 3>> pixels;
    for (int i = 0; i < Width * Height; ++i) {
        const int column = i % Width * scale + scale / 2, row = i / Width * scale + scale / 2;
        const unsigned char* const p = image->GetPixelsToRead() + 3 * (row * scale * Width + column);
        pixels.push_back({p[0], p[1], p[2]});
    }
    return pixels;
}

// Pixels of one picture that the other one doesn't have there or beside it, where places are rounded.
int CountMissing(const std::vector<std::array<int, 3>>& picture, const std::vector<std::array<int, 3>>& other)
{
    int missing = 0;
    for (int y = 1; y + 1 < Height; ++y)
        for (int x = 1; x + 1 < Width; ++x) {
            bool found = false;
            for (int near = 0; near < 9 && !found; ++near) {
                const auto &a = picture[size_t(y * Width + x)],
                           &b = other[size_t((y + near / 3 - 1) * Width + x + near % 3 - 1)];
                found = std::abs(a[0] - b[0]) + std::abs(a[1] - b[1]) + std::abs(a[2] - b[2]) < 12;
            }
            missing += !found;
        }
    return missing;
}

Zel2DBagRep* MakeSheet()
{
    auto* const sheet = new Zel2DBagRep;
    const auto add = [sheet](Zel2DRep* rep, int red, int green, int blue) {
        rep->SetColorRGBA(red, green, blue, 255);
        sheet->AddChild(*rep);
        return rep;
    };
    add(new Zel2DLineRep({-40, -30}, {40, -30}), 0, 0, 0);
    add(new Zel2DLineRep({-40, -25}, {40, 30}), 200, 0, 0)->SetThickness(4);
    add(new Zel2DLineRep({-40, 30}, {40, 30}), 0, 0, 200)->SetLineType(4);
    const float corner[] = {-35, 5}, second[] = {10, -20}, place[] = {-30, -15};
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(16, 12, ZelPixelImageRGB));
    for (int i = 0; i < 16 * 12; ++i) image->GetPixelsToModify()[3 * i + i % 16 / 8] = 255;
    image->SetXPixelSize(1);
    image->SetYPixelSize(1);
    sheet->AddChild(*new Zel2DImagePixelRep(corner, image.Get(), 1, 0, 0, 0));
    sheet->AddChild(*new Zel2DImagePixelRep(second, image.Get(), 0, 5, 0, 0));
    add(new Zel2DAnnotationTextRep(place, "Text", ZelAnchorBaseLeft, 0, 0, nullptr, nullptr), 0, 0, 0);
    add(new Zel2DSymbolRep({25, 15}, 5, FILLED_SQUARE, 0), 0, 120, 0); // in millimetres of the screen
    return sheet;
}

TEST(LargePictures, ShowTheSameAsTheWindow)
{
    const auto check = [](ZelVizViewer& viewer, const char* name) {
        const auto picture = TakePicture(viewer, 1);
        for (const int scale : {3, 5}) {
            const auto larger = TakePicture(viewer, scale);
            EXPECT_LE(CountMissing(picture, larger), 20) << name << scale;
            EXPECT_LE(CountMissing(larger, picture), 20) << name << scale;
        }
    };
    const auto flat = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawing", Width, Height, 0));
    flat->SetGraduatedBackground(1);
    Zel2DBagRep* const sheet = MakeSheet();
    flat->AddRep(sheet);
    flat->ReframeOn(-50, 50, -40, 40);
    check(*flat, "drawing");
    flat->RemoveRep(sheet);
    sheet->Destroy();

    const auto space = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Scene", Width, Height, 0));
    space->SetGraduatedBackground(1);
    auto* const plane = new Zel2DTo3DRep(MakeSheet(), {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, Zel2DTo3DRep::Fixed);
    space->AddRep(plane);
    space->GetMain3DViewpoint()->Set({0, 0, 0}, {0, 0, -1}, {0, 1, 0});
    space->Reframe();
    check(*space, "scene");
    space->GetMain3DViewpoint()->SetStretchRectangle({20, 30, 120, 90});
    check(*space, "pane");
    space->RemoveRep(plane);
    plane->Destroy();
}

TEST(LargePictures, HaveMarksWithStraightBorders)
{
    const auto viewer = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawing", Width, Height, 0));
    Zel2DPointRep cross({0, 0}, CROSS);
    cross.SetColorRGBA(255, 0, 0, 255);
    viewer->AddRep(&cross);
    const auto count = [&](int scale) { // in pixels of the window
        const auto image =
            ZelRef<ZelPixelImage>::Take(new ZelPixelImage(scale * Width, scale * Height, ZelPixelImageRGB));
        ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
        int found = 0;
        const unsigned char* pixel = image->GetPixelsToRead();
        for (int i = 0; i < scale * scale * Width * Height; ++i, pixel += 3)
            found += pixel[0] == 255 && pixel[1] == 0 && pixel[2] == 0;
        return float(found) / float(scale * scale);
    };
    EXPECT_EQ(count(1), 13);
    EXPECT_NEAR(count(6), 17.8, 1.5); // two strokes as wide as a pixel, one across the other
    viewer->RemoveRep(&cross);
}

// Letters of the outline font and, as the last two, others. A row that crosses a round or slanted border ends where the
// picture's pixels allow, not where the window's do.
TEST(LargePictures, HaveLettersWithFineBorders)
{
    const auto viewer = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawing", Width, Height, 0));
    struct Letter {
        int left = INT_MAX, right = 0, bottom = INT_MAX, top = 0, ink = 0;
        std::set<int> ends; // of its rows, within a pixel of the window
    };
    const auto take = [&](int scale) {
        const int width = scale * Width, height = scale * Height;
        const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGB));
        ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
        const auto isRed = [&](int x, int y) {
            const unsigned char* const pixel = image->GetPixelsToRead() + 3 * (size_t(y) * size_t(width) + size_t(x));
            return pixel[0] == 255 && !pixel[1] && !pixel[2];
        };
        Letter letter;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x + 1 < width; ++x) {
                if (!isRed(x, y)) continue;
                letter.left = std::min(letter.left, x), letter.right = std::max(letter.right, x + 1);
                letter.bottom = std::min(letter.bottom, y), letter.top = std::max(letter.top, y + 1);
                ++letter.ink;
                if (!isRed(x + 1, y)) letter.ends.insert((x + 1) % scale);
            }
        return letter;
    };
    constexpr int scale = 4;
    for (const char* text : {"O", "A", "\u00C5", "\u03A9", "\u2264"}) {
        const float middle[] = {0, 0};
        Zel2DAnnotationTextRep rep(middle, text, ZelAnchorBaseLeft, 0, 0, nullptr, nullptr);
        rep.SetColorRGBA(255, 0, 0, 255);
        viewer->AddRep(&rep);
        viewer->ReframeOn(-1, 1, -1, 1);
        const Letter small = take(1), large = take(scale);
        viewer->RemoveRep(&rep);
        EXPECT_GT(small.ink, 10) << text;
        EXPECT_NEAR(large.left, scale * small.left, scale / 2) << text;
        EXPECT_NEAR(large.right, scale * small.right, scale / 2) << text;
        EXPECT_NEAR(large.bottom, scale * small.bottom, scale / 2) << text;
        EXPECT_NEAR(large.top, scale * small.top, scale / 2) << text;
        EXPECT_NEAR(large.ink / double(scale * scale * small.ink), 1, 0.5) << text;
        EXPECT_GT(large.ends.size(), 2u) << text;
    }
}

TEST(LargePictures, HaveEachStrokeOfSmallLetters)
{
    const auto viewer = ZelRef<ZelViz2DViewer>::Take(new ZelViz2DViewer("Drawing", Width, Height, 0));
    const std::string strokes(30, '|');
    const float left[] = {-90, 0};
    Zel2DAnnotationTextRep rep(left, strokes.c_str(), ZelAnchorBaseLeft, 12, 0, nullptr, nullptr);
    rep.SetColorRGBA(255, 0, 0, 255);
    viewer->AddRep(&rep);
    viewer->ReframeOn(-Width / 2, Width / 2, -Height / 2, Height / 2);
    constexpr int width = Width * 12 / 5, height = Height * 12 / 5;
    const auto image = ZelRef<ZelPixelImage>::Take(new ZelPixelImage(width, height, ZelPixelImageRGB));
    ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
    const unsigned char* const row = image->GetPixelsToRead() + size_t(3 * width * (height / 2 + 8));
    size_t found = 0;
    for (int x = 1; x < width; ++x) found += row[3 * x] == 255 && row[3 * x - 3] != 255;
    EXPECT_EQ(found, strokes.size());
    viewer->RemoveRep(&rep);
}

// A line in a corner, where both faces come towards the eye; and outlines around a part.
TEST(LargePictures, HaveLinesAndOutlinesInProportion)
{
    ZelSupport::SetAlgoFactory(ZelRef<AllEffects>::Take(new AllEffects).Get());
    const auto viewer = ZelRef<ZelViz3DViewer>::Take(new ZelViz3DViewer("Scene", Width, Height, 0));
    Zel3DCuboidRep floor({0, 0, 0}, {10, 0, 0}, {0, 10, 0}, {0, 0, 1}, ZelColorWhite),
        wall({0, 9, 1}, {10, 0, 0}, {0, 1, 0}, {0, 0, 6}, ZelColorWhite),
        part({12, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}, ZelColorWhite);
    Zel3DLineRep line({0, 9, 1}, {10, 9, 1});
    ZelGraphicAttributeSet edge;
    edge.SetColorRGBA(255, 0, 0, 255);
    edge.SetGeometryKind(ZelKindEdge); // else it is drawn over everything
    line.SetGraphicAttributes(edge);
    const std::initializer_list<Zel3DRep*> reps{&floor, &wall, &part, &line};
    for (Zel3DRep* const rep : reps) viewer->AddRep(rep);
    const auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath);
    path->AddRep(&part, 1);
    ZelVizBasePathElementRep highlight(path.Get(), 1);
    highlight.SetHighlightMode(1, 0);
    viewer->GetMain3DViewpoint()->AddRepForHighlight(&highlight);
    const ZelVisAdvancedHighlightData outlines;
    viewer->GetSupport()->ActivateAdvancedHighlight(1, outlines);
    viewer->GetMain3DViewpoint()->Set({0, 0, 0}, {0.5f, 0.7f, -0.6f}, {0, 0, 1});
    viewer->Reframe();

    const ZelVisColor colors[] = {{255, 0, 0, 255}, outlines._firstColor, outlines._secondColor};
    const auto count = [&](int scale) { // in pixels of the window
        const auto image =
            ZelRef<ZelPixelImage>::Take(new ZelPixelImage(scale * Width, scale * Height, ZelPixelImageRGB));
        ZelRef<ZelSupport>::Take(createSupport(viewer->GetSupport(), image.Get()))->Draw();
        std::array<float, 3> found{};
        const unsigned char* pixel = image->GetPixelsToRead();
        for (int i = 0; i < scale * scale * Width * Height; ++i, pixel += 3)
            for (size_t k = 0; k < found.size(); ++k)
                if (pixel[0] == colors[k].red && pixel[1] == colors[k].green && pixel[2] == colors[k].blue)
                    found[k] += 1 / float(scale * scale);
        return found;
    };
    const auto expected = count(1), found = count(6);
    for (size_t k = 0; k < found.size(); ++k) {
        EXPECT_GT(expected[k], 40) << k;
        EXPECT_NEAR(found[k] / expected[k], 1, 0.2) << k;
    }
    viewer->GetMain3DViewpoint()->EmptyHighlightBag();
    for (Zel3DRep* const rep : reps) viewer->RemoveRep(rep);
    ZelSupport::SetAlgoFactory(ZelRef<ZelSupportAlgoFactory>::Take(new ZelSupportAlgoFactory).Get());
}
}
