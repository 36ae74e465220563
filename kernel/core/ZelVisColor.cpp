/*
 * Converts colours between bytes, packed words and floats and does arithmetic on them, with each
 * channel kept in its range. The float operators return through the constructor with four floats,
 * so sums above 1 and differences below 0 are cut off there, in alpha as in the other channels.
 */
#include "kernel/core/ZelVisColor.h"

#include <algorithm>

namespace {

uint8_t toByte(float value) { return value >= 255 ? 255 : value > 0 ? uint8_t(value) : 0; } // not a number gives 0
float toUnit(float value) { return value >= 1 ? 1 : value > 0 ? value : 0; }

} // namespace

ZelVisColor::ZelVisColor(int r, int g, int b, int a)
    : red(uint8_t(std::clamp(r, 0, 255))), green(uint8_t(std::clamp(g, 0, 255))), blue(uint8_t(std::clamp(b, 0, 255))),
      alpha(uint8_t(std::clamp(a, 0, 255)))
{
}

ZelVisColor::ZelVisColor(unsigned int rgba)
    : red(uint8_t(rgba >> 24)), green(uint8_t(rgba >> 16)), blue(uint8_t(rgba >> 8)), alpha(uint8_t(rgba))
{
}

ZelVisColor::ZelVisColor(const ZelVisColorf& color)
    : red(toByte(color.red * 255)), green(toByte(color.green * 255)), blue(toByte(color.blue * 255)),
      alpha(toByte(color.alpha * 255))
{
}

// The weights add up to 1, so the result stays within a byte; pure red gives 76.245 and is cut off
// to 76.
unsigned char ZelVisColor::Luminance() const { return toByte(0.587f * green + 0.299f * red + 0.114f * blue); }

ZelVisColor& ZelVisColor::AlphaBlend(const ZelVisColor& source)
{
    const float share = source.alpha * _ratioToFloat;
    // With a source alpha of 128 the share is 0.502, so red 200 over 100 gives 150. Alpha is mixed
    // the same way: 128 over an opaque 255 leaves 191, not 255.
    const auto blend = [share](uint8_t above, uint8_t below) { return toByte(above * share + below * (1 - share)); };
    red = blend(source.red, red);
    green = blend(source.green, green);
    blue = blend(source.blue, blue);
    alpha = blend(source.alpha, alpha);
    return *this;
}

ZelVisColor& ZelVisColor::Desaturate()
{
    // The luminance is read before any of the three channels is written; alpha stays as it is.
    red = green = blue = Luminance();
    return *this;
}

ZelVisColorf::ZelVisColorf(float r, float g, float b, float a)
    : red(toUnit(r)), green(toUnit(g)), blue(toUnit(b)), alpha(toUnit(a))
{
}

ZelVisColorf::ZelVisColorf(const ZelVisColor& color)
    : red(color.red * ZelVisColor::_ratioToFloat), green(color.green * ZelVisColor::_ratioToFloat),
      blue(color.blue * ZelVisColor::_ratioToFloat), alpha(color.alpha * ZelVisColor::_ratioToFloat)
{
}

float ZelVisColorf::Luminance() const { return 0.587f * green + 0.299f * red + 0.114f * blue; }

ZelVisColorf ZelVisColorf::operator+(const ZelVisColorf& other) const
{
    return {red + other.red, green + other.green, blue + other.blue, alpha + other.alpha};
}

ZelVisColorf ZelVisColorf::operator-(const ZelVisColorf& other) const
{
    return {red - other.red, green - other.green, blue - other.blue, alpha - other.alpha};
}

ZelVisColorf ZelVisColorf::operator*(const ZelVisColorf& other) const
{
    return {red * other.red, green * other.green, blue * other.blue, alpha * other.alpha};
}

ZelVisColorf ZelVisColorf::operator*(float factor) const
{
    return {red * factor, green * factor, blue * factor, alpha * factor};
}
