#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

#include <algorithm>

namespace zel {
// What a view is drawn on: the size and the pixels of a window, and the part of it that the view is stretched to.
struct Screen {
    struct Rectangle { // in pixels, from the lower left corner of the window
        int x = 0, y = 0, width = 0, height = 0;
        bool IsSet() const { return width > 0 && height > 0; }
    };

    float width = 0, height = 0; // pixels
    float density = 1;           // pixels per millimetre
    float aspect = 1;            // a pixel's width divided by its height
    Rectangle part;              // unset: the whole window

    float GetRatio() const { return width / height * aspect; }

    // A view in a part of the window is computed as if it filled the window's height. Pixels beside the part count as
    // those of its edge.
    ZelMathPoint2Df FromPart(const ZelMathPoint2Df& pixel) const
    {
        if (!HasPart()) return pixel;
        const float scale = height / part.height, left = float(part.x), top = height - part.y - part.height;
        return {scale * (std::clamp(pixel.x, left, left + part.width) - left) + (width - scale * part.width) / 2,
                scale * (std::clamp(pixel.y, top, top + part.height) - top)};
    }
    ZelMathPoint2Df ToPart(const ZelMathPoint2Df& pixel) const
    {
        if (!HasPart()) return pixel;
        const float scale = part.height / height;
        return {(pixel.x - (width - part.width / scale) / 2) * scale + part.x,
                pixel.y * scale + (height - part.y - part.height)};
    }

private:
    bool HasPart() const { return width > 0 && height > 0 && part.IsSet(); }
};
}
