#pragma once

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"

#include <vector>

// A small bitmap in a drawing: black cells of a given size on a white rectangle.
class Zel2DBitmapGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DBitmapGP, ZelDynamicGP)
    // Rows of whole bytes, the top row first, the left pixel in the highest bit. The last value isn't used.
    Zel2DBitmapGP(float x, float y, const unsigned char* bits, int width, int height, int onIsWhite, float cellWidth,
                  float cellHeight, float reserved);

    Zel2DBoundingBox GetBoundingBox() const;
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;

    // The pixels from the bottom row up, 0 for black and 255 for white, in packets that end with their row: n below 128
    // and n + 1 single values, or 257 - n and one value that stands for n pixels. The last byte is 128.
    static std::vector<unsigned char> Convert(const unsigned char* bits, int width, int height, int onIsWhite);

private:
    struct Drawing;
    float m_x, m_y, m_cellWidth, m_cellHeight;
    int m_width, m_height;
    std::vector<unsigned char> m_packed;
};
