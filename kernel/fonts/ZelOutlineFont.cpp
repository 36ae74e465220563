#include "kernel/fonts/ZelOutlineFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontReaders.h"
#include "platform/framework/ZelError.h"

using namespace zel;

const OutlineFontHeader& ZelOutlineFont::GetHeader(FontRecord& record)
{
    if (record.header) return *record.header;
    auto header = std::make_unique<OutlineFontHeader>();
    try {
        *header = ZelReadFontHeader(record);
    } catch (const ZelError& error) { // of this font alone
        ZelFont::sSendErrorMessage("ZelFont", &error);
    }
    std::string& name = header->shortName;
    if (!name.empty() && record.kind == ZelTrueTypeKind) name += " (TrueType)";
    if (!name.empty() && record.kind == ZelOpenTypeKind) name += " (OpenType)";
    record.header = std::move(header);
    return *record.header;
}

const ZelGlyph* ZelOutlineFont::GetGlyph(unsigned short code)
{
    const auto known = m_glyphs.find(code);
    return known != m_glyphs.end() ? known->second.get() : m_glyphs.emplace(code, MakeGlyph(code)).first->second.get();
}

std::unique_ptr<ZelOutlineGlyph> ZelOutlineFont::MakeGlyph(unsigned short code)
{
    ZelBezierGlyph outline;
    Extents extents;
    try {
        if (!LoadGlyph(code, outline, extents)) return nullptr;
    } catch (const ZelError& error) { // a damaged character is missing, the others aren't
        sSendErrorMessage("ZelFont", &error);
        return nullptr;
    }
    auto glyph = std::make_unique<ZelOutlineGlyph>(outline, GetQuality() * GetCapHeight());
    glyph->top = extents.top;
    glyph->bottom = extents.bottom;
    glyph->right = extents.advance;
    glyph->isBlank = outline.IsEmpty();
    return glyph;
}

double ZelOutlineFont::GetQuality() const
{
    const auto lock = Lock();
    const FontRegistry* const registry = FontRegistry::Get();
    return m_quality > 0 || !registry ? m_quality : registry->quality;
}

void ZelOutlineFont::SetQuality(double quality)
{
    const auto lock = Lock();
    if (!(quality > 0) || !(quality < GetQuality() * 0.98)) return;
    m_quality = quality;
    m_glyphs.clear();
}

void ZelOutlineFont::ResetQuality()
{
    const auto lock = Lock();
    if (std::exchange(m_quality, 0) > 0) m_glyphs.clear();
}
