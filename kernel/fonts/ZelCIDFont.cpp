#include "kernel/fonts/ZelCIDFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelCMAP.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>

#include <ft2build.h>
#include FT_FREETYPE_H

using namespace zel;

namespace {
constexpr char mark[] = "StartData"; // behind the header

std::string ReadName(const FontText& text, const char* key, const std::string& otherwise) // "/Name"
{
    std::string_view line = text.Find(key).value_or("");
    const std::string_view name = FontText::ReadWord(line);
    return name.size() > 1 ? std::string(name.substr(1)) : otherwise;
}
}

OutlineFontHeader ZelCIDFont::ReadHeader(const FontRecord& record)
{
    const FontText text = ReadText(record.path, mark, FoInBadCIDHeader);
    OutlineFontHeader header;
    ReadMetricsHeader(record.path, header);
    const std::string name = ReadName(text, "/CIDFontName", record.name.substr(0, record.name.rfind('.')));
    if (header.fontName.empty()) header.fontName = name;
    header.fullName = FontText::GetParenthesis(text.Find("/FullName").value_or(""));
    if (header.fullName.empty()) header.fullName = name;
    header.shortName = header.fontName;
    CompleteHeader(header, false);
    header.family = header.longName;
    return header;
}

ZelCIDFont::ZelCIDFont(const FontRecord& record) : ZelPostScriptFont(record, "CID Type 1")
{
    const FontText header = ReadText(record.path, mark, FoInBadCIDHeader);
    if (m_face.Get()->num_glyphs <= 0) ZelThrowFontError(FoInBadCIDHeader, GetPath()); // texts would be blank
    const auto getText = [&](const char* key, const char* otherwise) {
        const std::optional<std::string_view> line = header.Find(key);
        return line ? std::string(FontText::GetParenthesis(*line)) : std::string(otherwise);
    };
    m_map = ZelCMAP::Find(getText("/Registry", "Adobe"), getText("/Ordering", "Japan1"));
    if (!m_map) ZelThrowFontError(FoInNoCMAPFile, GetPath());

    OutlineFontHeader metrics;
    if (!ReadMetricsHeader(record.path, metrics)) ReportMissingMetrics();
    constexpr int unknown = 60000, usual = 700;
    m_capHeight = m_ascent = short(metrics.capHeight == unknown ? usual : std::clamp<int>(metrics.capHeight, 1, 30000));
    m_pitch = metrics.variablePitch != 0;
    if (int cid = 0; !m_map->ConvertCodeToCID(m_defaultCharacter, cid)) m_defaultCharacter = ' ';
    SetFontType(ZelFontType(ZelCIDKind));
}

bool ZelCIDFont::LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents)
{
    int cid = 0;
    if (!m_map->ConvertCodeToCID(code, cid) && code != m_defaultCharacter) return false;
    if (cid >= m_face.Get()->num_glyphs) return false;
    extents = m_face.LoadOutline(cid, outline);
    return extents.advance != 0 || !outline.IsEmpty(); // otherwise a number without a glyph
}
