#pragma once

#include "kernel/vertexbuffers/LinePoints.h"
#include "kernel/vertexbuffers/ZelVizPrimitive.h"
#include "platform/framework/ZelResult.h"

class Zel3DLineGP;

// A line with points of its own, unlike an edge.
class ZelViz3DLine : public ZelVizPrimitive {
    ZEL_VIZ_KIND(ZelViz3DLine, ZelVizMetaCurve)
    using ZelVizPrimitive::Draw;
    ZelViz3DLine() = default;
    // Mode 1 copies the points, 0 borrows them.
    ZelViz3DLine(const float* points, unsigned int count, unsigned int lineType, unsigned int allocationMode,
                 unsigned char usePool);
    ZelVizPrimitive* Duplicate() override { return new ZelViz3DLine(*this); }

    const float* GetPoints() const { return m_points.Get(); }
    unsigned int GetNumberOfPoints() const { return m_points.GetCount(); }
    unsigned int GetLineType() const { return m_points.GetJoin(); }
    void Allocate(float** points, unsigned int count, unsigned char usePool, unsigned int lineType); // caller fills in

    void SetAllocMode(unsigned int mode) override { m_points.SetOwner(mode & 1); }
    unsigned int GetAllocMode() override { return m_points.IsOwner(); }
    virtual HRESULT ComputeTangents(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate);

    void Draw(ZelRender& render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    static void Stream(ZelStreamer& streamer, Zel3DLineGP* line); // the record that its viz line would write
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::LinePoints m_points;
};
