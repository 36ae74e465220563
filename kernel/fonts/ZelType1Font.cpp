#include "kernel/fonts/ZelType1Font.h"

#include "kernel/fonts/ZelFontFile.h"
#include "kernel/fonts/ZelFontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>
#include <strings.h>

// --- The file ---

namespace {
struct Sections {
    std::string header;    // plain text
    std::string encrypted; // bytes
};

Sections ReadSegments(const ZelFontFile& file, const char* path)
{
    constexpr unsigned int mark = 128, text = 1, binary = 2, end = 3;
    constexpr size_t head = 6;
    Sections sections;
    for (size_t at = 0;;) {
        if (file.U8(at) != mark) ZelThrowFontError(FoInNo80hexacode, path);
        const unsigned int type = file.U8(at + 1);
        if (type == end) return sections;
        if (type != text && type != binary) ZelThrowFontError(FoInInvalidSegmentType, path);
        const size_t length =
            file.U8(at + 2) | file.U8(at + 3) << 8 | file.U8(at + 4) << 16 | size_t(file.U8(at + 5)) << 24;
        if (!file.Has(at + head, length)) ZelThrowFontError(FoInInvalidSegment, path);
        std::string& section = type == binary ? sections.encrypted : sections.header;
        if (type == binary || sections.encrypted.empty()) // zeros follow
            section.append(reinterpret_cast<const char*>(file.At(at + head)), length);
        at += head + length;
    }
}

Sections ReadText(const ZelFontFile& file, const char* path)
{
    const std::string_view text(reinterpret_cast<const char*>(file.At(0)), file.GetSize());
    constexpr std::string_view mark = "currentfile eexec";
    const size_t end = text.find(mark);
    if (end == std::string_view::npos) ZelThrowFontError(FoInNoEexec, path);
    return {std::string(text.substr(0, end)), ZelFontText::ReadDigits(text.substr(end + mark.size()))};
}

Sections ReadSections(const std::string& path)
{
    const ZelFontFile file(path);
    const bool isSegmented = path.size() > 4 && ZelEqualsIgnoringCase(path.c_str() + path.size() - 4, ".pfb");
    return isSegmented ? ReadSegments(file, path.c_str()) : ReadText(file, path.c_str());
}
}

// --- Names ---

ZelOutlineFontHeader ZelType1Font::ReadHeader(const ZelFontRecord& record)
{
    const char* const path = record.path.c_str();
    const std::string fileName = record.name.substr(0, record.name.rfind('.'));
    const ZelFontText text(ReadSections(record.path).header);
    const auto getName = [&](const ZelFontText& from, const char* key, ZelFontErrorId error,
                             const std::string& otherwise) {
        const std::optional<std::string_view> line = from.Find(key);
        if (line && line->find('(') == std::string_view::npos) ZelThrowFontError(error, path);
        return line ? std::string(ZelFontText::GetParenthesis(*line)) : otherwise;
    };

    const std::optional<ZelFontText> information = ZelFontText::ReadCompanion(record.path, "inf");
    constexpr int unknown = -1000, boldStroke = 3;
    const int stroke = information ? information->GetInteger("PCLStrokeWeight", unknown) : unknown;

    ZelOutlineFontHeader header;
    header.family = getName(text, "/FamilyName", FoInBadFamilyName, fileName);
    header.fullName = getName(text, "/FullName", FoInBadFullName, fileName);
    header.weight = getName(text, "/Weight", FoInBadWeight, stroke == boldStroke ? "Bold" : "Regular");
    header.fontName = fileName;
    if (std::optional<std::string_view> line = text.Find("/FontName")) {
        const std::string_view name = ZelFontText::ReadWord(*line);
        if (name.substr(0, 1) != "/") ZelThrowFontError(FoInBadFontName, path);
        header.fontName = name.substr(1);
    }
    std::string_view pitch = text.Find("/isFixedPitch").value_or("false");
    header.variablePitch = ZelFontText::ReadWord(pitch) == "false";
    header.italicAngle = text.GetNumber("/ItalicAngle", 0);
    if (information)
        header.capHeight = static_cast<unsigned short>(information->GetInteger("CapHeight", header.capHeight));

    header.shortName = information ? getName(*information, "MSMenuName", FoInBadMSMenuName, fileName) : header.fontName;
    CompleteHeader(header, information.has_value());
    header.bold = stroke != unknown ? stroke == boldStroke : ZelEqualsIgnoringCase(header.weight, "bold");
    return header;
}

