#include "kernel/fonts/ZelCMAP.h"

#include "kernel/fonts/FontFile.h"
#include "kernel/fonts/FontRegistry.h"
#include "kernel/fonts/FontText.h"
#include "kernel/fonts/ZelFontResourceError.h"

#include <algorithm>
#include <charconv>

using namespace zel;

namespace {
constexpr int codeCount = 0x10000;

FontText ReadFile(const std::string& path)
{
    const FontFile file(path);
    return FontText(std::string(reinterpret_cast<const char*>(file.At(0)), file.GetSize()));
}

// Upright maps of Unicode texts are the ones that texts need.
bool IsForTexts(const std::string& name)
{
    return name.size() > 2 && name.compare(0, 3, "Uni") == 0 && name.compare(name.size() - 2, 2, "-H") == 0;
}
}

ZelCMAP* ZelCMAP::Find(const std::string& registry, const std::string& ordering)
{
    ZelCMAP* best = nullptr;
    FontRegistry* const fonts = FontRegistry::Get();
    if (!fonts) return nullptr;
    for (const auto& map : fonts->characterMaps) {
        map->ReadHeader();
        if (map->m_registry != registry || map->m_ordering != ordering) continue;
        const auto rank = [](const ZelCMAP& m) { return std::make_pair(m.m_supplement, IsForTexts(m.m_name)); };
        if (!best || rank(*map) > rank(*best)) best = map.get();
    }
    return best;
}

void ZelCMAP::ReadHeader()
{
    if (m_hasHeader) return;
    try {
        const FontText text = ReadFile(m_path);
        m_registry = FontText::GetParenthesis(text.Find("/Registry").value_or(""));
        m_ordering = FontText::GetParenthesis(text.Find("/Ordering").value_or(""));
        m_supplement = text.GetInteger("/Supplement", 0);
        std::string_view name = text.Find("/CMapName").value_or("");
        name = FontText::ReadWord(name);
        m_name = name.substr(std::min<size_t>(name.size(), 1));
    } catch (const ZelError& error) {
        ZelFont::sSendErrorMessage("ZelFont", &error);
    }
    m_hasHeader = true; // unless memory was short
}

bool ZelCMAP::ConvertCodeToCID(unsigned short code, int& cid)
{
    if (m_cids.empty()) {
        std::vector<int> cids(codeCount, -1);
        try {
            ParseCMAPFile(cids, 0);
        } catch (const ZelError& error) { // what was read so far holds
            ZelFont::sSendErrorMessage("ZelFont", &error);
        }
        m_cids = std::move(cids);
    }
    if (m_cids[code] < 0) return false;
    cid = m_cids[code];
    return true;
}

// The first mapping of a code counts: those of this file, then those of the map that it is based on.
void ZelCMAP::ParseCMAPFile(std::vector<int>& cids, int depth)
{
    const FontText text = ReadFile(m_path);
    ReadMappings(text, m_path.c_str(), true, cids);
    ReadMappings(text, m_path.c_str(), false, cids);

    std::string_view lines = text.GetText(), line;
    while (FontText::ReadLine(lines, line)) {
        const std::string_view name = FontText::ReadWord(line);
        if (FontText::ReadWord(line) != "usecmap") continue;
        constexpr int deepest = 8;
        for (const auto& map : FontRegistry::Get()->characterMaps) {
            map->ReadHeader();
            if (name.substr(1) == map->m_name && depth < deepest) return map->ParseCMAPFile(cids, depth + 1);
        }
        ZelThrowFontError(FoImbeddedNotFound, std::string(name.substr(1)).c_str());
    }
}

// <8140> <817e> 633
// <8180> 696
void ZelCMAP::ReadMappings(const FontText& text, const char* path, bool ranges, std::vector<int>& cids)
{
    const std::string_view begin = ranges ? "begincidrange" : "begincidchar",
                           end = ranges ? "endcidrange" : "endcidchar";
    std::string_view lines = text.GetText(), line;
    bool isInside = false;
    for (int number = 1; FontText::ReadLine(lines, line); ++number) {
        if (line.find(begin) != std::string_view::npos) {
            isInside = true;
            continue;
        }
        if (line.find(end) != std::string_view::npos) isInside = false;
        if (!isInside) continue;
        const auto readCode = [&] {
            const size_t open = line.find('<'), close = line.find('>');
            unsigned int code = 0;
            if (open == std::string_view::npos || close == std::string_view::npos || close < open + 2 ||
                std::from_chars(&line[open + 1], &line[close], code, 16).ptr != &line[close])
                ZelThrowFontError(FoSxCMAPCode, path, nullptr, number);
            line.remove_prefix(close + 1);
            return code;
        };
        const unsigned int first = readCode(), last = ranges ? readCode() : first;
        int cid = FontText::ToInteger(FontText::ReadWord(line), -1);
        if (last >= codeCount || cid < 0 || cid >= codeCount) continue; // characters outside the basic plane
        // A range is a rectangle of first and second bytes.
        for (unsigned int high = first >> 8; high <= last >> 8; ++high)
            for (unsigned int low = first & 0xFF; low <= (last & 0xFF); ++low, ++cid)
                if (int& place = cids[high << 8 | low]; place < 0) place = cid;
    }
}
