// The font files of the process. Internal to the fonts: everybody else asks ZelFont.
#pragma once

#include "kernel/fonts/ZelFont.h"

#include <map>
#include <set>
#include <string>

class ZelCMAP;
namespace zel {
struct OutlineFontHeader;

// One font of a file.
struct FontRecord {
    FontRecord(std::string name, std::string path, ZelFontKind kind);
    FontRecord(FontRecord&&) noexcept;
    ~FontRecord();

    std::string name, path;
    std::string characterSet = "Undef";
    ZelFontKind kind;
    int index = 0;
    int face = 0; // of a collection
    std::unique_ptr<ZelFont> font;
    std::unique_ptr<ZelFont> openTypeFont;     // newer texts read a TrueType font with this one
    std::unique_ptr<OutlineFontHeader> header; // of an outline font, from the first question on
};

class FontRegistry {
public:
    static FontRegistry* Get(); // filled on first use; null when no font can be used. Under ZelFont::Lock

    static void Reset();                        // fonts end with it
    static std::string GetLocaleCharacterSet(); // of the user's language: "Western", "Japanese" ...

    FontRecord* Find(const char* name, bool ignoreCase);                     // the first one
    ZelFont* Load(FontRecord& record);                                       // null: its error was reported
    ZelFont* LoadInstead(const FontRecord& record, const std::string& path); // the same, from another file
    std::vector<FontRecord>& GetRecords() { return m_records; }
    void Report(const std::string& font, const ZelError& error); // once for each: drawings have many texts

    std::string defaultFont, variablePitchFont, fixedPitchFont, strokeFont;
    bool fillsText = true;
    double quality = 0.01; // how far flattened outlines may be off, in cap heights
    bool readsTrueType = true;
    bool keepsTrueTypeRules = false; // of texts of earlier versions, for new ones as well

    std::vector<std::unique_ptr<ZelCMAP>> characterMaps; // for CID-keyed fonts

    ~FontRegistry();

private:
    FontRegistry();
    void Fill();
    void Scan(const std::vector<std::string>& roots, const char* folder, std::initializer_list<const char*> extensions);
    void FindCharacterMaps(const std::vector<std::string>& roots, const char* folder);
    void ChooseDefaults(const std::string& searchPath);

    static FontRegistry* s_registry; // lives until the very end, as texts do
    std::vector<FontRecord> m_records;
    std::map<std::string, FontRecord> m_replacements; // by their paths
    std::set<std::string> m_reported;
};
}
