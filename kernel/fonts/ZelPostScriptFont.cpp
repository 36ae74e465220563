#include "kernel/fonts/ZelPostScriptFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include <ft2build.h>
#include FT_FONT_FORMATS_H

using namespace zel;

ZelPostScriptFont::ZelPostScriptFont(const FontRecord& record, const char* format)
    : ZelOutlineFont(record), m_face(record.path, 0, FoInType1FontReading, FoInBadPushPopFlow)
{
    const char* const found = FT_Get_Font_Format(m_face.Get());
    if (!found || std::strcmp(found, format) != 0) ZelThrowFontError(FoInType1FontReading, GetPath());
    constexpr int units = 1000;
    m_face.SetUnits(units);
}

FontText ZelPostScriptFont::ReadText(const std::string& path, std::string_view mark, ZelFontErrorId error)
{
    const std::shared_ptr<const FontFile> file = FontFile::Share(path);
    const std::string_view text(reinterpret_cast<const char*>(file->At(0)), file->GetSize());
    const size_t length = text.find(mark);
    if (length == std::string_view::npos) ZelThrowFontError(error, path.c_str());
    return FontText(std::string(text.substr(0, length)));
}

void ZelPostScriptFont::SetCharacterSet(const std::string& characterSet)
{
    FontRegistry* const registry = FontRegistry::Get();
    const size_t index = size_t(GetRegistryIndex());
    if (registry && index < registry->GetRecords().size()) registry->GetRecords()[index].characterSet = characterSet;
}

// --- Names ---

namespace {
constexpr const char* italicWords[] = {"Italic", "italic", "ITALIC", "Oblique", "oblique", "OBLIQUE",
                                       "Ital",   "ital",   "ITAL",   "Obli",    "obli",    "OBLI"};
constexpr const char* weightWords[] = {"Regular", "regular", "REGULAR", "Regu", "regu", "REGU",
                                       "Roman",   "roman",   "ROMAN",   "Roma", "roma", "ROMA",
                                       "Book",    "book",    "BOOK",    "Bold", "bold", "BOLD"};
constexpr struct {
    const char* word;
    int widthClass;
} widthWords[] = {{"Compressed", -3}, {"Compact", -3}, {"Narrow", -3}, {"Condensed", -2}, {"Extended", 2}};

int GetWidthClass(std::string_view name) // 0: usual
{
    for (const auto& width : widthWords)
        if (name.find(width.word) != std::string_view::npos) return width.widthClass;
    return 0;
}

bool IsLower(char c) { return c >= 'a' && c <= 'z'; }
bool IsUpper(char c) { return c >= 'A' && c <= 'Z'; }

// "SampleFace-Bold" becomes "Sample Face Bold".
std::string Separate(std::string name)
{
    constexpr size_t longest = 59;
    name.erase(std::remove(name.begin(), name.end(), '-'), name.end());
    name.resize(std::min(name.size(), longest));
    for (size_t i = 0; i + 1 < name.size() && name.size() < longest; ++i)
        if (IsLower(name[i]) && IsUpper(name[i + 1])) name.insert(i + 1, 1, ' ');
    for (size_t i = 0; i + 2 < name.size() && name.size() < longest; ++i)
        if (IsUpper(name[i]) && IsUpper(name[i + 1]) && IsLower(name[i + 2])) name.insert(i + 1, 1, ' ');
    return name;
}

void Remove(std::string& name, const std::string& word) // with a blank or hyphen beside it
{
    const auto separates = [](char c) { return c == ' ' || c == '-'; };
    size_t at = word.empty() ? std::string::npos : name.find(word), length = word.size();
    if (at == std::string::npos) return;
    if (separates(name[at + length])) {
        ++length;
    } else if (at > 0 && separates(name[at - 1])) {
        --at;
        ++length;
    }
    name.erase(at, length);
}
}

void ZelPostScriptFont::CompleteHeader(OutlineFontHeader& header, bool hasMenuName)
{
    constexpr size_t longest = 99;
    header.longName = header.fullName.substr(0, longest);
    if (!hasMenuName) header.shortName = Separate(header.shortName);
    header.italic = std::abs(header.italicAngle) > 0.1f;

    const auto findIn = [](const std::string& name, const auto& words, bool isWhole) -> std::string {
        for (const char* const word : words) {
            const size_t at = name.find(word), end = at + std::string_view(word).size();
            if (at != std::string::npos && !(isWhole && end < name.size() && IsLower(name[end]))) return word;
        }
        return {};
    };
    const bool isNamed =
        std::find(std::begin(weightWords), std::end(weightWords), header.weight) != std::end(weightWords);
    if (header.italic) Remove(header.longName, findIn(header.fullName, italicWords, false));
    if (isNamed) Remove(header.longName, header.weight);
    if (!hasMenuName) {
        if (header.italic) Remove(header.shortName, findIn(header.fontName, italicWords, false));
        Remove(header.shortName, findIn(header.fontName, weightWords, true));
    }
    header.widthClass = GetWidthClass(header.longName);
}

