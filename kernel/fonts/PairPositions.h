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
    int FindInCoverage(size_t coverage, int glyph) const; // -1: it isn't there

    const FontFile m_table;
};
}
