#pragma once

#include <cstdint>
#include <epoxy/gl.h>
#include <memory>
#include <unordered_map>
#include <vector>

class ZelCharacterFont;

namespace zel {
// The characters of the X fonts as pixels in one texture, each put there when it is first needed.
class OpenGLGlyphs {
public:
    explicit OpenGLGlyphs(float pixelScale); // of the pictures
    ~OpenGLGlyphs();                         // with the context current
    OpenGLGlyphs(const OpenGLGlyphs&) = delete;
    OpenGLGlyphs& operator=(const OpenGLGlyphs&) = delete;

    struct Glyph {                                   // in pixels of the window
        int16_t x = 0, y = 0, width = 0, height = 0; // in the texture, rows from the bottom up
        int16_t left = 0, descent = 0;               // from the place of the character on the base line
        int16_t advance = 0;
    };
    const Glyph& Find(const ZelCharacterFont& font, int index, uint16_t character);
    GLuint GetTexture() const { return m_texture; } // the texel (0, 0) is covered
    int GetDetail() const { return m_detail; }      // so many texels along each side of a pixel

private:
    struct Page; // 256 characters as the server has drawn them: it is asked once for all of them
    Glyph Draw(const ZelCharacterFont& font, int index, uint16_t character);

    static constexpr int Size = 1024, firstColumn = 2;
    const bool m_isEnlarged;
    int m_detail;
    GLuint m_texture = 0;
    const ZelCharacterFont* m_font = nullptr;
    int m_x = firstColumn, m_y = 0, m_rowHeight = 1; // where the next one goes
    std::unordered_map<uint32_t, Glyph> m_glyphs;
    std::unordered_map<uint32_t, std::unique_ptr<Page>> m_pages;
};
}
