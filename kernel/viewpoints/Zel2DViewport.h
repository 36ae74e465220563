#pragma once

#include "kernel/viewpoints/ZelViewport.h"

class Zel2DBoundingBox;
class Zel3x3Matrix;

// The rectangle of a drawing that a 2D viewpoint shows.
class Zel2DViewport : public ZelViewport {
    ZEL_CLASS(Zel2DViewport, ZelViewport)
    Zel2DViewport() = default;
    Zel2DViewport(float x1, float x2, float y1, float y2);
    Zel2DViewport* Clone() const override { return new Zel2DViewport(*this); }
    using ZelViewport::Clone;

    void operator*=(const Zel3x3Matrix& matrix); // the smallest rectangle around the moved one
    // The ratio makes the box's size on the screen a size in the drawing. Both answer 0 for a box without an extent.
    int IsOutside(const Zel2DBoundingBox& box, float ratio) const;
    int IsInside(const Zel2DBoundingBox& box, float ratio) const;
    void GetParameter(float* x1, float* x2, float* y1, float* y2) const;

    float xmin = 0, xmax = 0, ymin = 0, ymax = 0;
};