// --- The font ---

ZelType1Font::ZelType1Font(const ZelFontRecord& record) : ZelPostScriptFont(record)
{
    const std::optional<ZelFontText> metrics = ZelFontText::ReadCompanion(record.path, "afm");
    if (!metrics) ZelThrowFontError(FoInNotReadable, GetPath());
    const Sections sections = ReadSections(record.path);
    const ZelFontText header(sections.header);
    std::string_view pitch = header.Find("/isFixedPitch").value_or("false");
    m_pitch = ZelFontText::ReadWord(pitch) == "false";
    m_dictionary.SetMatrix(header.GetNumbers("/FontMatrix"));

    constexpr int randomBytes = 4;
    const std::string text = Decrypt(sections.encrypted, s_fileKey, randomBytes);
    ReadPrivateDictionary(text);
    ReadLineMetrics(ZelFontText(text.substr(0, text.find("/CharStrings"))));
    AssignCharacters(*metrics);
    SetFontType(ZelFontType(ZelType1Kind));
}

// Names and numbers, and between them the encrypted programs: a length, a word, a blank and the bytes.
void ZelType1Font::ReadPrivateDictionary(std::string_view text)
{
    const auto next = [&] { return ZelFontText::ReadWord(text); };
    const auto nextInteger = [&] { return ZelFontText::ToInteger(next(), -1); };
    int randomBytes = 4;
    const auto readProgram = [&](int number) {
        const int length = nextInteger();
        next();
        if (length < std::max(randomBytes, 0)) ZelThrowFontError(FoInCharRDMissing, GetPath(), nullptr, number);
        if (size_t(length) >= text.size()) ZelThrowFontError(FoInCharStringsIncomplete, GetPath());
        const std::string_view bytes = text.substr(1, size_t(length));
        text.remove_prefix(size_t(length) + 1);
        return Decrypt(bytes, s_characterKey, randomBytes);
    };

    constexpr int most = 65536;
    for (std::string_view word = next(); word != "/CharStrings"; word = next()) {
        if (word.empty()) ZelThrowFontError(FoInCharStringsMissing, GetPath());
        if (word == "/lenIV") randomBytes = ZelFontText::ToInteger(next(), randomBytes);
        if (word != "/Subrs") continue;
        const int count = std::clamp(nextInteger(), 0, most);
        m_dictionary.subroutines.assign(size_t(count), {});
        next();                           // "array"
        for (int i = 0; i < count; ++i) { // a font may have fewer than it announces
            std::string_view rest = text;
            while (!(word = ZelFontText::ReadWord(rest)).empty() &&
                   (word == "NP" || word == "|" || word == "put" || word == "noaccess" || word == "readonly"))
                text = rest;
            if (word != "dup") break;
            text = rest;
            const int index = nextInteger();
            if (index < 0 || index >= count) ZelThrowFontError(FoInBadSubrIndex, GetPath(), nullptr, i);
            m_dictionary.subroutines[size_t(index)] = readProgram(i);
        }
    }
    const int count = nextInteger();
    while (int(m_glyphs.size()) < std::min(count, most)) {
        const std::string_view word = next();
        if (word.empty() || word == "end") ZelThrowFontError(FoInCharStringsIncomplete, GetPath());
        if (word[0] != '/') continue;
        std::string name(word.substr(1));
        m_glyphs.push_back({std::move(name), readProgram(int(m_glyphs.size()))});
    }
}

