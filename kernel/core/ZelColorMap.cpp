#include "kernel/core/ZelColorMap.h"

#include "kernel/settings/ZelVisualizationSettings.h"

#include <algorithm>

namespace {

using Color = float[3];

struct DefaultTable {
    Color colors[256] = {};

    constexpr void Set(int index, float red, float green, float blue)
    {
        colors[index][0] = red, colors[index][1] = green, colors[index][2] = blue;
    }

    constexpr DefaultTable()
    {
        constexpr float ramp[15] = {0.06f, 0.13f, 0.2f,  0.26f, 0.33f, 0.4f,  0.46f, 0.53f,
                                    0.6f,  0.66f, 0.73f, 0.8f,  0.86f, 0.93f, 1};

        Set(0, 0, 0, 0);
        Set(1, 0.26f, 0.4f, 0.33f);
        Set(2, 1, 0.46f, 0);
        Set(3, 1, 1, 1);
        Set(4, 1, 0, 0);
        Set(5, 0, 1, 0);
        Set(6, 0, 0.4f, 1);
        Set(7, 0.86f, 0.86f, 0);

        // Greys, the pure and mixed colours, then the three pale ones.
        for (int k = 0; k < 15; ++k) {
            const float v = ramp[k], w = k == 4 ? 0.26f : v;
            Set(8 + k, v, k == 4 ? 0.26f : v, k == 4 ? 0.26f : v);
            Set(23 + k, w, 0, 0);
            Set(38 + k, 0, w, 0);
            Set(53 + k, 0, 0, w);
            Set(68 + k, w, w, 0);
            Set(83 + k, w, 0, w);
            Set(98 + k, 0, w, w);
            Set(113 + k, v, 0.5f, 0.5f);
            Set(128 + k, 0.5f, v, 0.5f);
            Set(143 + k, 0.5f, 0.5f, v);
        }
        for (int index = 158; index < ZelColorEdgeHighlight; ++index) Set(index, 0.5f, 0.5f, 0.5f);

        Set(ZelColorEdgeHighlight, 1, 0, 0);
        Set(ZelColorUpdateNeeded, 1, 0, 0);
        Set(ZelColorHandle, 0, 1, 0);
        Set(ZelColorCyan, 0, 0.9f, 0.9f);
        Set(ZelColorMagenta, 0.9f, 0, 0.9f);
        Set(ZelColorYellow, 0.86f, 0.86f, 0);
        Set(ZelColorBlue, 0, 0.4f, 1);
        Set(ZelColorGreen, 0, 1, 0);
        Set(ZelColorRed, 1, 0, 0);
        Set(ZelColorWhite, 1, 1, 1);
        Set(ZelColorBlack, 0, 0, 0);
        Set(ZelColorPrehighlight, 0.8f, 0, 0);
        Set(ZelColorHighlight, 1, 0.46f, 0);
        Set(ZelColorLowlight, 0.26f, 0.4f, 0.33f);
        Set(ZelColorForeground, 1, 1, 1);
        Set(ZelColorBackground, 0, 0, 0.2f);
        Set(ZelColorTrueColor, 0, 0, 0);
    }
};

constexpr DefaultTable defaults;

bool isInside(int index) { return index >= 0 && index < 256; }

} // namespace

ZelColorMap::ZelColorMap()
{
    std::copy_n(&defaults.colors[0][0], 256 * 3, &m_colors[0][0]);

    const auto take = [this](int index, void (*getSetting)(unsigned int*, unsigned int*, unsigned int*)) {
        int color[3];
        GetColor(index, &color[0], &color[1], &color[2]);
        unsigned int red = unsigned(color[0]), green = unsigned(color[1]), blue = unsigned(color[2]);
        getSetting(&red, &green, &blue);
        SetColor(index, int(red), int(green), int(blue));
    };
    take(ZelColorBackground, ZelGetBackgroundRGB);
    take(ZelColorHighlight, ZelGetSelectedElementRGB);
    take(ZelColorLowlight, ZelGetUnderIntensifiedRGB);
    take(ZelColorHandle, ZelGetHandlesRGB);
    take(ZelColorUpdateNeeded, ZelGetUpdateNeededRGB);
    take(ZelColorEdgeHighlight, ZelGetSelectedEdgeRGB);
}

ZelColorMap::ZelColorMap(const ZelColorMap& other)
{
    *this = other;
    const float* background = m_colors[ZelColorBackground];
    SetColor(ZelColorBackground, background[0], background[1], background[2]);
}

int ZelColorMap::GetForegroundColor(const float red, const float green, const float blue) const
{
    const float r = red * 255, g = green * 255, b = blue * 255;
    const float average = (r + g + b) / 3, luma = 0.3f * r + 0.59f * g + 0.11f * b;
    return (25 * average + 75 * luma) / 100 >= 100 ? ZelColorBlack : ZelColorWhite;
}

void ZelColorMap::SetColor(const int index, const int red, const int green, const int blue)
{
    SetColor(index, float(red) / 255.0f, float(green) / 255.0f, float(blue) / 255.0f);
}

void ZelColorMap::SetColor(const int index, const float red, const float green, const float blue)
{
    if (!isInside(index)) return;
    m_colors[index][0] = red, m_colors[index][1] = green, m_colors[index][2] = blue;

    if (index == ZelColorBackground)
        std::copy_n(m_colors[GetForegroundColor(red, green, blue)], 3, m_colors[ZelColorForeground]);
}

void ZelColorMap::GetColor(const int index, float* red, float* green, float* blue) const
{
    static constexpr Color black = {};
    const Color& color = isInside(index) ? m_colors[index] : black;
    *red = color[0], *green = color[1], *blue = color[2];
}

void ZelColorMap::GetColor(const int index, int* red, int* green, int* blue) const
{
    float r, g, b;
    GetColor(index, &r, &g, &b);
    *red = int(r * 255), *green = int(g * 255), *blue = int(b * 255);
}
