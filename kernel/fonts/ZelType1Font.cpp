#include "kernel/fonts/ZelType1Font.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TYPE1_TABLES_H

using namespace zel;

// --- Names ---

OutlineFontHeader ZelType1Font::ReadHeader(const FontRecord& record)
{
    const char* const path = record.path.c_str();
    const std::string fileName = record.name.substr(0, record.name.rfind('.'));
    const FontText text = ReadText(record.path, "currentfile eexec", FoInNoEexec);
    const auto getName = [&](const FontText& from, const char* key, ZelFontErrorId error,
                             const std::string& otherwise) {
        const std::optional<std::string_view> line = from.Find(key);
        if (line && line->find('(') == std::string_view::npos) ZelThrowFontError(error, path);
        return line ? std::string(FontText::GetParenthesis(*line)) : otherwise;
    };

    const std::optional<FontText> information = FontText::ReadCompanion(record.path, "inf");
    constexpr int unknown = -1000, boldStroke = 3;
    const int stroke = information ? information->GetInteger("PCLStrokeWeight", unknown) : unknown;

    OutlineFontHeader header;
    header.family = getName(text, "/FamilyName", FoInBadFamilyName, fileName);
    header.fullName = getName(text, "/FullName", FoInBadFullName, fileName);
    header.weight = getName(text, "/Weight", FoInBadWeight, stroke == boldStroke ? "Bold" : "Regular");
    header.fontName = fileName;
    if (std::optional<std::string_view> line = text.Find("/FontName")) {
        const std::string_view name = FontText::ReadWord(*line);
        if (name.substr(0, 1) != "/") ZelThrowFontError(FoInBadFontName, path);
        header.fontName = name.substr(1);
    }
    std::string_view pitch = text.Find("/isFixedPitch").value_or("false");
    header.variablePitch = FontText::ReadWord(pitch) == "false";
    header.italicAngle = text.GetNumber("/ItalicAngle", 0);
    if (information)
        header.capHeight = static_cast<unsigned short>(information->GetInteger("CapHeight", header.capHeight));

    header.shortName = information ? getName(*information, "MSMenuName", FoInBadMSMenuName, fileName) : header.fontName;
    CompleteHeader(header, information.has_value());
    header.bold = stroke != unknown ? stroke == boldStroke : ZelEqualsIgnoringCase(header.weight, "bold");
    return header;
}

// --- The font ---

ZelType1Font::ZelType1Font(const FontRecord& record) : ZelPostScriptFont(record, "Type 1")
{
    const std::optional<FontText> metrics = FontText::ReadCompanion(record.path, "afm");
    if (!metrics) {
        ReportMissingMetrics();
        ZelThrowFontError(FoInNotReadable, GetPath());
    }
    m_pitch = !FT_IS_FIXED_WIDTH(m_face.Get());
    ReadLineMetrics();
    AssignCharacters(*metrics);
    SetFontType(ZelFontType(ZelType1Kind));
}

void ZelType1Font::ReadLineMetrics()
{
    PS_PrivateRec values{};
    FT_Get_PS_Font_Private(m_face.Get(), &values);
    constexpr int unknown = 60000, usual = 700;
    const std::optional<FontText> information = FontText::ReadCompanion(GetPath(), "inf");
    int capHeight = information ? information->GetInteger("CapHeight", unknown) : unknown;
    // Otherwise the second zone, which drawings without such a file were made with
    if (capHeight == unknown) capHeight = values.num_blue_values >= 4 ? values.blue_values[2] : usual;
    m_capHeight = m_ascent = short(std::clamp(capHeight, 1, 30000));
    m_descent = values.num_other_blues >= 2 ? values.other_blues[1] : short(0);

    const std::string locale = FontRegistry::GetLocaleCharacterSet();
    const bool isAsian = values.language_group == 1;
    const bool isAsianLocale = locale != "Western" && locale != "Eastern";
    SetCharacterSet(isAsian == isAsianLocale ? locale : isAsian ? "Japanese" : "Western");
}

void ZelType1Font::AssignCharacters(const FontText& metrics)
{
    std::vector<std::string> names(size_t(m_face.Get()->num_glyphs)); // ".notdef" comes first
    for (size_t i = 0; i < names.size(); ++i) {
        char name[200];
        if (FT_Get_Glyph_Name(m_face.Get(), FT_UInt(i), name, sizeof name) == 0) names[i] = name;
    }

    // Symbols may be asked for by the codes of their own encoding.
    std::string_view scheme = metrics.Find("EncodingScheme").value_or("");
    if (FontText::ReadWord(scheme) == "FontSpecific" &&
        ZelGetEnv("ZEL_KVONLY_VIS_FONT_POSTSCRIPT_SPECIFIC_ENCODING_DISPLAY")) {
        std::unordered_map<std::string_view, int> places;
        for (size_t i = 0; i < names.size(); ++i) places.emplace(names[i], int(i));
        std::string_view text = metrics.GetText(), line;
        while (FontText::ReadLine(text, line)) {
            if (FontText::ReadWord(line) != "C") continue;
            const int code = FontText::ToInteger(FontText::ReadWord(line));
            const size_t name = line.find("; N ");
            if (code <= 0 || code > 255 || name == std::string_view::npos) continue;
            line.remove_prefix(name + 4);
            const auto found = places.find(FontText::ReadWord(line));
            if (found != places.end()) m_characters.try_emplace(static_cast<unsigned short>(code), found->second);
        }
        constexpr unsigned short minus = 0x2212;
        const auto hyphen = places.find("hyphen");
        if (hyphen != places.end() && !places.count("minus")) m_characters.try_emplace(minus, hyphen->second);
    }

    // A name that stands for two characters gives way to the names of each.
    std::vector<std::pair<unsigned short, int>> others;
    for (size_t i = 1; i < names.size(); ++i) {
        unsigned short code = 0, second = 0;
        sDetermineUnicodeCode(names[i].c_str(), code, second);
        if (second)
            others.insert(others.end(), {{code, int(i)}, {second, int(i)}});
        else if (code)
            m_characters.try_emplace(code, int(i));
    }
    m_characters.insert(others.begin(), others.end());
    m_characters.try_emplace(m_defaultCharacter, 0);
}

bool ZelType1Font::LoadGlyph(unsigned short code, ZelBezierGlyph& outline, Extents& extents)
{
    const auto found = m_characters.find(code);
    if (found == m_characters.end()) return false;
    extents = m_face.LoadOutline(found->second, outline);
    return true;
}
