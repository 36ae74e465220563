#pragma once

#include "kernel/primitives/ZelGraphicPrimitive.h"
#include "platform/framework/ZelRef.h"

#include <vector>

class ZelPixelImage;
namespace zel {
class BlackRuns;
}

// An image in a drawing: pixel for pixel on the screen, or with a size in the drawing. It keeps a copy of its own,
// black and white as coded lines, everything else as RGBA. Where its drawing is turned, only black and white turns with
// it: all others stand upright on their corner.
class Zel2DImagePixelGP : public ZelDynamicGP {
    ZEL_CLASS(Zel2DImagePixelGP, ZelDynamicGP)
    Zel2DImagePixelGP(); // without an image, until it reads one
    // The position is that of the lower left corner, moved by the offset: in pixels of the screen when the unit is 0,
    // else of the image. Zoom quality 0 shows the image pixel for pixel; 1 to 3 zoom it as
    // ZelPixelImage::CreateZoomedImage, and 3 also sharpens what becomes smaller.
    Zel2DImagePixelGP(const float* position, const ZelPixelImage* image, int zoomQuality, int offsetX, int offsetY,
                      int offsetUnit);
    ~Zel2DImagePixelGP() override;

    ZelPixelImage* GetImage() const; // callers may change its pixels
    const float* GetPosition() const { return m_position; }
    int GetZoomQuality() const { return m_zoomQuality; }
    const int* GetOffset() const { return m_offset; }
    int GetOffsetUnit() const { return m_offsetUnit; }
    int GetAlphaMode() const { return m_alphaMode; }
    void SetAlphaMode(int mode) { m_alphaMode = mode; } // 0: the image covers all of its rectangle

    void ImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport) override;
    void Stream(ZelStreamer& streamer, int tag) override;
    void UnStream(ZelStreamer& streamer) override;

private:
    // What the view shows of the image, in pixels of the screen from its lower left corner.
    struct Window {
        float left, right, bottom, top;
        bool operator==(const Window&) const = default;
    };
    struct View {
        float ratio = 1, aspect = 1;    // size of a pixel of the screen in the drawing; its width to its height
        float xScale = 1, yScale = 1;   // pixels of the screen for one of the image
        float xOffset = 0, yOffset = 0; // pixels of the screen
        float x = 0, y = 0;             // of the lower left corner, where the offset has moved it
        bool isTurned = false;          // its drawing, while the image stands upright
        Window window{0, 0, 0, 0};
    };
    class OwnImage;
    void TakeImage(const ZelPixelImage* image); // a copy
    bool IsZoomed() const;                      // else pixel for pixel
    bool IsTurned(const ZelRender& render, ZelViewpoint& viewpoint, const View& view) const;
    // False: nothing is seen. Without a viewpoint, the image turns with its drawing.
    bool FindView(ZelRender& render, ZelViewpoint* viewpoint, const ZelViewport* viewport, View& view) const;
    bool LiesAlongScreen(const ZelRender& render, ZelViewpoint& viewpoint) const;
    bool ImmediateDrawPrint(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport);
    void DrawZoomed(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport);
    void ZoomPart(const ZelRender& render, const View& view);
    void MagnifyPart(const View& view); // where a single pixel of the image may fill the window

    // Black and white: what is black is drawn as lines and rectangles.
    void BILEVELImmediateDraw(ZelRender& render, const ZelViewpoint* viewpoint, const ZelViewport* viewport);
    template<class Visit> void ForEachRun(int row, int firstColumn, int endColumn, const Visit& visit);
    void DrawRectangles(ZelRender& render, const View& view, const int (&part)[4]);
    void DrawLines(ZelRender& render, const View& view, const int (&part)[4], bool isMoving);

    float m_position[2] = {0, 0};
    ZelRef<OwnImage> m_image;
    int m_alphaMode = 0, m_zoomQuality = 0, m_offset[2] = {0, 0}, m_offsetUnit = 0;
    int m_width = 0, m_height = 0;
    float m_pixelSize[2] = {0, 0};

    // The zoomed copy that the last frame has shown
    ZelRef<ZelPixelImage> m_zoomed;
    float m_zoomRatio = 0, m_zoomOffset[2] = {0, 0}; // pixels of the screen
    Window m_zoomWindow{0, 0, 0, 0};
    bool m_sharpened = false;

    std::vector<zel::BlackRuns> m_marks; // places from which the decoding of long lines can go on
};
