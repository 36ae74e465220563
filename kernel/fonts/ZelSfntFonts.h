#pragma once

#include "kernel/fonts/SfntFace.h"
#include "kernel/fonts/ZelOutlineFont.h"
#include "platform/mathematics/ZelMathVector2D.h"

namespace zel {
// What the fonts in TrueType and OpenType files share.
class SfntFont : public ZelOutlineFont {
public:
    HRESULT GetFontNames(ZelFontNames& names) override;
    HRESULT GetFontMetrics(ZelFontMetrics& metrics) override;
    HRESULT GetFontHorHeader(ZelFontHorHeader& header) override;
    HRESULT GetFontVerHeader(ZelFontVerHeader& header) override;
    HRESULT GetGlyphHorHeader(unsigned short code, ZelGlyphHorHeader& header) override;
    HRESULT GetGlyphVerHeader(unsigned short code, ZelGlyphVerHeader& header) override;
    HRESULT GetFontPanoseInfo(ZelFontPanose& panose) override;
    HRESULT GetFontPostscriptInfo(ZelFontPostScriptInfo& information) override;
    static OutlineFontHeader ReadHeader(const FontRecord& record);

    int HasCharacter(unsigned short code) override;
    double GetQuality() const override; // fine enough for letters as high as a window

    // For applications that draw characters themselves. Missing ones are boxes; E_FAIL: the character is damaged.
    HRESULT GetGlyphOutline(unsigned short code, ZelBezierGlyph& outline);
    HRESULT GetGlyphMetrics(unsigned short code, int* font, int* glyph); // ascent, cap height, descent; three zeros
    // The contours of the outline, or of each component that it is made of.
    HRESULT GetGlyphCompositeInfo(unsigned short code, int& isComposite, int& componentCount,
                                  std::vector<int>& contourCounts);

protected:
    explicit SfntFont(const FontRecord& record);
    bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) override;
    int GetAdvance(unsigned short code) const override;

    const SfntFace m_face;

private:
    // The bearing and the box of a character along an axis; E_FAIL: it is damaged, or a table is missing.
    HRESULT Measure(unsigned short code, bool vertical, short (&values)[4]);
};
}

// The rules by which texts of earlier versions were laid out: no kerning. Newer texts get the OpenType reader of the
// same file, and texts without a version the default font.
class ZelTrueTypeFont final : public zel::SfntFont {
    ZEL_CLASS(ZelTrueTypeFont, ZelFont)
    explicit ZelTrueTypeFont(const zel::FontRecord& record);
    ZelFont* GetFontForVersion(unsigned int version) override;

protected:
    bool HasStretchedGaps(int) const override { return true; }
};

class ZelOpenTypeFont final : public zel::SfntFont {
    ZEL_CLASS(ZelOpenTypeFont, ZelFont)
    explicit ZelOpenTypeFont(const zel::FontRecord& record) : zel::SfntFont(record) {}
    // Of a TrueType font of the registry; null: none, or all texts keep the rules of earlier versions.
    static ZelOpenTypeFont* sGetOTFForTTF(int fontIndex);

    int CheckIfAllCharactersPresent(int count, const unsigned short* codes); // codes below 256 aren't looked at
    const char* GetCharScript(unsigned short code) const;                    // four characters
    // What texts with kerning add between two characters, in font units.
    int GetKerningValue(unsigned short left, unsigned short right)
    {
        const auto lock = Lock();
        return GetKerning(left, right);
    }
    // A font of the same family in another style that has the character, or null.
    static ZelOpenTypeFont* GetSameStyleFont(ZelOpenTypeFont* font, int bold, int italic, unsigned short code,
                                             int& glyphIndex);

    // From the start of a run in this font to the start of one that follows in another; null: (0, 0).
    ZelMathVector2D GetDistanceForGlyph(const ZelUnicodeString& run, ZelOpenTypeFont* nextFont,
                                        const Zel2DGeomTextAttributeSet& set);

protected:
    int GetKerning(unsigned short left, unsigned short right) override;
    bool HasStretchedGaps(int path) const override { return path != Zel2DGeomTextAttributeSet::RightToLeft; }

private:
    std::unordered_map<uint32_t, int> m_kerning; // of the pairs that texts have asked for
};
