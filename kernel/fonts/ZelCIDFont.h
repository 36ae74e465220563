#pragma once

#include "kernel/fonts/ZelPostScriptFont.h"

class ZelCMAP;

// A font of many characters, which are sorted by their numbers in a collection of characters.
class ZelCIDFont final : public ZelPostScriptFont {
    ZEL_CLASS(ZelCIDFont, ZelFont)
    explicit ZelCIDFont(const zel::FontRecord& record);
    static zel::OutlineFontHeader ReadHeader(const zel::FontRecord& record);

protected:
    bool LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents) override;

private:
    ZelCMAP* m_map;
};
