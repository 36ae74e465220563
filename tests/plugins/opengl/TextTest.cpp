// Texts of drawings on a picture.
#include "kernel/core/ZelInheritance.h"
#include "kernel/drawing2d/Zel2DAnnotationTextGP.h"
#include "kernel/drawing2d/Zel2DCustomRep.h"
#include "kernel/drawing2d/Zel2DGeometricTextGP.h"
#include "kernel/fonts/ZelFont.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/plugins/opengl/Pictures.h"
#include "tests/support/Surroundings.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {
constexpr int Width = 400, Height = 200;

TEST(Texts, FillTheirBoxInStrokesAndInOutlines)
{
    const EnvironmentVariable path("ZelFontPath", nullptr), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    const auto support = CreatePictureSupport(Width, Height);
    support->SetBackgroundColor(0, 0, 0);
    auto* const viewpoint = new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height); // a unit is a pixel
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    support->AddViewpoint(viewpoint, 1);

    int inkOfStrokes = 0;
    for (const char* name : {"SSS2.font", "DejaVuSans.ttf", "NimbusSans-Bold.otf"}) {
        const bool isStroke = name[0] == 'S';
        SCOPED_TRACE(name);
        testing::internal::CaptureStderr();
        ZelFont* const font = ZelFont::sGetFont(name, 0);
        testing::internal::GetCapturedStderr();
        if (!font) continue; // not on this machine
        const float position[] = {0, 0};
        auto* const text = new Zel2DGeometricTextGP(position, "HxgH", 70, 1, 2, 1, font, 0, 0, -10000, 1, 0, 0,
                                                    ZelFont::sGetVisuFontCurrentVersion());
        float corners[8];
        text->GetBoundingBox(corners);
        ZelGraphicAttributeSet set;
        set.SetTrueColor(0xFFFFFFFF);
        auto* const rep = new Zel2DCustomRep(text, set);
        rep->SetColorRGBA(255, 255, 255, 255);
        viewpoint->AddRep(rep);

        const auto picture = DrawPicture(*support);
        viewpoint->ResetFilledDisplayLists();

        int left = Width, right = 0, ink = 0;
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                if (picture->GetPixelsToRead()[4 * (y * Width + x)] > 128) {
                    left = std::min(left, x);
                    right = std::max(right, x);
                    ++ink;
                }
        EXPECT_NEAR(left, Width / 2 + corners[0], isStroke ? 2 : 12) << "outlines have a margin";
        EXPECT_NEAR(right, Width / 2 + corners[2], isStroke ? 2 : 12);
        if (isStroke)
            inkOfStrokes = ink;
        else
            EXPECT_GT(ink, 3 * inkOfStrokes) << "filled";
        viewpoint->RemoveRep(rep);
        rep->Destroy();
    }
    support->RemoveViewpoint(viewpoint);
    viewpoint->Release();
    ZelFont::sResetEnvironment();
}

// White text on black, a unit a pixel, the origin in the middle.
int CountInk(ZelSupport& support, ZelGraphicPrimitive* text, unsigned int alpha = 255,
             unsigned int forced = ZelInheritTransparency)
{
    support.SetBackgroundColor(0, 0, 0);
    const auto viewpoint = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 2.f / Height));
    viewpoint->SetZoomType(ZelZoomHalfHeight);
    support.AddViewpoint(viewpoint.Get(), 1);
    auto* const rep = new Zel2DCustomRep(text, {});
    rep->SetColorRGBA(255, 255, 255, alpha);
    rep->SetTransparentMode(alpha < 255);
    rep->SetInheritanceMode(forced);
    viewpoint->AddRep(rep);
    const auto picture = DrawPicture(support);
    viewpoint->ResetFilledDisplayLists();
    viewpoint->RemoveRep(rep);
    rep->Destroy();
    support.RemoveViewpoint(viewpoint.Get());
    const unsigned char* const pixels = picture->GetPixelsToRead();
    int ink = 0;
    for (int i = 0; i < Width * Height; ++i) ink += pixels[4 * i] > 128;
    return ink;
}

