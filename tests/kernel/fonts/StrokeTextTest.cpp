// Texts in a small stroke font: where characters go, and what the layout says about them.
#include "kernel/fonts/ZelFont.h"
#include "kernel/fonts/ZelFontServices.h"
#include "platform/framework/ZelColl.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <fstream>

namespace {
// A box from (0, 0) to (10, 20) for A, one of half the size for b, and "_", on a grid of 20 by 20.
constexpr char font[] = "/ a font for tests\n"
                        "20 20 ZERO VARIABLE\n"
                        "$ 0041 20 0 10 0\n0 0 10 0 0 20 -10 0 0 -20 ;\n"
                        "/ half of it\n\n"
                        "$ 0062 10 0 5 0\n0 0 5 0 0 10 -5 0 0 -10 ;\n"
                        "$ 005F -2 -2 10 0\n0 -2 10 0 128 0 0 0 ;\n"
                        "$ 0041 1 0 1 0\n0 0 1 1 ;\n";

class StrokeText : public testing::Test {
protected:
    static void SetUpTestSuite()
    {
        static const TemporaryFolder folder;
        const std::string root = folder.Path();
        std::filesystem::create_directories(root + "/Stroke");
        std::ofstream(root + "/Stroke/SSS2.font") << font;
        std::ofstream(root + "/Stroke/Bad.font") << "20 20\n$ 0041\n64 0 ;\n";
        setenv("ZelFontPath", root.c_str(), 1);
        unsetenv("ZelUserSettingPath");
        ZelFont::sResetEnvironment();
    }
    // In height 20 a font unit is a model unit.
    static Zel2DGeomTextAttributeSet MakeSet(int horizontal, int vertical, int path, float orientation = 0)
    {
        Zel2DGeomTextAttributeSet set;
        const float position[] = {0, 0};
        ZelFont::sComputeGeomAttributeSet(set, position, "", 20, horizontal, vertical, 1,
                                          ZelFont::sGetFont("SSS2.font", 0), path, orientation, 0.1f, 1, 0, 0,
                                          ZelFont::sGetVisuFontCurrentVersion());
        return set;
    }
};

TEST_F(StrokeText, TheRegistryKnowsFontsByTheirFileNames)
{
    ZelFont* const sss2 = ZelFont::sGetFont("sss2.FONT", 0);
    ASSERT_NE(sss2, nullptr);
    EXPECT_EQ(ZelFont::sGetFont("SSS2.font", 21000), sss2);
    EXPECT_STREQ(ZelFont::sGetDefaultFont(), "SSS2.font");
    ZelListValZelUnicodeString names;
    EXPECT_EQ(ZelFontGetFontList(names), S_OK);
    const char* const own[] = {"Bad.font", "Bad_Italic.font", "SSS2.font", "SSS2_Italic.font"}; // installed ones follow
    for (int i = 0; i < 4; ++i) EXPECT_STREQ(ZelFont::sGetFontName(i + 1), own[i]);
    int bold = 1, italic = 0;
    ZelFont::sGetFontStyle(ZelFont::sGetFont("SSS2_Italic.font", 0)->GetRegistryIndex(), bold, italic);
    EXPECT_EQ(bold, 0);
    EXPECT_EQ(italic, 1);

    testing::internal::CaptureStderr();
    EXPECT_EQ(ZelFont::sGetFont("Bad.font", 0), nullptr);
    EXPECT_EQ(ZelFont::sGetFont("None.font", 0), nullptr);
    EXPECT_EQ(ZelFont::sGetFontName(names.Size() + 1), nullptr);
    const std::string reported = testing::internal::GetCapturedStderr();
    for (const char* text :
         {"a coordinate: 64 is out of range at line 3", "Font None.font does not exist\n", "Font index too big: "})
        EXPECT_NE(reported.find(text), std::string::npos) << text << "\n" << reported;

    testing::internal::CaptureStderr();
    EXPECT_EQ(ZelFont::sGetFont("Bad.font", 0), nullptr);
    EXPECT_EQ(ZelFont::sGetFont("None.font", 0), nullptr);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "each font once, for a drawing has many texts";
}

TEST_F(StrokeText, CharactersLieInsideTheBoxWhereverTheTextRuns)
{
    ZelFont* const sss2 = ZelFont::sGetFont("SSS2.font", 0);
    const ZelUnicodeString text("AbA");
    for (int path = 0; path < 4; ++path)
        for (int horizontal = 0; horizontal < 3; ++horizontal)
            for (int vertical = 0; vertical < 5; ++vertical) {
                SCOPED_TRACE("path " + std::to_string(path) + ", anchor " + std::to_string(horizontal) + " " +
                             std::to_string(vertical));
                Zel2DGeomTextAttributeSet set = MakeSet(horizontal, vertical, path);
                Zel2DGeomTextBoundingBox box;
                sss2->Compute2DGeomTextBoundingBox(text, set, box);
                const auto* lines = reinterpret_cast<const Zel2DGeomTextPolylineList*>(
                    sss2->Tess2DText(0, text.GetLengthInChar(), text.ConvertToUCChar(), set, box));
                ASSERT_EQ(lines->sizes.size(), 3u);
                float low[2] = {1e9f, 1e9f}, high[2] = {-1e9f, -1e9f};
                for (size_t i = 0; i < lines->points.size(); ++i) {
                    low[i % 2] = std::min(low[i % 2], lines->points[i]);
                    high[i % 2] = std::max(high[i % 2], lines->points[i]);
                }
                EXPECT_NEAR(low[0], box.box.xmin, 1e-3);
                EXPECT_NEAR(high[0], box.box.xmax, 1e-3);
                EXPECT_NEAR(low[1], box.box.ymin, 1e-3);
                EXPECT_NEAR(high[1], box.box.ymax, 1e-3);
            }
}

TEST_F(StrokeText, AnchorsAndMeasuresOfALine)
{
    ZelFont* const sss2 = ZelFont::sGetFont("SSS2.font", 0);
    Zel2DGeomTextAttributeSet set = MakeSet(0, 3, 0, 90); // upwards
    Zel2DGeomTextBoundingBox box;
    sss2->Compute2DGeomTextBoundingBox("Ab", set, box);
    EXPECT_FLOAT_EQ(box.length, 10 + 2 + 5);
    EXPECT_FLOAT_EQ(box.top, 20);
    EXPECT_NEAR(box.box.ymax, 17, 1e-3);
    EXPECT_NEAR(box.box.xmin, -20, 1e-3);

    int first = -1, last = -1;
    std::vector<float> a, b;
    const float rectangle[] = {0, 13, 0, 100, 1, -1}; // behind the first character
    sss2->ComputeTextApplicativeMetrics(first, last, a, b, "Ab", set, rectangle);
    EXPECT_EQ(first, 0);
    EXPECT_EQ(last, 1);
    EXPECT_EQ(a.size(), 6u);

    sss2->Compute2DGeomTextBoundingBox("A", MakeSet(0, 3, Zel2DGeomTextAttributeSet::BottomToTop), box);
    EXPECT_LT(box.frame[0], box.frame[4]) << "up its left side first";

    sss2->Compute2DGeomTextBoundingBox("", set, box);
    EXPECT_FLOAT_EQ(box.length, 0);
    Zel2DGeomTextPolylineList lines;
    EXPECT_EQ(sss2->GetTextPolyLine("A\xE2\x82\xAC", set, lines), S_OK); // the euro sign is drawn as "_"
    EXPECT_EQ(lines.sizes, (std::vector<int>{5, 2}));
}
}
