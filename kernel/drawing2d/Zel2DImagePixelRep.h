#pragma once

#include "kernel/drawing2d/Zel2DPrimitiveRep.h"

class Zel2DImagePixelGP;
class ZelPixelImage;

// An image in a drawing. See Zel2DImagePixelGP for what zoom quality and offsets mean. One in colours doesn't light up,
// and the alpha of a rep, its own or a bag's, fades an image only with ZelInheritTransparency.
class Zel2DImagePixelRep : public Zel2DPrimitiveRep {
    ZEL_CLASS(Zel2DImagePixelRep, Zel2DRep)
    Zel2DImagePixelRep() = default;
    Zel2DImagePixelRep(const float* position, const ZelPixelImage* image, int zoomQuality, int offsetX, int offsetY,
                       int offsetUnit);

    void Modify(const float* position);
    void SetAlphaMode(int mode);
    ZelPixelImage* GetPixelImage() const; // the rep's own copy, until the next Modify
    Zel2DBoundingBox GetImageBox() const; // without its point, which bounds hold, too

    void DrawPath(ZelRender& render, int inside, ZelRepPath& path) override; // the outline of what has a fixed size

private:
    Zel2DImagePixelGP* GetImage() const;
    void SetImage(Zel2DImagePixelGP* image);
};
