#include "plugins/opengl/GlyphShape.h"

#include <gtest/gtest.h>

#include <string>

using namespace zel;

namespace {
constexpr int Detail = 4;

GlyphPixels Parse(const std::vector<std::string>& rows) // from the top down, as one reads them
{
    GlyphPixels glyph{int(rows[0].size()), int(rows.size())};
    for (int y = 0; y < glyph.height; ++y)
        for (int x = 0; x < glyph.width; ++x)
            glyph.At(x, y) = rows[size_t(glyph.height - 1 - y)][size_t(x)] == '#' ? 255 : 0;
    return glyph;
}

TEST(GlyphShape, KeepsStraightStrokesToThePixel)
{
    for (const GlyphPixels& glyph : {Parse({" #####  ", " #      ", " ####   ", " #      ", " #####  "}),
                                     Parse({"  #  ", "  #  ", " ### ", "  #  ", "  #  ", "  #  "}),
                                     Parse({" #### ", " #  # ", " #  # ", " #### "})}) {
        GlyphPixels fine = RefineGlyph(glyph, Detail, 0);
        ASSERT_EQ(fine.width, Detail * glyph.width);
        ASSERT_EQ(fine.height, Detail * glyph.height);
        for (int y = 0; y < fine.height; ++y)
            for (int x = 0; x < fine.width; ++x)
                EXPECT_EQ(fine.Has(x, y), glyph.Has(x / Detail, y / Detail)) << glyph.width << ' ' << x << ' ' << y;
    }
}

TEST(GlyphShape, MakesSlopesOfSteps)
{
    const GlyphPixels fine =
        RefineGlyph(Parse({"        ## ", "      ##   ", "    ##     ", "  ##       ", "##         "}), Detail, 0);
    int last = 0;
    for (int y = Detail; y < fine.height - Detail; ++y) { // its ends are rounded
        int begin = 0, ink = 0;
        while (!fine.Has(begin, y)) ++begin;
        for (int x = 0; x < fine.width; ++x) ink += fine.Has(x, y);
        EXPECT_NEAR(ink, 2 * Detail, 1) << y;
        if (y > Detail) EXPECT_NEAR(begin - last, 2, 1) << y;
        last = begin;
    }
}
}
