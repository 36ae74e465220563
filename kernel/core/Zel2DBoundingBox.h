#pragma once

#include "kernel/core/ZelBoundingElement.h"
#include "platform/mathematics/ZelMathVector2D.h"

class Zel3x3Matrix;

// A 2D circle, from which boxes are made.
class Zel2DBoundingSphere : public ZelBoundingElement {
public:
    Zel2DBoundingSphere() = default;
    Zel2DBoundingSphere(const ZelMathPoint2Df& center, float radius, float pixelSize)
        : center(center), radius(radius), pixelSize(pixelSize)
    {
        SetState(Finite);
    }
    ZelMathPoint2Df center;
    float radius = 1;
    float pixelSize = 0;
};

class Zel2DBoundingBox : public ZelBoundingElement {
    ZEL_CLASS(Zel2DBoundingBox, ZelBoundingElement)
    Zel2DBoundingBox() = default; // empty: SetState(Finite) after setting the fields
    Zel2DBoundingBox(float x, float y, float pixelSize);
    Zel2DBoundingBox(float x1, float x2, float y1, float y2);
    explicit Zel2DBoundingBox(const Zel2DBoundingSphere& circle);

    void operator+=(const Zel2DBoundingBox& other);
    void operator*=(const Zel3x3Matrix& matrix);
    ZelMathPoint2Df GetCenter() const { return {(xmin + xmax) * 0.5f, (ymin + ymax) * 0.5f}; }
    void Stream(ZelStreamer& streamer, int reserved) override;
    void UnStream(ZelStreamer& streamer) override;

    float xmin = -0.5f, xmax = 0.5f, ymin = -0.5f, ymax = 0.5f;
    float pixelSize = 0;
};
