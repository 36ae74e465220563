// What has a size in pixels: texts in the X fonts, and images.
#include "kernel/core/ZelAnchorPoint.h"
#include "kernel/images/ZelPixelImage.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLGlyphs.h"

// --- Texts fill the boxes that picking tests ---

void ZelOpenGLDrawRender::ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float size, int)
{
    if (!xyz || !m_characterFont || !m_3DViewpoint) return;
    int font = 0;
    if (size != 0) {
        const float ratio = GetPixelFromModelRatio(ZelMathPointf(xyz[0], xyz[1], xyz[2]));
        font = m_characterFont->GetFontIndex(size * m_3DViewpoint->GetEyeToModelMatrix().scaling / ratio);
        if (!font) return; // too small to be read
    }
    DrawText(xyz, text, anchor, font);
}

void ZelOpenGLDrawRender::ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float height, int option,
                                                        const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*)
{
    if (!xy || !m_characterFont) return;
    const float point[] = {xy[0], xy[1], 0};
    if (!m_2DViewpoint) return ImmediateDraw3DAnnotationText(point, text, anchor, height, option);
    if (height == 0) return DrawText(point, text, anchor, 0);

    const float pixels = height * m_2DViewpoint->GetInverseMatrix().scaling / GetPixelFromModelRatio();
    if (const int font = m_characterFont->GetFontIndex(pixels)) return DrawText(point, text, anchor, font);
    // Too small to be read: a bar, or a dot.
    const bool dot = pixels < 1;
    const int width = dot ? 1 : text.GetLengthInChar();
    DrawTextBox(point, anchor, {0, 0, width, dot ? 1 : 3, 0, 0, true}, 0);
}

// The sprite's place comes from the anchor; the base line lies above the box's bottom.
void ZelOpenGLDrawRender::DrawTextBox(const float* point, ZelAnchorPoint anchor, ZelOpenGLDrawing::Sprite box,
                                      int descent)
{
    const int column = anchor % 3, row = anchor / 3;
    box.x = -column * box.width / 2;
    box.y = row == 0 ? 0 : row == 1 ? -descent : -box.height;
    m_drawing.AddSprite(point, box, m_drawing.GetGlyphs().GetTexture());
}

void ZelOpenGLDrawRender::DrawText(const float* point, const ZelUnicodeString& text, ZelAnchorPoint anchor, int font)
{
    int width, height, descent;
    m_characterFont->GetStringSize(text, &width, &height, &descent, font);
    const int column = anchor % 3, row = anchor / 3;
    const int baseLine = row == 0 ? descent : row == 1 ? 0 : descent - height;

    ZelOpenGLGlyphs& glyphs = m_drawing.GetGlyphs();
    int x = -column * width / 2;
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        const ZelOpenGLGlyphs::Glyph& glyph = glyphs.Find(*m_characterFont, font, text[i].ConvertToUC2Bytes());
        if (glyph.width > 0)
            m_drawing.AddSprite(point,
                                {x + glyph.left, baseLine - glyph.descent, glyph.width, glyph.height, glyph.x, glyph.y},
                                glyphs.GetTexture());
        x += glyph.advance;
    }
}

// --- Images ---

void ZelOpenGLDrawRender::ImmediateDraw3DImagePixel(const float* xyz, const ZelPixelImage* image, int dx, int dy,
                                                    int alphaMode)
{
    if (!xyz || !image) return;
    int width = 0, height = 0;
    image->GetSize(width, height);
    DrawImage(xyz, *image, dx - width / 2, dy - height / 2, alphaMode); // the middle stands at the point
}

void ZelOpenGLDrawRender::ImmediateDraw2DImagePixel(const float* xy, const ZelPixelImage* image, int alphaMode, int dx,
                                                    int dy)
{
    if (!xy || !image) return;
    const float point[] = {xy[0], xy[1], 0};
    DrawImage(point, *image, dx, dy, alphaMode);
}

// Without the alpha mode, images cover all of their rectangle.
void ZelOpenGLDrawRender::DrawImage(const float* point, const ZelPixelImage& image, int x, int y, int alphaMode)
{
    int width = 0, height = 0;
    image.GetSize(width, height);
    const unsigned char* from = image.GetPixelsToRead();
    const int size = image.GetbytesPerPixel();
    if (!from || width < 1 || height < 1 || size < 1 || size > 4) return;

    std::vector<uint8_t>& pixels = m_drawing.GetPixels();
    pixels.resize(4 * size_t(width) * size_t(height));
    const bool colored = size >= 3, transparent = size % 2 == 0 && alphaMode != 0;
    for (size_t i = 0; i < pixels.size(); i += 4, from += size) {
        for (size_t channel = 0; channel < 3; ++channel) pixels[i + channel] = from[colored ? channel : 0];
        pixels[i + 3] = transparent ? from[size - 1] : uint8_t(255);
    }
    m_drawing.DrawImage(point, x, y, width, height, pixels.data());
}

void ZelOpenGLDrawRender::ReadFrontBuffer(const int* rectangle, ZelPixelImage* image)
{
    if (rectangle && image) m_support->GrabPixelImage(rectangle[0], rectangle[1], rectangle[2], rectangle[3], image, 0);
}
