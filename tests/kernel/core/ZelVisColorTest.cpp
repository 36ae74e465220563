/*
 * Checks colours with integer and with float channels, and the colour map that is addressed by
 * index. Conversions and arithmetic must end within the range of the channels whatever comes in.
 * In the map the foreground entry is derived from the background, so the order in which entries
 * are set matters.
 */
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelColorMap.h"

#include <gtest/gtest.h>
#include <limits>

namespace {

void expectColor(const ZelVisColor& color, int red, int green, int blue, int alpha)
{
    EXPECT_EQ(color.red, red);
    EXPECT_EQ(color.green, green);
    EXPECT_EQ(color.blue, blue);
    EXPECT_EQ(color.alpha, alpha);
}

// Compares the three channels at once, so a failure prints the whole colour with its index.
void expectEntry(const ZelColorMap& map, int index, int red, int green, int blue)
{
    int r, g, b;
    map.GetColor(index, &r, &g, &b);
    EXPECT_TRUE(r == red && g == green && b == blue) << index << ": " << r << ' ' << g << ' ' << b;
}

} // namespace

TEST(ZelVisColor, ConvertsAndClamps)
{
    const float notANumber = std::numeric_limits<float>::quiet_NaN();
    expectColor({300, -5, 128, 255}, 255, 0, 128, 255);
    // The packed form has red in the highest byte and alpha in the lowest.
    expectColor(ZelVisColor(0x01020304u), 1, 2, 3, 4);
    // 0.5 * 255 = 127.5 is cut to 127 and not rounded.
    expectColor(ZelVisColorf(0.5f, 1, 0, 1), 127, 255, 0, 255);
    expectColor(ZelVisColorf(1.2f, -0.1f, notANumber, 1), 255, 0, 0, 255);
    for (int value = 0; value < 256; ++value) // there and back loses nothing
        EXPECT_NEAR(ZelVisColor(ZelVisColorf(ZelVisColor(value, 0, 0, 0))).red, value, 1);
}

TEST(ZelVisColor, BlendsAndDesaturates)
{
    // AlphaBlend changes the colour itself, so each call starts from the previous result. The
    // alpha is blended like the other channels: 128 * 128 / 255 gives 64.
    ZelVisColor color(0, 0, 0, 0);
    expectColor(color.AlphaBlend({255, 0, 0, 128}), 128, 0, 0, 64);
    expectColor(color.AlphaBlend({1, 2, 3, 0}), 128, 0, 0, 64);
    expectColor(color.AlphaBlend({1, 2, 3, 255}), 1, 2, 3, 255);
    // The weights are 0.299, 0.587 and 0.114: 2.99 + 11.74 + 3.42 = 18.15, cut to 18. The alpha
    // isn't touched.
    expectColor(ZelVisColor(10, 20, 30, 40).Desaturate(), 18, 18, 18, 40);
    EXPECT_EQ(ZelVisColor(255, 0, 0, 0).Luminance(), 76);
    EXPECT_EQ(ZelVisColor(0, 255, 0, 0).Luminance(), 149);
    EXPECT_EQ(ZelVisColor(0, 0, 255, 0).Luminance(), 29);
}

TEST(ZelVisColorf, ArithmeticStaysWithinTheRange)
{
    const ZelVisColorf a(0.8f, 0.5f, 0.5f, 1), b(0.5f, 0.6f, 0.2f, 1);
    EXPECT_EQ((a + b).red, 1);
    EXPECT_FLOAT_EQ((a + b).blue, 0.7f);
    EXPECT_EQ((a - b).green, 0);
    EXPECT_EQ((a * 3).red, 1);
    EXPECT_FLOAT_EQ((a * b).red, 0.4f);
}

TEST(ZelColorMap, TheForegroundFollowsTheBackground)
{
    ZelColorMap map;
    // Brightness as the eye sees it decides: yellow gets black, but full blue is still dark enough
    // for white. Among greys the change lies between 0.35 and 0.4.
    const struct {
        float red, green, blue;
        int foreground;
    } cases[] = {{1, 1, 1, ZelColorBlack},          {1, 1, 0, ZelColorBlack},
                 {0.4f, 0.4f, 0.4f, ZelColorBlack}, {0.35f, 0.35f, 0.35f, ZelColorWhite},
                 {0, 0, 0.2f, ZelColorWhite},       {0, 0, 1, ZelColorWhite}};
    for (const auto& c : cases) EXPECT_EQ(map.GetForegroundColor(c.red, c.green, c.blue), c.foreground) << c.red;

    map.SetColor(ZelColorBackground, 255, 255, 255);
    expectEntry(map, ZelColorForeground, 0, 0, 0);
    map.SetColor(ZelColorBlack, 0, 51, 0); // counts from the next background on
    expectEntry(map, ZelColorForeground, 0, 0, 0);
    // The copy works out its foreground anew and so picks up the changed black, which the map
    // itself doesn't show yet.
    expectEntry(ZelColorMap(map), ZelColorForeground, 0, 51, 0);
}

TEST(ZelColorMap, HasItsDefaultsAndIgnoresIndicesOutside)
{
    ZelColorMap map;
    // Floats from 0 to 1 and integers up to 255 go through different overloads, and both have to
    // check the index.
    map.SetColor(-1, 1.0f, 1.0f, 1.0f);
    map.SetColor(256, 255, 255, 255);
    // GetColor must write black even for these indices, because expectEntry passes it
    // uninitialised variables.
    expectEntry(map, -1, 0, 0, 0);
    expectEntry(map, 256, 0, 0, 0);

    expectEntry(map, 12, 84, 66, 66);
    expectEntry(map, 27, 66, 0, 0);
    expectEntry(map, 117, 84, 127, 127);
    expectEntry(map, 157, 127, 127, 255);
    expectEntry(map, 158, 127, 127, 127);
}
