#pragma once

#include "kernel/fonts/ZelFontFile.h"
#include "kernel/fonts/ZelPostScriptFont.h"

class ZelCMAP;

// A font of many characters, which are sorted by their numbers in a collection of characters.
class ZelCIDFont final : public ZelPostScriptFont {
    ZEL_CLASS(ZelCIDFont, ZelFont)
    explicit ZelCIDFont(const ZelFontRecord& record);
    static ZelOutlineFontHeader ReadHeader(const ZelFontRecord& record);

protected:
    bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) override;

private:
    struct FontDictionary : Dictionary {
        int randomBytes = 4;
    };
    FontDictionary ReadDictionary(const ZelFontText& text) const;
    std::string ReadProgram(size_t from, size_t to, int randomBytes) const; // empty when it isn't in the file

    ZelFontFile m_data; // offsets count from its start
    ZelCMAP* m_map;
    std::vector<FontDictionary> m_dictionaries;
    size_t m_mapOffset;
    int m_dictionaryBytes, m_offsetBytes, m_count; // of an entry of the map, and entries
};
