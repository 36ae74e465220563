#include "kernel/fonts/ZelCIDFont.h"

#include "kernel/fonts/ZelCMAP.h"
#include "kernel/fonts/ZelFontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>

namespace {
struct Sections {
    ZelFontText header;
    ZelFontFile data;
};

// The header ends with "(Binary) 12345 StartData " or "(Hex) 12345 StartData ".
Sections ReadSections(const std::string& path)
{
    const ZelFontFile file(path);
    const std::string_view text(reinterpret_cast<const char*>(file.At(0)), file.GetSize());
    constexpr std::string_view start = "StartData";
    const size_t binary = text.find("(Binary"), end = std::min(binary, text.find("(Hex"));
    const size_t data = end == std::string_view::npos ? end : text.find(start, end);
    if (data == std::string_view::npos) ZelThrowFontError(FoInBadCIDHeader, path.c_str());
    const std::string_view rest = text.substr(std::min(data + start.size() + 1, text.size()));
    const std::string bytes =
        end == binary ? std::string(rest) : ZelFontText::ReadDigits(rest.substr(0, rest.find('>')));
    return {ZelFontText(std::string(text.substr(0, end))),
            ZelFontFile(std::vector<unsigned char>(bytes.begin(), bytes.end()))};
}

std::string ReadName(const ZelFontText& text, const char* key, const std::string& otherwise) // "/Name"
{
    std::string_view line = text.Find(key).value_or("");
    const std::string_view name = ZelFontText::ReadWord(line);
    return name.size() > 1 ? std::string(name.substr(1)) : otherwise;
}
}

ZelOutlineFontHeader ZelCIDFont::ReadHeader(const ZelFontRecord& record)
{
    const ZelFontText text = ReadSections(record.path).header;
    ZelOutlineFontHeader header;
    ReadMetricsHeader(record.path, header);
    const std::string name = ReadName(text, "/CIDFontName", record.name.substr(0, record.name.rfind('.')));
    if (header.fontName.empty()) header.fontName = name;
    header.fullName = ZelFontText::GetParenthesis(text.Find("/FullName").value_or(""));
    if (header.fullName.empty()) header.fullName = name;
    header.shortName = header.fontName;
    CompleteHeader(header, false);
    header.family = header.longName;
    return header;
}

ZelCIDFont::ZelCIDFont(const ZelFontRecord& record) : ZelPostScriptFont(record), m_data(std::vector<unsigned char>())
{
    Sections sections = ReadSections(record.path);
    const ZelFontText& header = sections.header;
    m_data = std::move(sections.data);
    const auto getText = [&](const char* key, const char* otherwise) {
        const std::optional<std::string_view> line = header.Find(key);
        return line ? std::string(ZelFontText::GetParenthesis(*line)) : std::string(otherwise);
    };
    m_map = ZelCMAP::Find(getText("/Registry", "Adobe"), getText("/Ordering", "Japan1"));
    if (!m_map) ZelThrowFontError(FoInNoCMAPFile, GetPath());

    m_mapOffset = size_t(std::max(header.GetInteger("/CIDMapOffset", -1), 0));
    m_dictionaryBytes = header.GetInteger("/FDBytes", -1);
    m_offsetBytes = header.GetInteger("/GDBytes", -1);
    m_count = header.GetInteger("/CIDCount", -1);
    const int dictionaries = header.GetInteger("/FDArray", -1);
    constexpr int mostDictionaries = 256;
    if (!header.Find("/CIDMapOffset") || m_dictionaryBytes < 0 || m_dictionaryBytes > 2 || m_offsetBytes < 1 ||
        m_offsetBytes > 4 || m_count < 0 || dictionaries < 0 || dictionaries > mostDictionaries)
        ZelThrowFontError(FoInBadCIDHeader, GetPath());
    std::string_view text = header.GetText();
    text.remove_prefix(text.find("/FDArray"));
    for (int i = 0; i < dictionaries; ++i) {
        const size_t end = text.find("currentdict");
        if (end == std::string_view::npos) ZelThrowFontError(FoInBadCIDHeader, GetPath());
        m_dictionaries.push_back(ReadDictionary(ZelFontText(std::string(text.substr(0, end)))));
        text.remove_prefix(end + 1);
    }

    ZelOutlineFontHeader metrics;
    if (!ReadMetricsHeader(record.path, metrics)) {
        ZelFontResourceError error(FoAFMFileNotExist);
        error.SetParameters(1, (record.path.substr(0, record.path.rfind('.')) + ".afm").c_str());
        sSendErrorMessage("ZelFont", &error);
    }
    constexpr int unknown = 60000, usual = 700;
    m_capHeight = m_ascent = short(metrics.capHeight == unknown ? usual : std::clamp<int>(metrics.capHeight, 1, 30000));
    m_pitch = metrics.variablePitch != 0;
    if (int cid = 0; !m_map->ConvertCodeToCID(m_defaultCharacter, cid)) m_defaultCharacter = ' ';
    SetFontType(ZelFontType(ZelCIDKind));
}

std::string ZelCIDFont::ReadProgram(size_t from, size_t to, int randomBytes) const
{
    if (to <= from || !m_data.Has(from, to - from) || int64_t(to - from) < randomBytes) return {};
    return Decrypt({reinterpret_cast<const char*>(m_data.At(from)), to - from}, s_characterKey, randomBytes);
}

ZelCIDFont::FontDictionary ZelCIDFont::ReadDictionary(const ZelFontText& text) const
{
    FontDictionary dictionary;
    dictionary.SetMatrix(text.GetNumbers("/FontMatrix"));
    dictionary.randomBytes = text.GetInteger("/lenIV", dictionary.randomBytes);
    const size_t map = size_t(std::max(text.GetInteger("/SubrMapOffset", 0), 0));
    const int width = text.GetInteger("/SDBytes", 3), count = text.GetInteger("/SubrCount", 0);
    if (width < 1 || width > 4 || count < 0 || !m_data.Has(map, (size_t(count) + 1) * size_t(width))) return dictionary;
    for (int i = 0; i < count; ++i) {
        const size_t entry = map + size_t(i) * size_t(width);
        dictionary.subroutines.push_back(ReadProgram(
            m_data.Number(entry, width), m_data.Number(entry + size_t(width), width), dictionary.randomBytes));
    }
    return dictionary;
}

bool ZelCIDFont::LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents)
{
    int cid = 0;
    if (!m_map->ConvertCodeToCID(code, cid) && code != m_defaultCharacter) return false;
    if (cid >= m_count) return false;
    const size_t size = size_t(m_dictionaryBytes + m_offsetBytes), entry = m_mapOffset + size_t(cid) * size;
    if (!m_data.Has(entry, 2 * size)) return false;
    const size_t choice = m_data.Number(entry, m_dictionaryBytes);
    if (choice >= m_dictionaries.size()) return false;
    const FontDictionary& dictionary = m_dictionaries[choice];
    const auto getOffset = [&](size_t at) { return m_data.Number(at + size_t(m_dictionaryBytes), m_offsetBytes); };
    ZelPostScriptGlyph glyph{"CID " + std::to_string(cid),
                             ReadProgram(getOffset(entry), getOffset(entry + size), dictionary.randomBytes)};
    if (glyph.description.empty()) return false;
    extents.width = InterpretDescription(glyph, dictionary, outline);
    const ZelBezierGlyph::Box box = outline.GetBox();
    extents.top = int(box.top);
    extents.bottom = int(box.bottom);
    return true;
}
