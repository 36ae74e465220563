#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "kernel/vertexbuffers/MarkerPoints.h"

// A symbol at one or more points.
class Zel3DMarkerGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel3DMarkerGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel3DMarkerGP, ZelVizMetaPoint)
    Zel3DMarkerGP() = default;
    // Mode 0 borrows the points; a single one is always copied.
    Zel3DMarkerGP(const float* points, int count, ZelSymbolType symbol, int allocationMode)
        : m_points(points, count, symbol, allocationMode != 0)
    {
    }

    const float* GetPoints() const { return m_points.Get(); }
    int GetNumberOfPoints() const { return m_points.GetCount(); }
    ZelSymbolType GetSymbolType() const { return m_points.GetSymbol(); }
    void SetSymbolType(ZelSymbolType symbol) { m_points.SetSymbol(symbol); }

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    ZelVizPrimitive* GetVizPrimitive(int& allocated) override;        // a new one, with a copy of the points
    void SetVizPrimitive(ZelVizPrimitive* marker, int keep) override; // copies its content; 0: destroys it

    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    friend class ZelViz3DMarker; // writes the same points
    zel::MarkerPoints m_points;
};
