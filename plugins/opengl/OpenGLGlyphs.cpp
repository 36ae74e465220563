#include "plugins/opengl/OpenGLGlyphs.h"

#include "kernel/supports/ZelCharacterFont.h"
#include "plugins/opengl/GlyphShape.h"
#include "plugins/opengl/OpenGLPrograms.h"
#include "plugins/opengl/OpenGLRefusal.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include <algorithm>
#include <cstring>
#include <utility>

using namespace zel;

namespace {
XChar2b GetCode(int character) { return {uint8_t(character >> 8), uint8_t(character)}; }

// The box of the ink; accents and slanted characters reach beyond their advance.
XCharStruct GetBox(XFontStruct& font, int character)
{
    const XChar2b code = GetCode(character);
    int direction, ascent, descent;
    XCharStruct box;
    XTextExtents16(&font, &code, 1, &direction, &ascent, &descent, &box);
    return box;
}

// Servers have the usual font under one of these names.
bool IsHelvetica(Display* display, XFontStruct& font)
{
    unsigned long atom = 0;
    char* const name = XGetFontProperty(&font, XA_FONT, &atom) ? XGetAtomName(display, atom) : nullptr;
    const bool is = name && (strcasestr(name, "-helvetica-medium-r-normal-") ||
                             strcasestr(name, "-nimbus sans l-regular-r-normal-"));
    XFree(name);
    return is;
}
}

struct OpenGLGlyphs::Page {
    static constexpr int Characters = 256, Columns = 16;

    Page(Display* display, XFontStruct& font, int first)
        : left(font.min_bounds.lbearing), ascent(font.max_bounds.ascent), width(font.max_bounds.rbearing - left),
          height(ascent + font.max_bounds.descent)
    {
        constexpr int largest = 32767; // that X measures
        const int allWide = Columns * width, allHigh = Characters / Columns * height;
        if (width <= 0 || height <= 0 || allWide > largest || allHigh > largest) return;
        const Pixmap pixmap =
            XCreatePixmap(display, DefaultRootWindow(display), unsigned(allWide), unsigned(allHigh), 1);
        const GC context = XCreateGC(display, pixmap, 0, nullptr);
        XSetForeground(display, context, 0);
        XFillRectangle(display, pixmap, context, 0, 0, unsigned(allWide), unsigned(allHigh));
        XSetForeground(display, context, 1);
        XSetFont(display, context, font.fid);
        for (int i = 0; i < Characters; ++i) {
            const XChar2b code = GetCode(first + i);
            XDrawString16(display, pixmap, context, GetX(i) - left, GetY(i) + ascent, &code, 1);
        }
        image = XGetImage(display, pixmap, 0, 0, unsigned(allWide), unsigned(allHigh), 1, XYPixmap);
        XFreeGC(display, context);
        XFreePixmap(display, pixmap);
    }
    Page(const Page&) = delete;
    Page& operator=(const Page&) = delete;
    ~Page()
    {
        if (image) XDestroyImage(image);
    }
    bool Holds(const XCharStruct& box) const // else the font tells wrong bounds
    {
        return image && box.lbearing >= left && box.rbearing <= left + width && box.ascent <= ascent &&
               box.descent <= height - ascent;
    }
    int GetX(int i) const { return i % Columns * width; }
    int GetY(int i) const { return i / Columns * height; }

    const int left, ascent, width, height; // of each cell, from the place of its character on the base line
    XImage* image = nullptr;
    bool hasOutlines = false;
};

OpenGLGlyphs::OpenGLGlyphs(float pixelScale) : m_isEnlarged(pixelScale > 1)
{
    constexpr float finest = 8; // its texture takes 64 MB
    GLint largest = 0;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    // Rounded down: with more texels than the picture has pixels, thin strokes would get lost.
    m_detail = std::clamp(int(std::min(pixelScale, finest)), 1, std::max(largest / Size, 1));
    glGenTextures(1, &m_texture);
    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, m_texture);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    const auto allocate = [this] {
        const int size = m_detail * Size;
        glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, size, size, 0, GL_RED, GL_UNSIGNED_BYTE, nullptr);
    };
    while (IsRefusedByGL(allocate) && m_detail > 1) m_detail = 1;
    const uint8_t covered = 255;
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, 1, 1, GL_RED, GL_UNSIGNED_BYTE, &covered);
}

OpenGLGlyphs::~OpenGLGlyphs() { glDeleteTextures(1, &m_texture); }

const OpenGLGlyphs::Glyph& OpenGLGlyphs::Find(const ZelCharacterFont& font, int index, uint16_t character)
{
    if (&font != m_font) { // its fonts may be others
        m_font = &font;
        m_glyphs.clear();
        m_pages.clear();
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

    const XCharStruct box = GetBox(*xFont, character);
    const int width = box.rbearing - box.lbearing, height = box.ascent + box.descent;
    const int gap = m_isEnlarged; // at 1.5 times the size, pixels on the border may show what lies beside
    const int wholeWidth = width + 2 * gap, wholeHeight = height + 2 * gap;
    if (width <= 0 || height <= 0 || wholeWidth > Size) return glyph;
    if (m_x + wholeWidth > Size) m_x = 0, m_y += std::exchange(m_rowHeight, 0);
    if (m_y + wholeHeight > Size) return glyph; // full: thousands of characters are in use

    std::unique_ptr<Page>& page = m_pages[uint32_t(index) << 8 | character >> 8];
    if (!page) {
        page = std::make_unique<Page>(display, *xFont, character & 0xFF00);
        page->hasOutlines = m_detail > 1 && character < 256 && IsHelvetica(display, *xFont); // asks the server, too
    }
    if (!page->Holds(box)) return glyph;

    const int cell = character & 0xFF, left = page->GetX(cell) + box.lbearing - page->left,
              top = page->GetY(cell) + page->ascent - box.ascent;
    GlyphPixels pixels{wholeWidth, wholeHeight};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.At(gap + x, gap + height - 1 - y) = XGetPixel(page->image, left + x, top + y) ? 255 : 0;
    if (m_detail > 1) pixels = RefineGlyph(pixels, m_detail, page->hasOutlines ? character : uint16_t(0));

    glActiveTexture(GL_TEXTURE0 + OpenGLPrograms::ImageUnit);
    glBindTexture(GL_TEXTURE_2D, m_texture);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glTexSubImage2D(GL_TEXTURE_2D, 0, m_detail * m_x, m_detail * m_y, pixels.width, pixels.height, GL_RED,
                    GL_UNSIGNED_BYTE, pixels.ink.data());
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    glyph.x = int16_t(m_x + gap), glyph.y = int16_t(m_y + gap);
    glyph.width = int16_t(width), glyph.height = int16_t(height);
    glyph.left = int16_t(box.lbearing), glyph.descent = int16_t(box.descent);
    m_x += wholeWidth;
    m_rowHeight = std::max(m_rowHeight, wholeHeight);
    return glyph;
}
