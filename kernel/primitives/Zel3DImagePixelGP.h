#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/framework/ZelRef.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelPixelImage;

// An image that stands at a point of the model, faces the viewer and keeps its size on the screen. It has a copy of its
// own, never a bilevel one.
class Zel3DImagePixelGP : public ZelDynamicGP {
    ZEL_CLASS(Zel3DImagePixelGP, ZelDynamicGP)
    Zel3DImagePixelGP();
    // The image's middle lies so many pixels of the screen beside the anchor.
    Zel3DImagePixelGP(const ZelMathPointf& anchor, const ZelPixelImage* image, const int offsetX, const int offsetY);
    ~Zel3DImagePixelGP() override;

    void SetAlphaMode(const int mode) { m_alphaMode = mode; } // 0: the image covers all of its rectangle
    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    void TakeImage(const ZelPixelImage* image);
    bool ImmediateDrawPrint(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport);

    int m_alphaMode = 0, m_offset[2] = {0, 0};
    ZelMathPointf m_anchor;
    ZelRef<ZelPixelImage> m_image;
};
