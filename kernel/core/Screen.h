#pragma once

#include "platform/mathematics/ZelMathVector2D.h"

#include <algorithm>

namespace zel {
// What a view is drawn on: a window, or the part of one that the view is stretched to, which is a window of its own.
struct Screen {
    struct Rectangle { // in pixels, from the lower left corner of the window
        int x = 0, y = 0, width = 0, height = 0;
        bool IsSet() const { return width > 0 && height > 0; }
    };

    float width = 0, height = 0; // pixels
    float density = 1;           // pixels per millimetre
    float aspect = 1;            // a pixel's width divided by its height
    ZelMathPoint2Df corner;      // the upper left one, in pixels of the window
    bool isPart = false;

    float GetRatio() const { return width / height * aspect; }
    ZelMathPoint2Df GetMiddle() const { return {corner.x + width / 2, corner.y + height / 2}; }

    Screen GetPart(const Rectangle& part) const // all of it, when there is none
    {
        if (!part.IsSet()) return *this;
        return {float(part.width),
                float(part.height),
                density,
                aspect,
                {float(part.x), height - float(part.y + part.height)},
                true};
    }
    // Pixels of the window beside the part count as those of its edge.
    ZelMathPoint2Df Clamp(const ZelMathPoint2Df& pixel) const
    {
        if (!isPart) return pixel;
        return {std::clamp(pixel.x, corner.x, corner.x + width), std::clamp(pixel.y, corner.y, corner.y + height)};
    }
};
}