void ZelType1Font::ReadLineMetrics(const ZelFontText& dictionary)
{
    constexpr int unknown = 60000, usual = 700;
    const std::optional<ZelFontText> information = ZelFontText::ReadCompanion(GetPath(), "inf");
    int capHeight = information ? information->GetInteger("CapHeight", unknown) : unknown;
    if (capHeight == unknown) { // the second zone, which drawings without such a file were made with
        const std::vector<double> zones = dictionary.GetNumbers("/BlueValues");
        capHeight = zones.size() >= 4 ? int(std::clamp(zones[2], -10000., 10000.)) : usual;
    }
    const std::vector<double> lower = dictionary.GetNumbers("/OtherBlues");
    m_capHeight = m_ascent = short(std::clamp(capHeight, 1, 30000));
    m_descent = lower.size() >= 2 ? short(std::clamp(lower[1], -10000., 10000.)) : short(0);

    const std::string locale = ZelFontRegistry::GetLocaleCharacterSet();
    const bool isAsian = dictionary.GetInteger("/LanguageGroup", 0) == 1;
    const bool isAsianLocale = locale != "Western" && locale != "Eastern";
    SetCharacterSet(isAsian == isAsianLocale ? locale : isAsian ? "Japanese" : "Western");
}

void ZelType1Font::AssignCharacters(const ZelFontText& metrics)
{
    // Symbols may be asked for by the codes of their own encoding.
    std::string_view scheme = metrics.Find("EncodingScheme").value_or("");
    if (ZelFontText::ReadWord(scheme) == "FontSpecific" &&
        ZelGetEnv("ZEL_KVONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY")) {
        std::unordered_map<std::string_view, size_t> places;
        for (size_t i = 0; i < m_glyphs.size(); ++i) places.emplace(m_glyphs[i].name, i);
        std::string_view text = metrics.GetText(), line;
        while (ZelFontText::ReadLine(text, line)) {
            if (ZelFontText::ReadWord(line) != "C") continue;
            const int code = ZelFontText::ToInteger(ZelFontText::ReadWord(line));
            const size_t name = line.find("; N ");
            if (code <= 0 || code > 255 || name == std::string_view::npos) continue;
            line.remove_prefix(name + 4);
            const auto found = places.find(ZelFontText::ReadWord(line));
            if (found != places.end()) m_characters.try_emplace(static_cast<unsigned short>(code), found->second);
        }
        constexpr unsigned short minus = 0x2212;
        const auto hyphen = places.find("hyphen");
        if (hyphen != places.end() && !places.count("minus")) m_characters.try_emplace(minus, hyphen->second);
    }

    // A name that stands for two characters gives way to the names of each.
    std::vector<std::pair<unsigned short, size_t>> others;
    size_t missing = m_glyphs.size();
    for (size_t i = 0; i < m_glyphs.size(); ++i) {
        unsigned short code = 0, second = 0;
        sDetermineUnicodeCode(m_glyphs[i].name.c_str(), code, second);
        if (m_glyphs[i].name == ".notdef")
            missing = i;
        else if (second)
            others.insert(others.end(), {{code, i}, {second, i}});
        else if (code)
            m_characters.try_emplace(code, i);
    }
    m_characters.insert(others.begin(), others.end());
    if (missing < m_glyphs.size()) m_characters.try_emplace(m_defaultCharacter, missing);
    if (!m_characters.count(m_defaultCharacter)) ZelThrowFontError(FoInDefaultCharUndefined, GetPath());
}

const ZelPostScriptGlyph* ZelType1Font::FindGlyph(unsigned short code) const
{
    const auto found = m_characters.find(code);
    return found == m_characters.end() ? nullptr : &m_glyphs[found->second];
}

bool ZelType1Font::LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents)
{
    const ZelPostScriptGlyph* const glyph = FindGlyph(code);
    if (!glyph) return false;
    extents.width = InterpretDescription(*glyph, m_dictionary, outline);
    const ZelBezierGlyph::Box box = outline.GetBox();
    extents.top = int(box.top);
    extents.bottom = int(box.bottom);
    return true;
}
