#pragma once

#include "kernel/vertexbuffers/MarkerPoints.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"

class Zel3DMarkerGP;

// A symbol at points of its own.
class ZelViz3DMarker : public ZelVizPrimitive {
    ZEL_VIZ_KIND(ZelViz3DMarker, ZelVizMetaPoint)
    using ZelVizPrimitive::Draw;
    ZelViz3DMarker() = default;
    // Mode 0 borrows the points; a single one is always copied.
    ZelViz3DMarker(const float* points, int count, ZelSymbolType symbol, unsigned int allocationMode)
        : m_points(points, count, symbol, allocationMode != 0)
    {
    }
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DMarker(*this); }

    const float* GetPoints() const { return m_points.Get(); }
    int GetNumberOfPoints() const { return m_points.GetCount(); }
    ZelSymbolType GetSymbolType() const { return m_points.GetSymbol(); }

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    static void Stream(ZelStreamer& streamer, Zel3DMarkerGP* marker); // the record that its viz marker would write
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::MarkerPoints m_points;
};

// A symbol at a vertex of the render's current vertex buffer. Streams don't carry it.
class ZelVizIndexed3DMarker : public ZelVizPrimitive {
    ZEL_VIZ_KIND(ZelVizIndexed3DMarker, ZelVizMetaPoint)
    using ZelVizPrimitive::Draw;
    ZelVizIndexed3DMarker() = default;
    ZelVizIndexed3DMarker(unsigned int vertex, ZelSymbolType symbol) : m_symbol(symbol), m_vertex(vertex) {}
    ZelVizPrimitive* Duplicate() override { return new ZelVizIndexed3DMarker(*this); }

    unsigned int GetVertex() const { return m_vertex; }
    void SetVertex(unsigned int vertex) { m_vertex = vertex; }
    ZelSymbolType GetSymbolType() const { return m_symbol; }
    void Draw(ZelRender& render) override;

private:
    ZelSymbolType m_symbol = CROSS;
    unsigned int m_vertex = 0;
};
