#pragma once

#include "kernel/fonts/FontFace.h"
#include "kernel/fonts/ZelBezierGlyph.h"
#include "kernel/fonts/ZelFont.h"

#include <string>
#include <unordered_map>

namespace zel {
// What an outline font calls itself.
struct OutlineFontHeader {
    std::string family;              // without words of style
    std::string fullName, fontName;  // the latter for PostScript
    std::string shortName, longName; // as users see the family
    std::string weight;
    int variablePitch = -1; // 1 proportional, 0 fixed, -1 unknown; the same for bold and italic
    int italic = -1, bold = -1;
    float italicAngle = -1000; // degrees
    int widthClass = -1000;
    unsigned short capHeight = 60000; // font units; 60000: unknown
};
}

// The base of the fonts whose characters are outlines. A reader hands over the outline of a character when a text needs
// it first; from then on the flattened glyph is kept.
class ZelOutlineFont : public ZelFont {
    ZEL_CLASS(ZelOutlineFont, ZelFont)
    // Reads the names on the first question. A file that can't be read has an empty header.
    static const zel::OutlineFontHeader& GetHeader(zel::FontRecord& record);

    // How far flattened outlines may be off, in cap heights. A font only ever takes a finer quality than that of all
    // fonts. Letters of PostScript fonts show corners when they are large, as in prints, until 0.001 is set.
    virtual double GetQuality() const;
    void SetQuality(double quality);
    void ResetQuality();

protected:
    explicit ZelOutlineFont(const zel::FontRecord& record) : ZelFont(record) {}

    using Extents = zel::FontFace::Extents;
    // False: the font has no such character. A blank has an empty outline.
    virtual bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) = 0;
    const ZelGlyph* GetGlyph(unsigned short code) final;

private:
    std::unique_ptr<ZelOutlineGlyph> MakeGlyph(unsigned short code);

    std::unordered_map<unsigned short, std::unique_ptr<ZelOutlineGlyph>> m_glyphs; // null: not in the font
    double m_quality = 0;                                                          // 0: that of all fonts
};
