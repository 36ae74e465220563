#include "kernel/core/ZelColorSpaces.h"

#include <algorithm>
#include <cmath>

namespace {
// Also a NaN becomes 0.
float clamped(float x) { return x > 1 ? 1 : x > 0 ? x : 0; }

float toFloat(float x) { return x; }
float toFloat(int x) { return float(x) / 255; }
void store(float x, float* out) { *out = x; }
void store(float x, int* out) { *out = int(x * 255 + 0.5f); }

// Any mixture of integers and floats, through the conversion between floats.
template<class In, class Out>
void convert(void (*conversion)(float, float, float, float*, float*, float*), In a, In b, In c, Out* x, Out* y, Out* z)
{
    float results[3];
    conversion(toFloat(a), toFloat(b), toFloat(c), &results[0], &results[1], &results[2]);
    store(results[0], x);
    store(results[1], y);
    store(results[2], z);
}

float hueOf(float r, float g, float b, float highest, float range)
{
    const float sixths = r == highest ? (g - b) / range : g == highest ? 2 + (b - r) / range : 4 + (r - g) / range;
    const float hue = sixths / 6;
    return hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
}
}

void ZelConvertFloatRGBToFloatHSL(float r, float g, float b, float* hOut, float* sOut, float* lOut)
{
    r = clamped(r), g = clamped(g), b = clamped(b);
    const float highest = std::max({r, g, b}), lowest = std::min({r, g, b});
    const float sum = highest + lowest, range = highest - lowest;
    *lOut = sum * 0.5f;
    *hOut = *sOut = 0;
    if (range == 0) return;

    *sOut = range / (*lOut > 0.5f ? 2 - sum : sum);
    *hOut = hueOf(r, g, b, highest, range);
}

float H_to_RGB(float m1, float m2, float hue)
{
    if (hue < 0)
        hue += 1;
    else if (hue > 1)
        hue -= 1;
    if (6 * hue < 1) return m1 + (m2 - m1) * 6 * hue;
    if (2 * hue < 1) return m2;
    if (3 * hue < 2) return m1 + (m2 - m1) * (4 - 6 * hue);
    return m1;
}

void ZelConvertFloatHSLToFloatRGB(float h, float s, float l, float* rOut, float* gOut, float* bOut)
{
    h = clamped(h), s = clamped(s), l = clamped(l);
    *rOut = *gOut = *bOut = l;
    if (s == 0) return;

    const float m2 = l <= 0.5f ? l * (1 + s) : l + s - l * s, m1 = 2 * l - m2;
    constexpr float third = 1.0f / 3.0f;
    *rOut = H_to_RGB(m1, m2, h + third);
    *gOut = H_to_RGB(m1, m2, h);
    *bOut = H_to_RGB(m1, m2, h - third);
}

void ZelConvertFloatRGBToFloatHSV(float r, float g, float b, float* hOut, float* sOut, float* vOut)
{
    r = clamped(r), g = clamped(g), b = clamped(b);
    const float highest = std::max({r, g, b});
    const float range = std::max(highest - std::min({r, g, b}), 1e-6f); // greys keep a trace of saturation
    *vOut = highest;
    *hOut = *sOut = 0;
    if (highest == 0) return;

    *sOut = range / highest;
    *hOut = hueOf(r, g, b, highest, range);
}

void ZelConvertFloatHSVToFloatRGB(float h, float s, float v, float* rOut, float* gOut, float* bOut)
{
    h = clamped(h), s = clamped(s), v = clamped(v);
    const float sixths = h == 1 ? 0 : h * 6, sector = std::floor(sixths), f = sixths - sector;
    const float p = v * (1 - s), q = v * (1 - s * f), t = v * (1 - s * (1 - f));
    const float colours[6][3] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
    const float* colour = colours[int(sector)];
    *rOut = colour[0];
    *gOut = colour[1];
    *bOut = colour[2];
}

void ZelConvertIntRGBToIntHSL(int r, int g, int b, int* hOut, int* sOut, int* lOut)
{
    convert(ZelConvertFloatRGBToFloatHSL, r, g, b, hOut, sOut, lOut);
}

void ZelConvertIntHSLToIntRGB(int h, int s, int l, int* rOut, int* gOut, int* bOut)
{
    convert(ZelConvertFloatHSLToFloatRGB, h, s, l, rOut, gOut, bOut);
}

void ZelConvertIntRGBToFloatHSL(int r, int g, int b, float* hOut, float* sOut, float* lOut)
{
    convert(ZelConvertFloatRGBToFloatHSL, r, g, b, hOut, sOut, lOut);
}

void ZelConvertFloatHSLToIntRGB(float h, float s, float l, int* rOut, int* gOut, int* bOut)
{
    convert(ZelConvertFloatHSLToFloatRGB, h, s, l, rOut, gOut, bOut);
}

void ZelConvertFloatRGBToIntHSL(float r, float g, float b, int* hOut, int* sOut, int* lOut)
{
    convert(ZelConvertFloatRGBToFloatHSL, r, g, b, hOut, sOut, lOut);
}

void ZelConvertIntHSLToFloatRGB(int h, int s, int l, float* rOut, float* gOut, float* bOut)
{
    convert(ZelConvertFloatHSLToFloatRGB, h, s, l, rOut, gOut, bOut);
}

void ZelConvertIntRGBToIntHSV(int r, int g, int b, int* hOut, int* sOut, int* vOut)
{
    convert(ZelConvertFloatRGBToFloatHSV, r, g, b, hOut, sOut, vOut);
}

void ZelConvertIntHSVToIntRGB(int h, int s, int v, int* rOut, int* gOut, int* bOut)
{
    convert(ZelConvertFloatHSVToFloatRGB, h, s, v, rOut, gOut, bOut);
}

void ZelConvertIntRGBToFloatHSV(int r, int g, int b, float* hOut, float* sOut, float* vOut)
{
    convert(ZelConvertFloatRGBToFloatHSV, r, g, b, hOut, sOut, vOut);
}

void ZelConvertFloatHSVToIntRGB(float h, float s, float v, int* rOut, int* gOut, int* bOut)
{
    convert(ZelConvertFloatHSVToFloatRGB, h, s, v, rOut, gOut, bOut);
}

void ZelConvertFloatRGBToIntHSV(float r, float g, float b, int* hOut, int* sOut, int* vOut)
{
    convert(ZelConvertFloatRGBToFloatHSV, r, g, b, hOut, sOut, vOut);
}

void ZelConvertIntHSVToFloatRGB(int h, int s, int v, float* rOut, float* gOut, float* bOut)
{
    convert(ZelConvertFloatHSVToFloatRGB, h, s, v, rOut, gOut, bOut);
}

void ZelConvertIntRBGToFloatHSV(int r, int g, int b, float* hOut, float* sOut, float* vOut)
{
    ZelConvertIntRGBToFloatHSV(r, g, b, hOut, sOut, vOut);
    *hOut *= 360;
}
