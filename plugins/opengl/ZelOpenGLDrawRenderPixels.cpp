// What has a size in pixels: texts in the X fonts, and images.
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ZelScreenBox.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGlyphs.h"

// --- Texts ---

void ZelOpenGLDrawRender::ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float size, int)
{
    if (!xyz || !m_characterFont || !m_3DViewpoint) return;
    const float ratio = GetPixelFromModelRatio(ZelMathPointf(xyz[0], xyz[1], xyz[2]));
    const float pixels = size * m_3DViewpoint->GetEyeToModelMatrix().scaling / ratio;
    DrawText(xyz, text, ZelPlaceText(*m_characterFont, text, anchor, pixels, false));
}

void ZelOpenGLDrawRender::ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float height, int option,
                                                        const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*)
{
    if (!xy || !m_characterFont) return;
    const float point[] = {xy[0], xy[1], 0};
    if (!m_2DViewpoint) return ImmediateDraw3DAnnotationText(point, text, anchor, height, option);
    const float pixels = height * m_2DViewpoint->GetInverseMatrix().scaling / GetPixelFromModelRatio();
    DrawText(point, text, ZelPlaceText(*m_characterFont, text, anchor, pixels, true));
}

void ZelOpenGLDrawRender::DrawText(const float* point, const ZelUnicodeString& text, const ZelTextOnScreen& placed)
{
    if (placed.box.IsEmpty()) return;
    ZelOpenGLGlyphs& glyphs = m_drawing.GetGlyphs();
    int x = placed.box.x;
    if (placed.isBar) {
        const ZelScreenBox& box = placed.box;
        return m_drawing.AddSprite(point, {x, box.y, box.width, box.height, 0, 0, true}, glyphs.GetTexture());
    }
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        const ZelOpenGLGlyphs::Glyph& glyph = glyphs.Find(*m_characterFont, placed.font, text[i].ConvertToUC2Bytes());
        if (glyph.width > 0)
            m_drawing.AddSprite(
                point, {x + glyph.left, placed.baseLine - glyph.descent, glyph.width, glyph.height, glyph.x, glyph.y},
                glyphs.GetTexture());
        x += glyph.advance;
    }
}

// --- Images ---

void ZelOpenGLDrawRender::ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy,
                                                    int alphaMode)
{
    if (xyz && image) DrawImage(xyz, *image, ZelPlaceImage(*image, dx, dy, true), alphaMode);
}

void ZelOpenGLDrawRender::ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx,
                                                    int dy)
{
    if (!xy || !image) return;
    const float point[] = {xy[0], xy[1], 0};
    DrawImage(point, *image, ZelPlaceImage(*image, dx, dy, false), alphaMode);
}

// Without the alpha mode, images cover all of their rectangle.
void ZelOpenGLDrawRender::DrawImage(const float* point, const ZelPixelImage& image, const ZelScreenBox& box,
                                    int alphaMode)
{
    const unsigned char* from = image.GetPixelsToRead();
    const int size = image.GetbytesPerPixel();
    if (!from || box.IsEmpty() || size < 1 || size > 4) return;

    std::vector<uint8_t>& pixels = m_drawing.GetPixels();
    pixels.resize(4 * size_t(box.width) * size_t(box.height));
    const bool colored = size >= 3, transparent = size % 2 == 0 && alphaMode != 0;
    for (size_t i = 0; i < pixels.size(); i += 4, from += size) {
        for (size_t channel = 0; channel < 3; ++channel) pixels[i + channel] = from[colored ? channel : 0];
        pixels[i + 3] = transparent ? from[size - 1] : uint8_t(255);
    }
    m_drawing.DrawImage(point, box.x, box.y, box.width, box.height, pixels.data());
}

void ZelOpenGLDrawRender::ReadFrontBuffer(const int* rectangle, ZelPixelImage* image)
{
    if (rectangle && image) m_support->GrabPixelImage(rectangle[0], rectangle[1], rectangle[2], rectangle[3], image, 0);
}