// --- The metrics file ---

bool ZelPostScriptFont::ReadMetricsHeader(const std::string& fontPath, OutlineFontHeader& header)
{
    header.italicAngle = 0;
    header.variablePitch = 1;
    const std::optional<FontText> file = FontText::ReadCompanion(fontPath, "afm");
    if (!file) return false;
    const auto getWord = [&](const char* key) {
        std::string_view line = file->Find(key).value_or("");
        return std::string(FontText::ReadWord(line));
    };
    header.weight = getWord("Weight");
    if (header.weight.empty() && file->Find("Weight")) ZelThrowFontError(FoInBadWeight, fontPath.c_str());
    header.fontName = getWord("FontName");
    header.italicAngle = file->GetNumber("ItalicAngle", 0);
    header.capHeight = static_cast<unsigned short>(file->GetInteger("CapHeight", header.capHeight));
    const std::string pitch = getWord("IsFixedPitch") + getWord("isFixedPitch"); // both are written
    header.variablePitch = pitch.empty() || pitch == "false";
    header.bold = ZelEqualsIgnoringCase(header.weight, "bold");
    return true;
}

void ZelPostScriptFont::ReportMissingMetrics() const
{
    const std::string font = GetPath(), path = font.substr(0, font.rfind('.')) + ".afm";
    ZelFontResourceError error(FoAFMFileNotExist);
    error.SetParameters(1, path.c_str());
    if (FontRegistry* const registry = FontRegistry::Get()) registry->Report(path, error);
}

void ZelPostScriptFont::Get(int& underlinePosition, int& underlineThickness) const
{
    const std::optional<FontText> file = FontText::ReadCompanion(GetPath(), "afm");
    underlinePosition = file ? file->GetInteger("UnderlinePosition", 0) : 0;
    underlineThickness = file ? file->GetInteger("UnderlineThickness", 0) : 0;
}

HRESULT ZelPostScriptFont::GetFontMetrics(ZelFontMetrics& metrics)
{
    metrics = {};
    const std::optional<FontText> file = FontText::ReadCompanion(GetPath(), "afm");
    if (!file) return E_FAIL;
    constexpr int usualWidth = 5;
    metrics.widthClass = usualWidth + GetWidthClass(file->GetText());
    static constexpr struct {
        const char* name;
        int weight;
    } weights[] = {{"Thin", 100},      {"Ultra Light", 200}, {"Light", 300},      {"Medium", 500},
                   {"Semi Bold", 600}, {"Bold", 700},        {"Ultra Bold", 800}, {"Black", 900}};
    metrics.weight = 400;
    std::string_view weight = file->Find("Weight").value_or("");
    weight.remove_prefix(std::min(weight.find_first_not_of(' '), weight.size()));
    for (const auto& row : weights)
        if (weight == row.name) metrics.weight = row.weight;
    metrics.ascender = file->GetInteger("Ascender", 0);
    metrics.descender = file->GetInteger("Descender", 0);
    metrics.capHeight = file->GetInteger("CapHeight", 0);

    // C 65 ; WX 722 ; N A ; B 15 0 706 674 ;
    std::vector<int> widths;
    bool hasCodes = true;
    std::string_view text = file->GetText(), line;
    while (FontText::ReadLine(text, line)) {
        const std::string_view start = FontText::ReadWord(line);
        if (start != "C" && start != "CX") continue;
        const int code = FontText::ToInteger(FontText::ReadWord(line), -1);
        if (widths.empty()) metrics.firstCharacter = code;
        hasCodes = hasCodes && code != -1;
        if (hasCodes) metrics.lastCharacter = code;
        int width = 0;
        for (std::string_view word = FontText::ReadWord(line); !word.empty(); word = FontText::ReadWord(line))
            if (word == "WX" || word == "W0X") width = FontText::ToInteger(FontText::ReadWord(line));
        constexpr size_t most = 65535;
        if (widths.size() < most) widths.push_back(width);
    }
    metrics.widths = static_cast<int*>(std::malloc(std::max<size_t>(widths.size(), 1) * sizeof(int)));
    if (!metrics.widths) return E_OUTOFMEMORY;
    std::copy(widths.begin(), widths.end(), metrics.widths);
    metrics.widthCount = static_cast<unsigned short>(widths.size());

    const std::optional<FontText> information = FontText::ReadCompanion(GetPath(), "inf");
    if (information) metrics.stemWidth = information->GetInteger("StemWidth", 0);
    return information || !std::string_view(GetPath()).ends_with(".pfb") ? S_OK : E_FAIL;
}
