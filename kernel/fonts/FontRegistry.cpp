#include "kernel/fonts/FontRegistry.h"

#include "kernel/fonts/ZelCMAP.h"
#include "kernel/fonts/ZelFontReaders.h"
#include "kernel/fonts/ZelFontResourceError.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelFiles.h"
#include "platform/framework/ZelLetters.h"

#include <algorithm>
#include <charconv>
#include <cstring>

using namespace zel;

namespace {
constexpr char requiredFont[] = "SSS2.font";

bool EndsWith(const std::string& name, const char* extension)
{
    const size_t length = std::strlen(extension);
    return name.size() > length && name[name.size() - length - 1] == '.' &&
           name.compare(name.size() - length, length, extension) == 0;
}

std::string GetVariable(const char* name)
{
    const char* const value = ZelGetEnv(name);
    return value ? value : "";
}

ZelFontKind GetKind(const std::string& name)
{
    const auto isOne = [&](std::initializer_list<const char*> extensions) {
        return std::any_of(extensions.begin(), extensions.end(), [&](const char* e) { return EndsWith(name, e); });
    };
    if (isOne({"font", "FONT"})) return ZelStrokeKind;
    if (isOne({"otf", "OTF"})) return ZelOpenTypeKind;
    if (isOne({"ttf", "TTF", "ttc", "TTC"})) return ZelTrueTypeKind;
    if (isOne({"cid", "CID"})) return ZelCIDKind;
    return ZelType1Kind;
}

std::vector<std::string> ListFiles(const std::string& folder, const char* extension)
{
    constexpr size_t most = 2000;
    std::vector<std::string> names;
    void* handle = nullptr;
    if (ZelOpenDirectory(folder.c_str(), handle) != 0) return names;
    const std::unique_ptr<void, void (*)(void*)> opened(handle, ZelCloseDirectory);
    for (ZelString entry; ZelReadDirectory(handle, entry) == 0;) {
        const std::string name = entry.CastToCharPtr();
        if (name[0] != '.' && EndsWith(name, extension) && names.size() < most) names.push_back(name);
    }
    std::sort(names.begin(), names.end()); // the same on every machine
    return names;
}

// Languages beyond the western ones: the font for all texts, and the characters that their fonts have.
struct Locale {
    const char *names, *font, *characterSet;
};

const Locale* FindLocale()
{
    static constexpr Locale locales[] = {
        {" cs_CZ cs_CZ.iso88592 cs cz cs_CZ.ISO8859-2 pl_PL pl_PL.iso88592 pl_PL.ISO8859-2 pl ", requiredFont,
         "Eastern"},
        {" ru_RU ru_RU.iso88595 ru_RU.ISO8859-5 ru ", requiredFont, "Eastern"},
        {" Ja_JP ja_JP.SJIS ja_JP.PCK ", "KANJ.font", "Japanese"},
        {" ko_KR ko_KR.eucKR ko_KR.euc ko ", "KOHG.font", "Korean"},
        {" zh_CN zh_CN.hp15CN zh_CN.ugb zh ", "SICH.font", "Simplified Chinese"},
        {" zh_TW zh_TW.eucTW zh_TW.ucns ", "TRCH.font", "Traditional Chinese"},
    };
    const std::string name = " " + GetVariable("LANG") + " ";
    if (name.size() > 2)
        for (const Locale& locale : locales)
            if (std::strstr(locale.names, name.c_str())) return &locale;
    return nullptr;
}
}

std::string FontRegistry::GetLocaleCharacterSet()
{
    const Locale* const locale = FindLocale();
    return locale ? locale->characterSet : "Western";
}

FontRecord::FontRecord(std::string name, std::string path, ZelFontKind kind)
    : name(std::move(name)), path(std::move(path)), kind(kind)
{
}
FontRecord::FontRecord(FontRecord&&) noexcept = default;
FontRecord::~FontRecord() = default;

