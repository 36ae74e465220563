#pragma once

#include "kernel/core/ZelSymbolType.h"
#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"

// A symbol at one or more points of a drawing.
class Zel2DMarkerGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel2DMarkerGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel2DMarkerGP, ZelVizMeta2DPoint)
    Zel2DMarkerGP() = default;
    Zel2DMarkerGP(const float* points, const int count, ZelSymbolType symbol)
        : m_points(points, count, true), m_symbol(symbol)
    {
    }

    const float* GetPoints() const { return m_points.Get(); }
    int GetNumberOfPoints() const { return m_points.GetCount(); }
    ZelSymbolType GetSymbolType() const { return m_symbol; }

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::Points2D m_points;
    ZelSymbolType m_symbol = CROSS;
};
