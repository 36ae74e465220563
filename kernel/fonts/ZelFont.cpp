// What applications ask about fonts.
#include "kernel/fonts/ZelFont.h"

#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "kernel/fonts/ZelOutlineFont.h"
#include "platform/framework/ZelUnicodeString.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <cstring>

using namespace zel;

namespace {
constexpr size_t longestName = 160, longestPath = 1024;

bool IsUsable(const char* text, size_t longest) { return text && std::strlen(text) <= longest; }

void Report(ZelFontErrorId id, int number, int limit)
{
    ZelFontResourceError error(id);
    error.SetParameters(2, number, limit);
    ZelFont::sSendErrorMessage("ZelFont", &error);
}
}

std::unique_lock<std::recursive_mutex> ZelFont::Lock()
{
    static auto* const mutex = new std::recursive_mutex; // texts are measured until the very end
    return std::unique_lock(*mutex);
}

static unsigned int MakeSerial()
{
    static std::atomic<unsigned int> last;
    return ++last;
}

ZelFont::ZelFont(const FontRecord& record)
    : m_serial(MakeSerial()), m_index(record.index), m_kind(record.kind), m_name(record.name.c_str()),
      m_path(record.path.c_str())
{
}

ZelFont::~ZelFont() = default;

// --- The registry ---

ZelFont* ZelFont::sGetFont(const char* name, unsigned int version)
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    if (!registry) return nullptr;
    FontRecord* const record = IsUsable(name, longestName) ? registry->Find(name, true) : nullptr;
    if (!record) {
        ZelFontResourceError error(FoInNotExist);
        error.SetParameters(1, name);
        registry->Report(name ? name : "", error);
        return nullptr;
    }
    ZelFont* const font = registry->Load(*record);
    constexpr unsigned int firstOfOpenType = 18000;
    return font && version >= firstOfOpenType ? font->GetFontForVersion(version) : font;
}

void ZelFont::sUnloadFont(const char* name)
{
    const auto lock = Lock();
    FontRegistry* const registry = IsUsable(name, longestName) ? FontRegistry::Get() : nullptr;
    if (FontRecord* record = registry ? registry->Find(name, false) : nullptr) {
        record->openTypeFont.reset();
        record->font.reset();
    }
}

void ZelFont::sChangeFontPath(const char* name, const char* path)
{
    const auto lock = Lock();
    FontRegistry* const registry =
        IsUsable(name, longestName) && IsUsable(path, longestPath) ? FontRegistry::Get() : nullptr;
    if (FontRecord* record = registry ? registry->Find(name, false) : nullptr) {
        record->path = path;
        record->header.reset(); // that of the former file
    }
}

ZelFont* ZelFont::sGetFontInstead(const char* name, const char* path)
{
    const auto lock = Lock();
    FontRegistry* const registry =
        IsUsable(name, longestName) && IsUsable(path, longestPath) ? FontRegistry::Get() : nullptr;
    const FontRecord* const record = registry ? registry->Find(name, false) : nullptr;
    return record ? registry->LoadInstead(*record, path) : nullptr;
}

int ZelFont::sGetFontCount()
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    return registry ? int(registry->GetRecords().size()) : 0;
}

namespace {
FontRecord* FindRecord(int index, int reported)
{
    FontRegistry* const registry = FontRegistry::Get();
    if (!registry) return nullptr;
    std::vector<FontRecord>& records = registry->GetRecords();
    if (index >= 0 && index < int(records.size())) return &records[size_t(index)];
    Report(FoInTooBig, reported, int(records.size()));
    return nullptr;
}
}

const char* ZelFont::sGetFontName(int number)
{
    const auto lock = Lock();
    const FontRecord* const record = FindRecord(number - 1, number);
    return record ? record->name.c_str() : nullptr;
}

const char* ZelFont::sGetDefaultFont()
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    return registry ? registry->defaultFont.c_str() : nullptr;
}

void ZelFont::sGetDefaultFont(char*& font, char*& variablePitch, char*& fixedPitch)
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    font = registry ? registry->defaultFont.data() : nullptr;
    variablePitch = registry ? registry->variablePitchFont.data() : nullptr;
    fixedPitch = registry ? registry->fixedPitchFont.data() : nullptr;
}

ZelFont* ZelFont::sGetDefaultStrokeFont()
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    FontRecord* const record = registry ? registry->Find(registry->strokeFont.c_str(), false) : nullptr;
    return record ? registry->Load(*record) : nullptr;
}

void ZelFont::sGetFontGeneralInformation(int index, ZelString& name, int& kind, ZelString& characterSet)
{
    const auto lock = Lock();
    if (const FontRecord* record = FindRecord(index, index)) {
        name = record->name.c_str();
        kind = record->kind;
        characterSet = record->characterSet.c_str();
    }
}