FontRegistry* FontRegistry::s_registry;

FontRegistry::FontRegistry() = default;
FontRegistry::~FontRegistry() = default;

void FontRegistry::Reset() { delete std::exchange(s_registry, nullptr); }

FontRegistry* FontRegistry::Get()
{
    static bool s_isFilling = false; // readers ask for the quality
    if (s_registry || s_isFilling) return s_registry;
    auto candidate = std::unique_ptr<FontRegistry>(new FontRegistry);
    const struct Filling {
        Filling() { s_isFilling = true; }
        ~Filling() { s_isFilling = false; }
    } filling;
    try {
        candidate->Fill();
        s_registry = candidate.release();
    } catch (const ZelError& error) { // the next request tries again
        ZelFont::sSendErrorMessage("ZelFont", &error);
    }
    return s_registry;
}

// --- The scan ---

void FontRegistry::Fill()
{
    keepsTrueTypeRules = ZelGetEnv("ZEL_TTF_R17");
    readsTrueType = !keepsTrueTypeRules || ZelGetEnv("ZEL_UNIX_TTF");
    std::string searchPath = GetVariable("ZelUserSettingPath") + ":" + GetVariable("ZelFontPath");
    constexpr size_t mostRoots = 15;
    constexpr int longestRoot = 1013;
    std::vector<std::string> roots;
    for (const ZelString& root : ZelSplit(searchPath.c_str(), ":")) {
        if (roots.size() == mostRoots) break;
        if (root.GetLengthInChar() > longestRoot) {
            ZelFontResourceError error(FoEnPathTooLong);
            error.SetParameters(1, searchPath.c_str());
            ZelFont::sSendErrorMessage("ZelFont", &error);
        } else if (ZelGetFileInfo(root) == 0) {
            roots.emplace_back(root);
        }
    }
    // The fonts installed with this library come last: without the default stroke font there would be no texts at all.
    const ZelString installed = ZelGetInstalledData("ZelFontPath");
    roots.emplace_back(installed);
    searchPath += ":" + roots.back();

    const std::string fill = GetVariable("ZelTextFill"), wanted = GetVariable("ZelTextQual");
    fillsText = fill != "false" && fill != "FALSE" && fill != "False";
    double value = 0;
    std::from_chars(wanted.data(), wanted.data() + wanted.size(), value);
    if (value > 0 && value < 1) quality = std::max(value, 0.001);

    // Tools that record and replay sessions bring fonts of their own.
    const bool extra = ZelGetEnv("ZEL_TEST_FONT") || ZelGetEnv("ZEL_Test_Font") || ZelRecord::IsRecording();
    Scan(roots, "Stroke", {"font", "FONT"});
    if (readsTrueType)
        for (const char* folder : {"Fonts", "TrueType"}) Scan(roots, folder, {"ttf", "TTF"});
    for (const char* folder : {"Fonts", "TrueType", "OpenType"}) Scan(roots, folder, {"otf", "OTF"});
    if (extra) Scan(roots, "ExtraFiles/OpenType", {"otf", "OTF"});
    const size_t firstCollection = m_records.size();
    Scan(roots, "Fonts", {"ttc", "TTC"});
    if (extra) Scan(roots, "ExtraFiles/TrueTypeCollection", {"ttc", "TTC"});
    for (size_t i = firstCollection, end = m_records.size(); i < end; ++i) {
        const std::string name = m_records[i].name, path = m_records[i].path;
        for (int face = 1, count = ZelGetCollectionFaceCount(path.c_str()); face < count; ++face) {
            m_records.emplace_back(name.substr(0, name.size() - 4) + "_" + std::to_string(face) + ".ttc", path,
                                   ZelTrueTypeKind);
            m_records.back().face = face;
        }
    }
    const auto postScript = {"pfb", "pfa", "ps", "PFB", "PFA", "PS", "cid", "CID"};
    Scan(roots, "PostScript", postScript);
    if (extra) Scan(roots, "ExtraFiles/PostScript", postScript);
    FindCharacterMaps(roots, "PostScript");
    if (extra) FindCharacterMaps(roots, "ExtraFiles/PostScript");

    if (m_records.empty()) ZelThrowFontError(FoInNoFont, searchPath.c_str());
    for (size_t i = 0; i < m_records.size(); ++i) m_records[i].index = int(i);
    ChooseDefaults(searchPath);
}

