#include "kernel/supports/ZelCharacterFont.h"
#include "platform/framework/ZelUnicodeString.h"
#include "tests/support/Surroundings.h"
#include "tests/support/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <X11/Xlib.h>

namespace {
// Stays open: a server starts anew when its last client leaves, and refuses others meanwhile.
Display* const display = XOpenDisplay(nullptr);

TEST(ZelCharacterFont, MeasuresTextsByTheirCharacters)
{
    const ZelCharacterFont font(display);
    const auto width = [&](const char* text, int index) {
        int width, height, descent;
        font.GetStringSize(text, &width, &height, &descent, index);
        EXPECT_EQ(height, font.GetHeight(index));
        return width;
    };
    ASSERT_GT(font.GetHeight(0), 0);
    EXPECT_EQ(width("", 0), 0);
    EXPECT_EQ(width("ab", 3), width("a", 3) + width("b", 3));
    EXPECT_EQ(width("a\u65e5b", 0), width("ab", 0) + width("\u65e5", 0));
    EXPECT_GT(width("\u65e5", 0), 0);

    int index = font.GetFontIndex(1000);
    EXPECT_EQ(index, 6);
    EXPECT_EQ(font.GetFontIndex(float(font.GetHeight(6))), 6);
    EXPECT_EQ(font.GetFontIndex(1), 0);
}

TEST(ZelCharacterFont, TakesItsFontsFromTheCatalogue)
{
    const TemporaryFolder folder;
    folder.Write("Visualization.msg", "ZelCharacterFont.Font2=fixed\nZelCharacterFont.Dbcs3=fixed\n"
                                      "ZelCharacterFont.Font4=there-is-no-such-font\n");
    const EnvironmentVariable catalogues("ZelMsgCatalogPath", folder.Path().c_str());
    const EnvironmentVariable language("LANG", "en_US.UTF-8");
    const ZelCharacterFont font(display);
    XFontStruct* fixed = XLoadQueryFont(display, "fixed");
    EXPECT_EQ(font.GetHeight(2), fixed->ascent + fixed->descent);
    EXPECT_NE(font.GetFont(3), font.GetFont(3 + ZelCharacterFont::SizeCount));
    EXPECT_EQ(font.GetFont(5), font.GetFont(5 + ZelCharacterFont::SizeCount));
    EXPECT_NE(font.GetFont(4), nullptr);
    XFreeFont(display, fixed);
}

TEST(ZelCharacterFont, HasLettersBeyondTheWesternOnes)
{
    const EnvironmentVariable catalogues("ZelMsgCatalogPath", nullptr);
    for (const char* locale : {"C", "ru_RU.UTF-8", "ja_JP.UTF-8"}) {
        const EnvironmentVariable language("LANG", locale);
        const ZelCharacterFont font(display);
        for (int size = 0; size < ZelCharacterFont::SizeCount; ++size) {
            const XChar2b letter{0x04, 0x16}; // Cyrillic
            int direction, ascent, descent;
            XCharStruct ink;
            XTextExtents16(static_cast<XFontStruct*>(font.GetFont(size + ZelCharacterFont::SizeCount)), &letter, 1,
                           &direction, &ascent, &descent, &ink);
            EXPECT_GT(ink.rbearing, ink.lbearing) << locale << size;
        }
    }
}

} // namespace
