#pragma once

#include "kernel/fonts/ZelPostScriptFont.h"

#include <unordered_map>

// A Type 1 font: ".pfb" in segments, or text with the encrypted part in hexadecimal digits. An ".inf" file beside it
// may say how high its capitals are.
class ZelType1Font final : public ZelPostScriptFont {
    ZEL_CLASS(ZelType1Font, ZelFont)
    explicit ZelType1Font(const zel::FontRecord& record);
    static zel::OutlineFontHeader ReadHeader(const zel::FontRecord& record);

    // The characters of a glyph name: 0 for none, or no second one.
    static void sDetermineUnicodeCode(const char* name, unsigned short& code, unsigned short& second);

protected:
    bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) override;

private:
    void ReadLineMetrics();
    void AssignCharacters(const zel::FontText& metrics);

    std::unordered_map<unsigned short, int> m_characters; // the numbers of their glyphs
};
