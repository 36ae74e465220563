#pragma once

#include "kernel/drawing2d/Zel2DPolygonGP.h"
#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

#include <vector>

// The filled part of a polygon with holes, with a material of its own.
class Zel2DPerforatedFillPolygonRep : public Zel2DPrimitiveRep {
public:
    Zel2DPerforatedFillPolygonRep() = default;
    Zel2DPerforatedFillPolygonRep(const int contourCount, const int* contourSizes, const float* points);
    ~Zel2DPerforatedFillPolygonRep() override;

    void SetGraphicMaterial(ZelGraphicMaterial* material) override;
    ZelGraphicMaterial* GetGraphicMaterial() const override { return m_material; }
    int GetMaterialInheritance() override { return 1; }

    void DrawShading(ZelRender& render, int inside) override;
    using Zel2DPrimitiveRep::Stream;
    virtual void Stream(ZelStreamer& streamer); // polygon and material only
    void UnStream(ZelStreamer& streamer) override;

private:
    ZelGraphicMaterial* m_material = nullptr;
};

// A polygon with holes: its filled part, its outlines, or both.
class Zel2DPerforatedPolygonRep : public Zel2DRep {
    ZEL_CLASS(Zel2DPerforatedPolygonRep, Zel2DRep)
    // The outline, then its holes; their points follow each other. mode 0: outlines, 1: filled, else both.
    Zel2DPerforatedPolygonRep(const int contourCount, const int* contourSizes, const float* points, const int mode);
    ~Zel2DPerforatedPolygonRep() override;

    void SetGraphicMaterial(ZelGraphicMaterial* material) override;
    Zel2DPerforatedFillPolygonRep* GetFill() const { return m_fill; } // null: none

    void DrawShading(ZelRender& render, int inside) override;
    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override; // the outlines
    const std::vector<ZelPrimitivePtr<Zel2DPolygonGP>>& GetOutlines() const { return m_outlines; }
    void AddOutline(ZelPrimitivePtr<Zel2DPolygonGP> outline) { m_outlines.push_back(std::move(outline)); }
    virtual void StreamPerforatedPolygon(ZelStreamer& streamer); // the filled part
    virtual void UnStreamPerforatedPolygon(ZelStreamer& streamer);

private:
    void SetFill(Zel2DPerforatedFillPolygonRep* fill);
    void DrawOutlines(ZelRender& render);

    Zel2DPerforatedFillPolygonRep* m_fill = nullptr;
    std::vector<ZelPrimitivePtr<Zel2DPolygonGP>> m_outlines; // none for a contour without points
};
