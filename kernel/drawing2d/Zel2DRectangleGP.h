#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

// A rectangle along the axes of a drawing, filled or as an outline.
class Zel2DRectangleGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel2DRectangleGP, ZelGraphicPrimitive)
    Zel2DRectangleGP() = default;
    Zel2DRectangleGP(const float* corner1, const float* corner2, const int fill); // any two opposite corners

    const ZelMathPoint2Df& GetMaximum() const { return m_maximum; }
    const ZelMathPoint2Df& GetMinimum() const { return m_minimum; }
    int IsFilled() const { return m_fill; }
    void GetCorners(float* xy) const; // four, from the maximum by way of the lower right one

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    int m_fill = 1;
    ZelMathPoint2Df m_maximum, m_minimum;
};
