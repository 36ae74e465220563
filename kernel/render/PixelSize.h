#pragma once

#include "platform/mathematics/ZelMathVector.h"

class ZelRender;
class ZelViewpoint;

namespace zel {
// How large a pixel of a render is in the model where a point stands, measured over so many columns and rows: for
// images that keep their size on the screen and must find the same one on paper.
struct PixelSize {
    PixelSize(const ZelRender& render, ZelViewpoint& viewpoint, const ZelMathPointf& point, int columns, int rows);
    float x, y;
};
}
