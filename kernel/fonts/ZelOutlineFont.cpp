#include "kernel/fonts/ZelOutlineFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontReaders.h"
#include "platform/framework/ZelError.h"

using namespace zel;

const OutlineFontHeader& ZelOutlineFont::GetHeader(FontRecord& record)
{
    if (record.header) return *record.header;
    record.header = std::make_unique<OutlineFontHeader>();
    try {
        *record.header = ZelReadFontHeader(record);
    } catch (const ZelError& error) { // of this font alone
        ZelFont::sSendErrorMessage("ZelFont", &error);
    }
    std::string& name = record.header->shortName;
    if (!name.empty() && record.kind == ZelTrueTypeKind) name += " (TrueType)";
    if (!name.empty() && record.kind == ZelOpenTypeKind) name += " (OpenType)";
    return *record.header;
}

const ZelGlyph* ZelOutlineFont::GetGlyph(unsigned short code)
{
    const auto [entry, isNew] = m_glyphs.try_emplace(code);
    if (!isNew) return entry->second.get();
    ZelBezierGlyph outline;
    Extents extents;
    try {
        if (!LoadGlyph(code, outline, extents)) return nullptr;
    } catch (const ZelError& error) { // a damaged character is missing, the others aren't
        sSendErrorMessage("ZelFont", &error);
        return nullptr;
    }
    entry->second = std::make_unique<ZelOutlineGlyph>(outline, GetQuality() * GetCapHeight());
    entry->second->top = extents.top;
    entry->second->bottom = extents.bottom;
    entry->second->right = extents.advance;
    entry->second->isBlank = outline.IsEmpty();
    return entry->second.get();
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
