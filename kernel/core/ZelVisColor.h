#pragma once

#include <cstdint>

class ZelVisColorf;

// Colour of four bytes; as one word red comes first, in the most significant byte.
class ZelVisColor {
public:
    uint8_t red, green, blue, alpha;

    ZelVisColor(int r, int g, int b, int a); // clamped to 0 to 255
    explicit ZelVisColor(unsigned int rgba);
    ZelVisColor(const ZelVisColorf& color); // cut off, not rounded
    ZelVisColor(const ZelVisColor&) = default;
    ZelVisColor& operator=(const ZelVisColor&) = default;

    unsigned char Luminance() const;
    ZelVisColor& AlphaBlend(const ZelVisColor& source); // puts the source over this colour, alpha included
    ZelVisColor& Desaturate();

    static constexpr float _ratioToFloat = 1.0f / 255.0f;
    static float GetRatioToFloat() { return _ratioToFloat; }
};

// The same with floats, which always stay within 0 and 1.
class ZelVisColorf {
public:
    float red, green, blue, alpha;

    ZelVisColorf(float r, float g, float b, float a);
    ZelVisColorf(const ZelVisColor& color);

    float Luminance() const;
    ZelVisColorf operator+(const ZelVisColorf& other) const;
    ZelVisColorf operator-(const ZelVisColorf& other) const;
    ZelVisColorf operator*(const ZelVisColorf& other) const;
    ZelVisColorf operator*(float factor) const;
};