TEST(Texts, KeepTheirDecimalPointsWhenTheyAreSmall)
{
    const EnvironmentVariable path("ZelFontPath", nullptr), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    const auto support = CreatePictureSupport(Width, Height);
    for (const char* name : {"SSS2.font", "DejaVuSans.ttf", "NimbusRoman-Italic.otf"}) {
        testing::internal::CaptureStderr();
        ZelFont* const font = ZelFont::sGetFont(name, 0);
        testing::internal::GetCapturedStderr();
        if (!font) continue; // not on this machine
        for (const float height : {4.f, 6.f, 7.f, 15.f})
            for (int i = 0; i < 25; ++i) {
                const float position[] = {0.2f * float(i % 5), 0.2f * float(i / 5)};
                const int ink =
                    CountInk(*support, new Zel2DGeometricTextGP(position, ".", height, 0, 3, 1, font, 0, 0, -10000, 1,
                                                                0, 0, ZelFont::sGetVisuFontCurrentVersion()));
                EXPECT_GE(ink, 1) << name << " " << height << " high, from " << position[0] << " " << position[1];
                EXPECT_LE(ink, 9);
            }
    }
}

TEST(Texts, KeepTheSignsOfNumbersAndExponents)
{
    const EnvironmentVariable path("ZelFontPath", nullptr), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    const auto support = CreatePictureSupport(Width, Height);
    const char *const usual = "DejaVuSans.ttf", *const thin = "P052-Italic.otf";
    const struct {
        const char *name, *character;
        float height;
        int least, most; // pixels
    } cases[] = {{usual, "-", 9, 3, 8},
                 {usual, "\u207B", 9, 3, 10},
                 {usual, "\u00B3", 9, 11, 15}, // with less it reads as another, with more as an 8
                 {thin, "-", 8.5f, 2, 8}};
    for (const auto& [name, character, height, least, most] : cases) {
        testing::internal::CaptureStderr();
        ZelFont* const font = ZelFont::sGetFont(name, 0);
        testing::internal::GetCapturedStderr();
        if (!font) GTEST_SKIP() << name << " is not on this machine";
        for (int i = 0; i < 50; ++i) { // between the middles of pixels
            const float position[] = {0, 0.02f * float(i)};
            const int ink =
                CountInk(*support, new Zel2DGeometricTextGP(position, character, height, 0, 3, 1, font, 0, 0, -10000, 1,
                                                            0, 0, ZelFont::sGetVisuFontCurrentVersion()));
            EXPECT_GE(ink, least) << character << " in " << name << " from " << position[1];
            EXPECT_LE(ink, most) << character << " in " << name << " from " << position[1];
        }
    }
}

TEST(Texts, FadeWithTheirSignsAndExponents)
{
    const EnvironmentVariable path("ZelFontPath", nullptr), user("ZelUserSettingPath", nullptr);
    ZelFont::sResetEnvironment();
    const auto support = CreatePictureSupport(Width, Height);
    testing::internal::CaptureStderr();
    ZelFont* const font = ZelFont::sGetFont("DejaVuSans.ttf", 0);
    testing::internal::GetCapturedStderr();
    if (!font) GTEST_SKIP() << "not on this machine";
    const auto make = [&](const char* text, float y) {
        const float position[] = {0, y};
        return new Zel2DGeometricTextGP(position, text, 10, 0, 3, 1, font, 0, 0, -10000, 1, 0, 0,
                                        ZelFont::sGetVisuFontCurrentVersion());
    };
    for (const ZelInheritanceBit forced : {ZelInheritTransparency, ZelInheritColor})
        EXPECT_EQ(CountInk(*support, make("-10\u207B\u00B2", 0), 70, forced), 0) << forced;
    for (int i = 0; i < 10; ++i)
        EXPECT_GE(CountInk(*support, make("\u207B", 0.1f * float(i)), 140), 3) << "from " << 0.1f * float(i);
}

TEST(Texts, OfASizeInPixelsNeedNoWindow)
{
    const auto makeText = [] {
        return new Zel2DAnnotationTextGP({0, 0}, "Note", ZelAnchorBottomLeft, 0, 0, nullptr, nullptr);
    };
    ZelCharacterFont* const before = CreatePictureSupport(Width, Height)->GetCharacterFont();
    ZelSupport::SetCharacterFont(nullptr); // as in a process that has never had one
    EXPECT_GT(CountInk(*CreatePictureSupport(Width, Height), makeText()), 30);
    ZelCharacterFont* const own = CreatePictureSupport(Width, Height)->GetCharacterFont();
    ZelSupport::SetCharacterFont(before);
    if (own) own->Destroy();
}
}
