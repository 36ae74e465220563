#include "kernel/fonts/PairPositions.h"

#include <bit>
#include <cstring>

using namespace zel;

int PairPositions::FindInCoverage(size_t coverage, int glyph) const
{
    const unsigned int format = m_table.U16(coverage);
    if (format != 1 && format != 2) return -1;
    const size_t size = format == 1 ? 2 : 6; // a glyph; or the first, the last and the number of the first
    for (size_t low = 0, high = m_table.U16(coverage + 2); low < high;) {
        const size_t middle = (low + high) / 2, record = coverage + 4 + size * middle;
        const int first = int(m_table.U16(record)), last = format == 1 ? first : int(m_table.U16(record + 2));
        if (glyph < first)
            high = middle;
        else if (glyph > last)
            low = middle + 1;
        else
            return format == 1 ? int(middle) : int(m_table.U16(record + 4)) + glyph - first;
    }
    return -1;
}

std::optional<int> PairPositions::GetAdjustment(int left, int right, const char* script) const
{
    if (m_table.GetSize() == 0) return {};
    const auto offsetAt = [&](size_t base, size_t field) { return base + m_table.U16(base + field); };
    const size_t scripts = offsetAt(0, 4), features = offsetAt(0, 6), lookups = offsetAt(0, 8);
    size_t language = 0;
    for (const char* tag : {script, "DFLT"}) {
        for (unsigned int i = 0, count = m_table.U16(scripts); i < count && !language; ++i) {
            const size_t record = scripts + 2 + 6 * size_t(i);
            if (!m_table.Has(record, 6) || std::memcmp(m_table.At(record), tag, 4) != 0) continue;
            const size_t table = scripts + m_table.U16(record + 4);
            if (m_table.U16(table)) language = offsetAt(table, 0);
        }
    }
    if (!language) return {};

    // Placement and advance are what a record says about the pen.
    const auto readValue = [&](size_t record, unsigned int format) {
        int value = 0;
        for (unsigned int bit = 1; bit <= 4; bit <<= 1)
            if (format & bit) {
                if (bit != 2) value += m_table.S16(record);
                record += 2;
            }
        return value;
    };
    int adjustment = 0, steps = 10000;
    bool foundPair = false;
    for (unsigned int i = 0, count = m_table.U16(language + 4); i < count; ++i) {
        const unsigned int index = m_table.U16(language + 6 + 2 * size_t(i));
        const size_t record = features + 2 + 6 * size_t(index);
        if (index >= m_table.U16(features) || !m_table.Has(record, 6)) continue;
        const auto is = [&](const char* tag) { return std::memcmp(m_table.At(record), tag, 4) == 0; };
        if (!is("halt") && !is("palt") && !is("kern")) continue;
        const size_t feature = features + m_table.U16(record + 4);
        for (unsigned int k = 0, uses = m_table.U16(feature + 2); k < uses; ++k) {
            const unsigned int use = m_table.U16(feature + 4 + 2 * size_t(k));
            if (--steps < 0) return {}; // shared tables of a damaged file
            if (use >= m_table.U16(lookups)) continue;
            const size_t lookup = offsetAt(lookups, 2 + 2 * size_t(use));
            const unsigned int type = m_table.U16(lookup);
            for (unsigned int s = 0, subtables = m_table.U16(lookup + 4); s < subtables; ++s) {
                if (--steps < 0) return {};
                const size_t table = offsetAt(lookup, 6 + 2 * size_t(s));
                const unsigned int format = m_table.U16(table);
                const int covered = type > 2 ? -1 : FindInCoverage(offsetAt(table, 2), left);
                if (covered < 0) continue;
                const unsigned int values = m_table.U16(table + 4);
                const size_t size = 2 * size_t(std::popcount(values));
                if (type == 1) {
                    adjustment += readValue(format == 1 ? table + 6 : table + 8 + size * size_t(covered), values);
                    if (format == 1) break;
                } else if (format == 1 && covered < int(m_table.U16(table + 8))) {
                    const unsigned int seconds = m_table.U16(table + 6);
                    const size_t set = offsetAt(table, 10 + 2 * size_t(covered));
                    const size_t pairSize = 2 + size + 2 * size_t(std::popcount(seconds));
                    for (size_t low = 0, high = m_table.U16(set); low < high;) { // sorted by the second glyph
                        const size_t middle = (low + high) / 2, pair = set + 2 + pairSize * middle;
                        const int second = int(m_table.U16(pair));
                        if (second == right) {
                            adjustment += readValue(pair + 2, values);
                            foundPair = foundPair || is("kern");
                            break;
                        }
                        (second < right ? low : high) = second < right ? middle + 1 : middle;
                    }
                }
            }
        }
    }
    return foundPair ? std::optional(adjustment) : std::nullopt;
}
