#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <vector>

// A rational B-spline curve in a drawing. It keeps the exact curve and makes as many points as the accuracy settings
// ask for whenever it is drawn.
class Zel2DNurbsGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DNurbsGP, ZelDynamicGP)
    Zel2DNurbsGP() = default;
    // The order is the degree + 1; there are at least count + order knots. The arrays are always copied.
    Zel2DNurbsGP(const int order, const float* points, const int count, const float* knots, const int knotCount,
                 const float start, const float end, const float* weights, const int copy);
    Zel2DNurbsGP(const int order, const ZelMathPoint2Df* points, const int count, const float* knots,
                 const int knotCount, const float start, const float end, const float* weights, const int copy)
        : Zel2DNurbsGP(order, reinterpret_cast<const float*>(points), count, knots, knotCount, start, end, weights,
                       copy)
    {
    }
    void SetBezierKnots(const float* xy, const int count); // for print renders
    void SetVisuPoints(const float* xy, const int count);  // drawn instead of the curve, but not printed

    // For a piece of a curve with these control points: 1 to 100.
    static int CountChords(ZelRender& render, const float* xy, int count);

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    bool IsDrawable() const;
    bool Evaluate(float t, float* xy) const; // false: no point there

    int m_order = 0;
    float m_start = 0, m_end = 0;
    float m_radius = 0; // half the diagonal of the box around the points
    std::vector<float> m_points, m_knots, m_weights, m_bezierKnots, m_visuPoints;
};
