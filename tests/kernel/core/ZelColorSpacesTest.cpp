/*
 * Pins the conversions between RGB and the two models built on hue, HSL and HSV. Single colours
 * with a known result come first, then integer colours go to floats and back and must return
 * unchanged. The unit of the hue depends on the function: a fraction of a turn between floats, 0
 * to 255 in integer HSL, degrees in ZelConvertIntRBGToFloatHSV.
 */
#include "kernel/core/ZelColorSpaces.h"

#include <gtest/gtest.h>

#include <limits>

namespace {
using Conversion = void (*)(float, float, float, float*, float*, float*);

TEST(ZelColorSpaces, ConvertKnownColours)
{
    const float nan = std::numeric_limits<float>::quiet_NaN(), third = 1.0f / 3;
    // Channels out of range are clamped and NaN counts as 0, so {1.5, -0.2, NaN} is pure red. The
    // saturation of mid grey must lie within 1e-6 of 2e-6, so an exact 0 would fail.
    struct Case {
        Conversion conversion;
        float in[3], out[3];
    } const cases[] = {
        {ZelConvertFloatRGBToFloatHSL, {1, 0, 0}, {0, 1, 0.5f}},
        {ZelConvertFloatRGBToFloatHSL, {0, 1, 0}, {third, 1, 0.5f}},
        {ZelConvertFloatRGBToFloatHSL, {1, 0, 1}, {5.0f / 6, 1, 0.5f}},
        {ZelConvertFloatRGBToFloatHSL, {1.5f, -0.2f, nan}, {0, 1, 0.5f}},
        {ZelConvertFloatRGBToFloatHSL, {1, 1, 1}, {0, 0, 1}},
        {ZelConvertFloatHSLToFloatRGB, {0.7f, 0, 0.3f}, {0.3f, 0.3f, 0.3f}},
        {ZelConvertFloatHSLToFloatRGB, {2 * third, 1, 0.25f}, {0, 0, 0.5f}},
        {ZelConvertFloatRGBToFloatHSV, {0, 0, 0}, {0, 0, 0}},
        {ZelConvertFloatRGBToFloatHSV, {0.5f, 0.5f, 0.5f}, {0, 2e-6f, 0.5f}},
        {ZelConvertFloatHSVToFloatRGB, {1, 1, 0.5f}, {0.5f, 0, 0}},
        {ZelConvertFloatHSVToFloatRGB, {0.99999994f, 1, 1}, {1, 0, 0}},
    };
    for (const Case& c : cases) {
        float out[3];
        c.conversion(c.in[0], c.in[1], c.in[2], &out[0], &out[1], &out[2]);
        for (int i = 0; i < 3; ++i) EXPECT_NEAR(out[i], c.out[i], 1e-6) << "case " << &c - cases << ", component " << i;
    }
}

TEST(ZelColorSpaces, IntegersComeBackThroughFloats)
{
    // The steps 15, 17 and 51 divide 255, so 0 and 255 both occur in each channel.
    for (int r = 0; r < 256; r += 15)
        for (int g = 0; g < 256; g += 17)
            for (int b = 0; b < 256; b += 51) {
                float h, s, x;
                int back[3];
                ZelConvertIntRGBToFloatHSL(r, g, b, &h, &s, &x);
                ZelConvertFloatHSLToIntRGB(h, s, x, &back[0], &back[1], &back[2]);
                ASSERT_TRUE(back[0] == r && back[1] == g && back[2] == b);
                ZelConvertIntRGBToFloatHSV(r, g, b, &h, &s, &x);
                ZelConvertFloatHSVToIntRGB(h, s, x, &back[0], &back[1], &back[2]);
                ASSERT_TRUE(back[0] == r && back[1] == g && back[2] == b);
            }
    int h, s, l;
    // Clamps to (255, 0, 0); half of 255 is 127.5, which has to become 128.
    ZelConvertIntRGBToIntHSL(300, -5, 0, &h, &s, &l);
    EXPECT_TRUE(h == 0 && s == 255 && l == 128);
    // Green lies a third of a turn on: 255 / 3 = 85.
    ZelConvertIntRGBToIntHSL(0, 255, 0, &h, &s, &l);
    EXPECT_EQ(h, 85);
    float degrees, saturation, value;
    ZelConvertIntRBGToFloatHSV(0, 0, 255, &degrees, &saturation, &value);
    EXPECT_NEAR(degrees, 240, 1e-3);
}
}
