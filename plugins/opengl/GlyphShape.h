#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace zel {
// A character as the server draws it, from the bottom up: 255 for ink, else 0.
struct GlyphPixels {
    int width, height;
    std::vector<uint8_t> ink = std::vector<uint8_t>(size_t(width) * size_t(height));

    uint8_t& At(int x, int y) { return ink[size_t(y) * size_t(width) + size_t(x)]; }
    bool Has(int x, int y) const
    {
        return x >= 0 && y >= 0 && x < width && y < height && ink[size_t(y) * size_t(width) + size_t(x)];
    }
};

// The same for larger pictures, where each pixel is a square of many: so many texels along its side as the detail says.
// A letter of the usual font is drawn from its outline. The borders of other characters become smooth.
GlyphPixels RefineGlyph(const GlyphPixels& glyph, int detail, uint16_t letter); // 0: another one
}
