#pragma once

#include "kernel/fonts/FontFace.h"
#include "kernel/fonts/PairPositions.h"
#include "kernel/fonts/ZelFontInformation.h"

#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace zel {
// One face of a TrueType or OpenType file, or of a collection of them, which FreeType reads. Under ZelFont::Lock
class SfntFace {
public:
    SfntFace(const std::string& path, int face); // throws when it can't be read

    // --- Glyphs, by their numbers; 0 stands for a missing character ---
    int GetGlyphIndex(unsigned short code) const;
    int GetGlyphCount() const;
    struct Bearings {
        int advance = 0, first = 0; // the latter from the origin to the outline
    };
    Bearings GetBearings(int glyph, bool vertical) const;
    int GetAdvance(int glyph) const; // that of a component, where a glyph asks for it
    FontFace::Extents LoadOutline(int glyph, ZelBezierGlyph& outline) const; // throws when the glyph is damaged
    std::vector<int> GetComponentContours(int glyph) const;                  // empty: the glyph isn't made of others
    int GetKerning(int left, int right) const;
    std::optional<int> GetPairAdjustment(int left, int right, const char* script) const; // as PairPositions has it

    // --- The face ---
    bool HasOutlines() const;
    bool HasVerticalMetrics() const;
    struct Metrics {
        int ascent = 0, descent = 0; // the latter counts downwards
        int internalLeading = 0, averageWidth = 0;
        int firstCharacter = 0, lastCharacter = 0;
        int verticalAscent = 0, verticalDescent = 0;
        bool isKnown = false; // the file has the table of most of them
    };
    Metrics GetMetrics() const;
    struct Style {
        int weight = 0, widthClass = 0;
        int italicAngle = 0; // whole degrees
        int underlinePosition = 0, underlineThickness = 0;
        unsigned int isFixedPitch = 0;
    };
    Style GetStyle() const;
    int GetStemWidth() const; // of PostScript outlines; -1: unknown
    ZelFontNames GetNames() const;
    HRESULT GetHeader(bool vertical, unsigned short* values) const; // four
    HRESULT GetPanose(ZelFontPanose& panose) const;
    bool Has(const char* table) const;

private:
    bool Load(int glyph) const; // in font units, into FreeType's only place for a glyph; false: it is damaged
    std::vector<int> GetComponents(int glyph) const;
    bool HasFewComponents(int glyph) const;
    int ReadNumber(const char* tag, int offset) const; // two bytes of a table; 0: it has none there
    FontFile ReadTable(const char* tag) const;         // of no bytes: there is none

    FontFace m_file;
    FT_FaceRec_* const m_face;                      // of the file
    mutable std::unique_ptr<PairPositions> m_pairs; // read when first asked for
};
}
