// The fonts that come with the library.
#include "kernel/fonts/ZelFont.h"
#include "kernel/render/ZelVizDisplayContext.h"
#include "platform/framework/ZelRef.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

namespace {
class InstalledFonts : public testing::Test {
protected:
    InstalledFonts() { ZelFont::sResetEnvironment(); }
    ~InstalledFonts() override { ZelFont::sResetEnvironment(); }

    const EnvironmentVariable m_path{"ZelFontPath", nullptr}, m_user{"ZelUserSettingPath", nullptr};
};

TEST_F(InstalledFonts, TheStandardFontHasTheCharactersOfEurope)
{
    ZelFont* const font = ZelFont::sGetFont("SSS2.font", ZelFont::sGetVisuFontCurrentVersion());
    ASSERT_NE(font, nullptr);
    for (int code = 0x20; code < 0x100; ++code) {
        const bool isControl = code >= 0x7F && code < 0xA0;
        EXPECT_NE(font->HasCharacter(static_cast<unsigned short>(code)), int(isControl)) << code;
    }
    for (const char16_t character : u"ąčďęěğıłńőřșťůűżŒ–—‘’‚“”„…•€≤≥≠≈⌀")
        if (character) EXPECT_TRUE(font->HasCharacter(character)) << int(character);
    EXPECT_EQ(font->GetCapHeight(), 100);
}

TEST_F(InstalledFonts, EveryLineTypeThatNeedsAPatternHasOne)
{
    const auto context = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    ZelFont* const font = InitLineFont(context.Get());
    ASSERT_NE(font, nullptr);
    int patterns = 0;
    for (int number = 1; number <= 63; ++number) {
        unsigned short pattern = 0, ratio = 0, type = 0;
        context->GetLinetype(number, &pattern, &ratio, &type);
        if (type != 2) continue;
        ++patterns;
        SCOPED_TRACE(number);
        ASSERT_TRUE(font->HasCharacter(pattern));
        Zel2DGeomTextAttributeSet set;
        const float position[] = {0, 0};
        ZelUnicodeString text;
        text.BuildFromUCChar(&pattern, 1);
        ZelFont::sComputeGeomAttributeSet(set, position, text, 4, 0, 2, 1, font, 0, 0, 0, 1, 0, 0, 0);
        Zel2DGeomTextBoundingBox box;
        font->Compute2DGeomTextBoundingBox(text, set, box);
        EXPECT_GT(box.length, 1);
        EXPECT_NEAR(box.middle, 0, 1e-5) << "lies on the line";
    }
    EXPECT_EQ(patterns, 11);
}

TEST_F(InstalledFonts, ContextsMayBringTheirOwnLineTypes)
{
    const TemporaryFolder folder;
    folder.Write("mine.font", "20 20 ZERO\n$ 005F\n0 0 10 0 ;\n");
    const auto own = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    own->SetLineTypeFontName("mine.font", folder.Path().c_str());
    const auto bad = ZelRef<ZelVizDisplayContext>::Take(new ZelVizDisplayContext);
    bad->SetLineTypeFontName("none.font", folder.Path().c_str());

    unsigned int serials[2] = {}; // what was made of a font's letters stays good as long as the font
    for (int round = 0; round < 2; ++round) {
        ASSERT_NE(InitLineFont(nullptr), nullptr);
        EXPECT_TRUE(InitLineFont(nullptr)->HasCharacter('F'));
        ASSERT_NE(InitLineFont(own.Get()), nullptr);
        EXPECT_FALSE(InitLineFont(own.Get())->HasCharacter('F'));
        EXPECT_EQ(InitLineFont(bad.Get()), nullptr);
        for (const auto* context : {own.Get(), static_cast<ZelVizDisplayContext*>(nullptr)}) {
            unsigned int& serial = serials[context == nullptr];
            const unsigned int now = InitLineFont(context)->GetSerial();
            EXPECT_EQ(now, round == 0 ? now : serial) << "read again";
            serial = now;
        }
    }
    EXPECT_TRUE(InitLineFont(nullptr)->HasCharacter('F')) << "the others keep theirs";
}
}
