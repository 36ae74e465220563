#pragma once

#include "kernel/fonts/ZelPostScriptFont.h"

#include <unordered_map>

// A Type 1 font: ".pfb" in segments, or text with the encrypted part in hexadecimal digits. An ".inf" file beside it
// may say how high its capitals are.
class ZelType1Font final : public ZelPostScriptFont {
    ZEL_CLASS(ZelType1Font, ZelFont)
    explicit ZelType1Font(const ZelFontRecord& record);
    static ZelOutlineFontHeader ReadHeader(const ZelFontRecord& record);

    // The characters of a glyph name: 0 for none, or no second one.
    static void sDetermineUnicodeCode(const char* name, unsigned short& code, unsigned short& second);

protected:
    bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) override;
    const ZelPostScriptGlyph* FindGlyph(unsigned short code) const override;

private:
    void ReadPrivateDictionary(std::string_view text);
    void ReadLineMetrics(const ZelFontText& dictionary);
    void AssignCharacters(const ZelFontText& metrics);

    Dictionary m_dictionary;
    std::vector<ZelPostScriptGlyph> m_glyphs;
    std::unordered_map<unsigned short, size_t> m_characters; // places in the glyphs
};
