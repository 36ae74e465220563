#include "plugins/opengl/OpenGLGlyphs.h"

#include "kernel/supports/ZelCharacterFont.h"
#include "plugins/opengl/OpenGLPrograms.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <utility>

using namespace zel;

OpenGLGlyphs::OpenGLGlyphs()
{
    glGenTextures(1, &m_texture);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, m_texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, Size, Size, 0, GL_RED, GL_UNSIGNED_BYTE, nullptr);
    const uint8_t covered = 255;
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 1, 1, GL_RED, GL_UNSIGNED_BYTE, &covered);
}

OpenGLGlyphs::~OpenGLGlyphs() { glDeleteTextures(1, &m_texture); }

const OpenGLGlyphs::Glyph& OpenGLGlyphs::Find(const ZelCharacterFont& font, int index, uint16_t character)
{
    if (&font != m_font) { // its fonts may be others
        m_font = &font;
        m_glyphs.clear();
        m_x = firstColumn, m_y = 0, m_rowHeight = 1;
    }
    const uint32_t key = uint32_t(index) << 16 | character;
    const auto found = m_glyphs.find(key);
    return found != m_glyphs.end() ? found->second : m_glyphs.emplace(key, Draw(font, index, character)).first->second;
}

OpenGLGlyphs::Glyph OpenGLGlyphs::Draw(const ZelCharacterFont& font, int index, uint16_t character)
{
    Glyph glyph;
    glyph.advance = int16_t(font.GetCharacterWidth(character, index));
    auto* const xFont =
        static_cast<XFontStruct*>(font.GetFont(character < 256 ? index : index + ZelCharacterFont::SizeCount));
    Display* const display = font.GetDisplay();
    if (!xFont || !display || !glyph.advance) return glyph;

    // The box of the ink; accents and slanted characters reach beyond their advance.
    const XChar2b code{uint8_t(character >> 8), uint8_t(character)};
    int direction, ascent, descent;
    XCharStruct box;
    XTextExtents16(xFont, &code, 1, &direction, &ascent, &descent, &box);
    const int width = box.rbearing - box.lbearing, height = box.ascent + box.descent;
    if (width <= 0 || height <= 0 || width > Size) return glyph;
    if (m_x + width > Size) m_x = 0, m_y += std::exchange(m_rowHeight, 0);
    if (m_y + height > Size) return glyph; // full: thousands of characters are in use

    const Pixmap pixmap = XCreatePixmap(display, DefaultRootWindow(display), unsigned(width), unsigned(height), 1);
    const GC context = XCreateGC(display, pixmap, 0, nullptr);
    XSetForeground(display, context, 0);
    XFillRectangle(display, pixmap, context, 0, 0, unsigned(width), unsigned(height));
    XSetForeground(display, context, 1);
    XSetFont(display, context, xFont->fid);
    XDrawString16(display, pixmap, context, -box.lbearing, box.ascent, &code, 1);
    XImage* const image = XGetImage(display, pixmap, 0, 0, unsigned(width), unsigned(height), 1, XYPixmap);
    XFreeGC(display, context);
    XFreePixmap(display, pixmap);
    if (!image) return glyph;

    std::vector<uint8_t> pixels(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels[size_t(height - 1 - y) * size_t(width) + size_t(x)] = XGetPixel(image, x, y) ? 255 : 0;
    XDestroyImage(image);

    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, m_texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, m_x, m_y, width, height, GL_RED, GL_UNSIGNED_BYTE, pixels.data());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glyph.x = int16_t(m_x), glyph.y = int16_t(m_y);
    glyph.width = int16_t(width), glyph.height = int16_t(height);
    glyph.left = int16_t(box.lbearing), glyph.descent = int16_t(box.descent);
    m_x += width;
    m_rowHeight = std::max(m_rowHeight, height);
    return glyph;
}
