#pragma once

#include "kernel/render/ZelCullingRender.h"

// Records only the faces, tubes and cylinders of solids, without their textures: what hides others. For applications
// that draw maps of depths themselves.
class ZelHardOcclusionMapCullingRender : public ZelCullingRender {
public:
    explicit ZelHardOcclusionMapCullingRender(const ZelSupport& support);

    void DrawLightSource(Zel3DLightSourceGP&) override {}
    void Draw2DRectangle(Zel2DRectangleGP&) override {}
    void Draw2DQuadStrip(Zel2DQuadStripGP&) override {}
    void Draw2DPolygon(Zel2DPolygonGP&) override {}
    void Draw2DArcCircle(Zel2DArcCircleGP&) override {}
    void Draw2DArcEllipse(Zel2DArcEllipseGP&) override {}

protected:
    void RecordSurface(Zel3DBoundingGP& surface, const void* element, zel::DisplayListOpcode opcode) override;
};
