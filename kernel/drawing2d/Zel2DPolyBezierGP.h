#pragma once

#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

// A chain of cubic Bezier curves in a drawing: a point, then two control points and an end for each curve. One or two
// points behind them are joined by straight lines.
class Zel2DPolyBezierGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DPolyBezierGP, ZelDynamicGP)
    Zel2DPolyBezierGP() = default;
    Zel2DPolyBezierGP(const float* points, const int count, const int copy) : m_points(points, count, copy == 1) {}
    Zel2DPolyBezierGP(const ZelMathPoint2Df* points, const int count, const int copy)
        : Zel2DPolyBezierGP(reinterpret_cast<const float*>(points), count, copy)
    {
    }

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::Points2D m_points;
};
