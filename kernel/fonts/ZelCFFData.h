#pragma once

#include "kernel/fonts/ZelFontFile.h"

#include <vector>

class ZelBezierGlyph;

// The PostScript outlines of an OpenType font.
class ZelCFFData {
public:
    // The table begins at the offset. Throws when it has no outlines.
    ZelCFFData(const ZelFontFile& file, size_t offset, const char* fontName);

    int GetGlyphCount() const { return int(m_characters.size()); }
    int GetStemWidth() const { return m_stemWidth; } // of vertical stems
    // Answers the advance width. Throws when the character asks for too much work.
    int LoadOutline(int glyph, ZelBezierGlyph& outline) const;

private:
    struct Bytes {
        size_t offset = 0, length = 0;
    };
    using Index = std::vector<Bytes>;
    struct Private { // what the characters of a font dictionary share
        int defaultWidth = 0, nominalWidth = 0;
        Index subroutines;
    };
    struct Dictionary;
    class Interpreter;

    Index ReadIndex(size_t& offset); // moves the offset behind it
    Private ReadPrivate(const Dictionary& font);

    const ZelFontFile& m_file;
    const size_t m_start;
    size_t m_entriesLeft; // of all indexes together: each takes a byte of the file, unless they lie on one another
    Index m_characters, m_subroutines;
    std::vector<Private> m_privates;
    std::vector<unsigned char> m_privateOf; // of each character; empty: the first one for all
    int m_stemWidth = -1;
};
