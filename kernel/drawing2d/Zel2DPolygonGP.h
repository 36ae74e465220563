#pragma once

#include "kernel/drawing2d/Triangles2D.h"
#include "kernel/primitives/ZelGraphicPrimitive.h"

// A polygon of a drawing, as an outline or filled.
class Zel2DPolygonGP : public ZelGraphicPrimitive {
    ZEL_CLASS(Zel2DPolygonGP, ZelGraphicPrimitive)
    Zel2DPolygonGP() = default;
    // fill 0: the outline, 1: filled, more: filled, but older streams keep the outline only and make the triangles
    // anew.
    Zel2DPolygonGP(const float* points, const int count, const int fill);
    // Filled: an outline, then its holes, whose points follow each other.
    Zel2DPolygonGP(const int contourCount, const int* contourSizes, const float* points);

    int GetNumberOfPoints() const { return m_count; } // of all outlines
    int GetFill() const { return m_fill; }
    const zel::Triangles2D& GetTriangles() const { return m_triangles; }
    virtual void GetContour(int* contourCount, int** contourSizes); // null: not wanted

    void Draw(ZelRender& render) override;
    int DetailCulling(ZelRender* render) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

protected:
    zel::Triangles2D m_triangles;
    int m_count = 0;
    int m_fill = 1;
};

// A filled polygon that knows its holes.
class Zel2DPerforatedPolygonGP : public Zel2DPolygonGP {
    ZEL_CLASS(Zel2DPerforatedPolygonGP, Zel2DPolygonGP)
    Zel2DPerforatedPolygonGP() = default;
    Zel2DPerforatedPolygonGP(const int contourCount, const int* contourSizes, const float* points);

    void GetContour(int* contourCount, int** contourSizes) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    std::vector<int> m_contourSizes;
};

// Polygons that are filled together.
class Zel2DPolyPolygonGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DPolyPolygonGP, ZelGraphicPrimitive)
    Zel2DPolyPolygonGP() = default;
    // option: how the tessellation treats overlaps.
    Zel2DPolyPolygonGP(const float* points, const int polygonCount, const int* polygonSizes, const int fill,
                       const int option);

    void ImmediateDraw(ZelRender& render, const ZelViewpoint*, const ZelViewport*) override;
    bool IsArea() const override { return m_fill != 0; }
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    zel::Triangles2D m_triangles;
    std::vector<int> m_polygonSizes;
    int m_total = 0; // of these
    int m_fill = 0;
};
