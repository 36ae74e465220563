#pragma once

#include "kernel/fonts/ZelFont.h"

#include <unordered_map>

// A character drawn with a pen on an integer grid.

namespace zel {
class StrokeFontReader;
}
class ZelStrokeGlyph final : public ZelGlyph {
public:
    using ZelGlyph::Show2DGlyph;
    void Show2DGlyph(const zel::GlyphPlacement& placement, Zel2DGeomTextPolylineList& list) const override;

    std::vector<short> sizes;  // points of each polyline
    std::vector<short> points; // x, y
};

// A font of lines, which has no outlines and no fill. Its file is text: see the comment of its reader.
class ZelStrokeFont final : public ZelFont {
    ZEL_CLASS(ZelStrokeFont, ZelFont)
    explicit ZelStrokeFont(const zel::FontRecord& record);

protected:
    const ZelGlyph* GetGlyph(unsigned short code) override;
    void FitToCell(unsigned short code, const ZelGlyph* glyph, int& right, int& left) override;

private:
    friend class zel::StrokeFontReader;
    const ZelGlyph* FindWidest(unsigned short first, unsigned short last) const;

    std::unordered_map<unsigned short, std::unique_ptr<ZelStrokeGlyph>> m_glyphs;
    // Half-width characters of Asian fonts take their width from the widest of their script.
    bool m_hasAsianGlyphs = false, m_hasBothScripts = false;
    const ZelGlyph *m_widestKatakana = nullptr, *m_widestHangul = nullptr;
};
