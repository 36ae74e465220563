// What has a size in pixels: texts in the X fonts, and images.
#include "kernel/images/ZelPixelImage.h"
#include "kernel/render/ScreenBox.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelUnicodeString.h"
#include "plugins/opengl/OpenGLGlyphs.h"
#include "plugins/opengl/ZelOpenGLDrawRender.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <algorithm>

using namespace zel;

// --- Texts ---

void ZelOpenGLDrawRender::ImmediateDraw3DAnnotationText(const float* xyz, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float size, int)
{
    if (!xyz || !m_characterFont || !m_3DViewpoint) return;
    const float pixels = size / GetPixelFromModelRatio(ZelMathPointf(xyz[0], xyz[1], xyz[2]));
    DrawText(xyz, text, ZelPlaceText(*m_characterFont, text, anchor, pixels, false));
}

void ZelOpenGLDrawRender::ImmediateDraw2DAnnotationText(const float* xy, const ZelUnicodeString& text,
                                                        ZelAnchorPoint anchor, float height, int option,
                                                        const ZelGraphicAttributeSet*, const ZelGraphicAttributeSet*)
{
    if (!xy || !m_characterFont) return;
    const float point[] = {xy[0], xy[1], 0};
    if (!m_2DViewpoint) return ImmediateDraw3DAnnotationText(point, text, anchor, height, option);
    const float pixels = height / GetPixelFromModelRatio();
    DrawText(point, text, ZelPlaceText(*m_characterFont, text, anchor, pixels, true));
}

void ZelOpenGLDrawRender::DrawText(const float* point, const ZelUnicodeString& text, const TextOnScreen& placed)
{
    if (placed.box.IsEmpty()) return;
    OpenGLGlyphs& glyphs = m_drawing.GetGlyphs(m_pixelScale);
    int x = placed.box.x;
    if (placed.isBar) {
        const ScreenBox& box = placed.box;
        return m_drawing.AddSprite(point, {x, box.y, box.width, box.height, 0, 0, true}, glyphs.GetTexture());
    }
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        const OpenGLGlyphs::Glyph& glyph = glyphs.Find(*m_characterFont, placed.font, text[i].ConvertToUC2Bytes());
        if (glyph.width > 0)
            m_drawing.AddSprite(point,
                                {x + glyph.left, placed.baseLine - glyph.descent, glyph.width, glyph.height, glyph.x,
                                 glyph.y, false, glyphs.GetDetail()},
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
    const auto level = float(GetLevel(false)); // higher up it would hide the names on it
    const bool hasLevels = m_depths.drawings.count > 0;
    if (hasLevels) m_drawing.ChangeFrame().drawings.highestLevel = level;
    DrawImage(point, *image, ZelPlaceImage(*image, dx, dy, false), alphaMode);
    if (hasLevels) m_drawing.SetDrawings(m_depths.drawings);
}

// Without the alpha mode, images cover all of their rectangle. They fade with what is forced on them from above, as all
// else there does. Only what lies in the picture is sent, in tiles that fit into a texture.
void ZelOpenGLDrawRender::DrawImage(const float* point, const ZelPixelImage& image, const ScreenBox& box, int alphaMode)
{
    OpenGLDrawing::Place place;
    const unsigned char* const from = image.GetPixelsToRead();
    const int size = image.GetbytesPerPixel();
    if (!from || box.IsEmpty() || size < 1 || size > 4 || !m_drawing.FindPlace(point, place)) return;

    const float* const viewport = m_drawing.GetFrame().viewport;
    const auto part = [](int64_t start, int length, float space) { // a pixel more on each side
        return std::pair(int(std::clamp<int64_t>(-start - 1, 0, length)),
                         int(std::clamp<int64_t>(int64_t(space) + 1 - start, 0, length)));
    };
    const auto [left, right] = part(int64_t(place.x) + box.x, box.width, viewport[0]);
    const auto [bottom, top] = part(int64_t(place.y) + box.y, box.height, viewport[1]);
    const int tile = m_drawing.GetLargestImage();
    std::vector<uint8_t>& pixels = m_drawing.GetPixels();
    const bool colored = size >= 3, transparent = size % 2 == 0 && alphaMode != 0;
    const ZelGraphicAttributeSet* const forced = m_forced.Find(ZelInheritTransparency);
    const int alpha = forced && forced->IsTransparent() ? forced->GetAlpha() : 255;
    m_states.PushAttrib(ZelVisuStateMachine::AllGroups);
    if ((transparent || alpha < 255) && !m_lightingDisabled) { // also among lines, which don't blend
        m_states.SetBlend(1);
        m_states.BlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    }
    for (int row = bottom; row < top; row += tile)
        for (int column = left; column < right; column += tile) {
            const int columns = std::min(tile, right - column), rows = std::min(tile, top - row);
            pixels.resize(4 * size_t(columns) * size_t(rows));
            uint8_t* to = pixels.data();
            for (int i = 0; i < rows; ++i) {
                const unsigned char* pixel =
                    from + (size_t(row + i) * size_t(box.width) + size_t(column)) * size_t(size);
                for (int k = 0; k < columns; ++k, pixel += size, to += 4) {
                    for (int channel = 0; channel < 3; ++channel) to[channel] = pixel[colored ? channel : 0];
                    to[3] = uint8_t((transparent ? pixel[size - 1] : 255) * alpha / 255);
                }
            }
            m_drawing.DrawImage(place, box.x + column, box.y + row, columns, rows, pixels.data());
        }
    m_states.PopAttrib();
}

void ZelOpenGLDrawRender::ReadFrontBuffer(const int* rectangle, ZelPixelImage* image)
{
    if (rectangle && image) m_support->GrabPixelImage(rectangle[0], rectangle[1], rectangle[2], rectangle[3], image, 0);
}
