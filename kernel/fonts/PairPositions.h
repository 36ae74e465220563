#pragma once

#include "kernel/fonts/FontFile.h"

#include <optional>

namespace zel {
// How the positioning table of a TrueType or OpenType font moves neighbouring glyphs, by the script of a text.
class PairPositions {
public:
    explicit PairPositions(FontFile table) : m_table(std::move(table)) {} // of no bytes: the font has none

    // What the features of a script add between two glyphs. Nothing: it has no pairs for the script.
    std::optional<int> GetAdjustment(int left, int right, const char* script) const;

private:
    struct Sum {
        int adjustment = 0;
        int steps = 10000; // that are left: damaged files may share tables without end
    };
    size_t GetOffset(size_t base, size_t field) const { return base + m_table.U16(base + field); }
    size_t FindLanguage(const char* script) const;                      // the default one; 0: there is none
    bool AddLookup(size_t lookup, int left, int right, Sum& sum) const; // true: it has the pair
    std::optional<int> FindPair(size_t table, size_t set, int right) const;
    int FindInCoverage(size_t coverage, int glyph) const;    // -1: it isn't there
    int ReadValue(size_t record, unsigned int format) const; // what it says about the pen: placement and advance

    const FontFile m_table;
};
}