void FontRegistry::Scan(const std::vector<std::string>& roots, const char* folder,
                        std::initializer_list<const char*> extensions)
{
    const size_t first = m_records.size();
    const auto isKnown = [&](const std::string& name) {
        return std::any_of(m_records.begin() + ptrdiff_t(first), m_records.end(),
                           [&](const FontRecord& record) { return record.name == name; });
    };
    for (const char* extension : extensions) {
        for (const std::string& root : roots) {
            const std::string path = root + "/" + folder;
            for (const std::string& name : ListFiles(path, extension)) {
                const std::string file = path + "/" + name;
                if (isKnown(name) || ZelFileAccess(file.c_str(), 4) != 0) continue;
                m_records.emplace_back(name, file, GetKind(name));
                if (m_records.back().kind != ZelStrokeKind) continue;
                // Every stroke font can also be written slanted, under a name of its own.
                const std::string stem = EndsWith(name, "font") ? name.substr(0, name.size() - 5) : name;
                m_records.emplace_back(stem + "_Italic.font", file, ZelStrokeKind);
            }
        }
    }
}

void FontRegistry::FindCharacterMaps(const std::vector<std::string>& roots, const char* folder)
{
    for (const char* extension : {"cmap", "CMAP"})
        for (const std::string& root : roots) {
            const std::string path = root + "/" + folder;
            for (const std::string& name : ListFiles(path, extension))
                characterMaps.push_back(std::make_unique<ZelCMAP>(path + "/" + name));
        }
}

void FontRegistry::ChooseDefaults(const std::string& searchPath)
{
    if (!Find(requiredFont, false)) ZelThrowFontError(FoInNoDefaultFont, searchPath.c_str(), requiredFont);
    const char* names[] = {"Swiss.pfb", "Swiss.pfb", "Monos.pfb", requiredFont};
    if (const Locale* locale = FindLocale()) std::fill_n(names, 4, locale->font);
    std::string* const defaults[] = {&defaultFont, &variablePitchFont, &fixedPitchFont, &strokeFont};
    for (int i = 0; i < 4; ++i) *defaults[i] = Find(names[i], false) ? names[i] : requiredFont;
}

// --- Fonts ---

FontRecord* FontRegistry::Find(const char* name, bool ignoreCase)
{
    const auto found = std::find_if(m_records.begin(), m_records.end(), [&](const FontRecord& record) {
        return ignoreCase ? ZelEqualsIgnoringCase(record.name, name) : record.name == name;
    });
    return found == m_records.end() ? nullptr : &*found;
}

void FontRegistry::Report(const std::string& font, const ZelError& error)
{
    if (m_reported.insert(font).second) ZelFont::sSendErrorMessage("ZelFont", &error);
}

ZelFont* FontRegistry::Load(FontRecord& record)
{
    if (!record.font) {
        try {
            record.font = ZelMakeFont(record);
        } catch (const ZelError& error) {
            Report(record.path, error);
        }
    }
    return record.font.get();
}

ZelFont* FontRegistry::LoadInstead(const FontRecord& record, const std::string& path)
{
    const auto known = m_replacements.find(path);
    if (known != m_replacements.end()) return known->second.font.get();
    FontRecord replacement(record.name, path, record.kind);
    replacement.index = record.index;
    Load(replacement);
    return m_replacements.emplace(path, std::move(replacement)).first->second.font.get();
}
