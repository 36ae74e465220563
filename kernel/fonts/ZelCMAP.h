#pragma once

#include <string>
#include <vector>

namespace zel {
class FontText;
}

// Gives the number that a character has in a collection of characters, by which CID-keyed fonts are sorted.
class ZelCMAP {
public:
    explicit ZelCMAP(std::string path) : m_path(std::move(path)) {}

    // The newest map of a collection, such as "Adobe" and "Japan1"; null when none is installed.
    static ZelCMAP* Find(const std::string& registry, const std::string& ordering);

    bool ConvertCodeToCID(unsigned short code, int& cid); // false: not in the collection

private:
    void ReadHeader();
    void ParseCMAPFile(std::vector<int>& cids, int depth);
    static void ReadMappings(const zel::FontText& text, const char* path, bool ranges, std::vector<int>& cids);

    const std::string m_path;
    std::string m_registry, m_ordering, m_name;
    int m_supplement = -1;
    bool m_hasHeader = false;
    std::vector<int> m_cids; // by code, -1 for none; read when first asked for
};
