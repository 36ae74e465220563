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

int PairPositions::ReadValue(size_t record, unsigned int format) const
{
    int value = 0;
    for (unsigned int bit = 1; bit <= 4; bit <<= 1)
        if (format & bit) {
            if (bit != 2) value += m_table.S16(record);
            record += 2;
        }
    return value;
}

std::optional<int> PairPositions::FindPair(size_t table, size_t set, int right) const
{
    const unsigned int values = m_table.U16(table + 4), seconds = m_table.U16(table + 6);
    const size_t size = 2 + 2 * size_t(std::popcount(values) + std::popcount(seconds));
    for (size_t low = 0, high = m_table.U16(set); low < high;) { // sorted by the second glyph
        const size_t middle = (low + high) / 2, pair = set + 2 + size * middle;
        const int second = int(m_table.U16(pair));
        if (second == right) return ReadValue(pair + 2, values);
        (second < right ? low : high) = second < right ? middle + 1 : middle;
    }
    return {};
}

bool PairPositions::AddLookup(size_t lookup, int left, int right, Sum& sum) const
{
    enum Type { SingleGlyphs = 1, Pairs = 2 };
    const unsigned int type = m_table.U16(lookup);
    bool hasPair = false;
    for (unsigned int i = 0, count = m_table.U16(lookup + 4); i < count; ++i) {
        if (--sum.steps < 0) return false;
        const size_t table = GetOffset(lookup, 6 + 2 * size_t(i));
        const unsigned int format = m_table.U16(table);
        const int place = type > Pairs ? -1 : FindInCoverage(GetOffset(table, 2), left);
        if (place < 0) continue;
        if (type == SingleGlyphs) {
            const unsigned int values = m_table.U16(table + 4);
            const size_t size = 2 * size_t(std::popcount(values));
            sum.adjustment += ReadValue(format == 1 ? table + 6 : table + 8 + size * size_t(place), values);
            if (format == 1) break;
        } else if (format == 1 && place < int(m_table.U16(table + 8))) {
            const std::optional<int> pair = FindPair(table, GetOffset(table, 10 + 2 * size_t(place)), right);
            sum.adjustment += pair.value_or(0);
            hasPair = hasPair || pair;
        }
    }
    return hasPair;
}

size_t PairPositions::FindLanguage(const char* script) const
{
    const size_t scripts = GetOffset(0, 4);
    for (const char* tag : {script, "DFLT"})
        for (unsigned int i = 0, count = m_table.U16(scripts); i < count; ++i) {
            const size_t record = scripts + 2 + 6 * size_t(i);
            if (!m_table.Has(record, 6) || std::memcmp(m_table.At(record), tag, 4) != 0) continue;
            const size_t table = scripts + m_table.U16(record + 4);
            if (m_table.U16(table)) return GetOffset(table, 0);
        }
    return 0;
}

std::optional<int> PairPositions::GetAdjustment(int left, int right, const char* script) const
{
    const size_t language = m_table.GetSize() > 0 ? FindLanguage(script) : 0;
    if (!language) return {};
    const size_t features = GetOffset(0, 6), lookups = GetOffset(0, 8);
    Sum sum;
    bool hasPair = false;
    for (unsigned int i = 0, count = m_table.U16(language + 4); i < count; ++i) {
        const unsigned int index = m_table.U16(language + 6 + 2 * size_t(i));
        const size_t record = features + 2 + 6 * size_t(index);
        if (index >= m_table.U16(features) || !m_table.Has(record, 6)) continue;
        const auto is = [&](const char* tag) { return std::memcmp(m_table.At(record), tag, 4) == 0; };
        if (!is("halt") && !is("palt") && !is("kern")) continue;
        const size_t feature = features + m_table.U16(record + 4);
        for (unsigned int k = 0, uses = m_table.U16(feature + 2); k < uses; ++k) {
            const unsigned int use = m_table.U16(feature + 4 + 2 * size_t(k));
            --sum.steps;
            if (use < m_table.U16(lookups) && AddLookup(GetOffset(lookups, 2 + 2 * size_t(use)), left, right, sum))
                hasPair = hasPair || is("kern");
            if (sum.steps < 0) return {};
        }
    }
    return hasPair ? std::optional(sum.adjustment) : std::nullopt;
}