void ZelFont::sGetFontOtherGeneralInformation(int index, ZelString& longName, ZelString& shortName, int& bold,
                                              int& italic, ZelString& family, int& variablePitch, float& italicAngle,
                                              ZelString& weight, ZelString& fullName, ZelString& fontName)
{
    const auto lock = Lock();
    FontRecord* const record = FindRecord(index, index);
    if (!record || record->kind == ZelStrokeKind) return;
    const OutlineFontHeader& header = ZelOutlineFont::GetHeader(*record);
    longName = header.longName.c_str();
    shortName = header.shortName.c_str();
    bold = header.bold;
    italic = header.italic;
    family = header.family.c_str();
    variablePitch = header.variablePitch;
    italicAngle = header.italicAngle;
    weight = header.weight.c_str();
    fullName = header.fullName.c_str();
    fontName = header.fontName.c_str();
}

void ZelFont::sGetFontStyle(int index, int& bold, int& italic)
{
    bold = italic = 0;
    const auto lock = Lock();
    FontRecord* const record = FindRecord(index, index);
    if (!record) return;
    if (record->kind == ZelStrokeKind) {
        const size_t twin = record->name.find("_Italic"); // made by the registry, see there
        italic = twin != std::string::npos && twin > 0;
    } else {
        const OutlineFontHeader& header = ZelOutlineFont::GetHeader(*record);
        bold = header.bold;
        italic = header.italic;
    }
}

void ZelFont::sResetEnvironment()
{
    const auto lock = Lock();
    FontRegistry::Reset();
}

int ZelFont::IsTextFilled()
{
    const auto lock = Lock();
    FontRegistry* const registry = FontRegistry::Get();
    return !registry || registry->fillsText;
}

int ZelFont::HasCharacter(unsigned short code)
{
    const auto lock = Lock();
    return GetGlyph(code) != nullptr;
}

int ZelFont::ComputeMinBitmapHeight() const
{
    const auto lock = Lock();
    const FontRecord* const record = FindRecord(m_index, m_index);
    const std::string set = record ? record->characterSet : std::string();
    const bool asian =
        set == "Japanese" || set == "Korean" || set == "Traditional Chinese" || set == "Simplified Chinese";
    return asian ? 16 : 12;
}

// --- Errors ---

void ZelFont::sSendErrorMessage(const char* className, const ZelError* error)
{
    if (!error) return;
    const std::string brief = error->GetMessageText(0), full = error->GetMessageText(1);
    static constexpr char frame[] = "*******************************************************************************\n";
    std::fprintf(stderr,
                 "%s* ERROR IN %s CLASS:\n* %s\n"
                 "* --------------------------------------------------------------------------- *\n* %s\n%s",
                 frame, className, brief.c_str(), full.c_str(), frame);
}

// --- Information ---

void ZelFont::GetFontPath(ZelUnicodeString& first, ZelUnicodeString& second) const
{
    const auto lock = Lock();
    first = m_pathTexts[0];
    second = m_pathTexts[1];
}

void ZelFont::SetFontPath(const ZelUnicodeString& first, const ZelUnicodeString& second)
{
    const auto lock = Lock();
    m_pathTexts[0] = first;
    m_pathTexts[1] = second;
}

HRESULT ZelFont::GetFontMetrics(ZelFontMetrics& metrics)
{
    metrics = {};
    return E_FAIL;
}

HRESULT ZelFont::GetPrintFontMetrics(int& ascender, int& descender, int& capHeight, int& stemWidth, int& firstCharacter,
                                     int& lastCharacter, int& count, int*& widths)
{
    const auto lock = Lock();
    ZelFontMetrics metrics;
    const HRESULT result = GetFontMetrics(metrics);
    std::free(metrics.widths); // by glyph
    widths = nullptr;
    if (result != S_OK) return E_FAIL;
    constexpr int usualStem = 80;
    ascender = metrics.ascender;
    descender = metrics.descender;
    capHeight = metrics.capHeight;
    stemWidth = metrics.stemWidth > 0 ? metrics.stemWidth : usualStem;
    firstCharacter = metrics.firstCharacter;
    lastCharacter = std::clamp(metrics.lastCharacter, 0, 0xFFFF);
    count = metrics.widthCount;
    if (GetAdvance(0) < 0) return E_FAIL;

    count = lastCharacter + 1;
    widths = static_cast<int*>(std::calloc(size_t(count), sizeof(int)));
    if (!widths) return E_OUTOFMEMORY;
    for (int code = std::max(firstCharacter, 0); code < count; ++code)
        widths[code] = GetAdvance(static_cast<unsigned short>(code));
    return S_OK;
}
