#pragma once

#include "kernel/core/TessFlag.h"
#include "kernel/drawing2d/Points2D.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/mathematics/ZelMathVector2D.h"

// Segments or an open polyline in a drawing.
class Zel2DLineGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel2DLineGP, ZelGraphicPrimitive)
    ZEL_VIZ_KIND(Zel2DLineGP, ZelVizMeta2DCurve)
    Zel2DLineGP() = default;
    // copy 0 borrows the points. mode 0: each pair is a segment, 1: one polyline, 2: closed.
    Zel2DLineGP(const float* points, const int count, const int copy, const int mode);
    Zel2DLineGP(const ZelMathPoint2Df* points, const int count, const int copy, const int mode)
        : Zel2DLineGP(reinterpret_cast<const float*>(points), count, copy, mode)
    {
    }

    const float* GetPoints() const { return m_points.Get(); }
    int GetNumberOfPoints() const { return m_points.GetCount(); }
    int GetLineMode() const { return m_mode; }
    TessFlag GetTessStatus(float scale) const; // scale: of lengths, in the render that asks
    void SetTessStatus(TessFlag status) { m_status = status; }

    virtual void ReverseLineRoute(); // borrowed points stay as they are

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::Points2D m_points;
    int m_mode = 0;
    TessFlag m_status = ZelTessPlain;
};

class Zel2DPolylineGP : public Zel2DLineGP {
    ZEL_CLASS(Zel2DPolylineGP, Zel2DLineGP)
    Zel2DPolylineGP(const float* points, const int count, const int copy) : Zel2DLineGP(points, count, copy, 1) {}
    Zel2DPolylineGP(const ZelMathPoint2Df* points, const int count, const int copy)
        : Zel2DLineGP(points, count, copy, 1)
    {
    }
};

// A line that knows the directions at its ends. Streams keep the line only.
class Zel2DLineGeometryGP : public Zel2DLineGP {
    ZEL_CLASS(Zel2DLineGeometryGP, Zel2DLineGP)
    Zel2DLineGeometryGP() = default;
    Zel2DLineGeometryGP(const float* points, const int count, const float* tangents, const int copy, const int mode);

    const ZelMathDirection2Df& GetStartTangent() const { return m_start; }
    const ZelMathDirection2Df& GetEndTangent() const { return m_end; }
    void ReverseLineRoute() override;

private:
    ZelMathDirection2Df m_start, m_end;
    bool m_copied = false;
};
