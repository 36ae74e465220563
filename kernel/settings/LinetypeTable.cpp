/*
 * Builds a fixed table of 63 line types and hands out or replaces their entries. The data lies in
 * parallel arrays, and line type n is at n - 1 in each of them. The constructor gives every entry
 * a default, then lays six dash masks and eleven font symbols over part of the table. Get falls
 * back to line type 1 for an index outside the table, while Set uses its index unchecked, so its
 * caller must keep to 1 to 63.
 */
#include "kernel/settings/LinetypeTable.h"

#include <algorithm>
#include <cstdlib>

using namespace zel;

LinetypeTable::LinetypeTable()
{
    // All 16 bits set, with ratio 1 and type 1, is an unbroken line, and an entry keeps it until
    // it is overwritten.
    std::fill_n(patterns, count, 0xFFFFu);
    std::fill_n(ratios, count, 1u);
    std::fill_n(types, count, 1u);

    // Only the first segmentCount lengths of a row count; the rest of its six are zero and are not
    // copied.
    static constexpr struct {
        unsigned int pattern, ratio, segmentCount;
        float segments[6];
    } masks[] = {{0x3333, 4, 2, {1, -1}},        {0x7777, 4, 2, {4, -1.5f}},
                 {0x0C3F, 2, 4, {7, -1, 1, -1}}, {0x5757, 8, 6, {7, -1, 1, -1, 1, -1}},
                 {0xCCCC, 1, 2, {0.5f, -0.5f}},  {0x7FFB, 4, 4, {2, -1, 10, -1}}};
    // Starting at 1 leaves line type 1 unbroken. The six masks fill places 1 to 6, line types 2 to
    // 7, so line type 8 also keeps the defaults.
    int place = 1;
    for (const auto& mask : masks) {
        patterns[place] = mask.pattern;
        ratios[place] = mask.ratio;
        segmentCounts[place] = mask.segmentCount;
        std::copy_n(mask.segments, mask.segmentCount, segments[place]);
        ++place;
    }

    // Symbols start at place 8, line type 9, the first one whose segments SetSegments may change.
    place = fixed;
    for (unsigned int symbol : {70u, 71u, 72u, 73u, 74u, 83u, 84u, 212u, 213u, 67u, 66u}) { // of the line-type font
        patterns[place] = symbol;
        types[place] = 2;
        ++place;
    }
    // After eleven symbols place is 8 + 11 = 19, so line types 1 to 19 are offered and 20 to 63
    // stay at 0.
    std::fill_n(visibilities, place, static_cast<unsigned short>(1));
}

void LinetypeTable::Get(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type) const
{
    const int place = index >= 1 && index <= count ? index - 1 : 0;
    *pattern = static_cast<unsigned short>(patterns[place]);
    *ratio = static_cast<unsigned short>(ratios[place]);
    *type = static_cast<unsigned short>(types[place]);
}

void LinetypeTable::Set(int index, unsigned short pattern, unsigned short ratio, unsigned short type)
{
    patterns[index - 1] = pattern;
    ratios[index - 1] = ratio;
    types[index - 1] = type;
}

float* LinetypeTable::CopySegments(int index, unsigned int* segmentCount) const
{
    *segmentCount = index >= 1 && index <= count ? segmentCounts[index - 1] : 0;
    if (*segmentCount == 0) return nullptr;
    // The caller owns this copy and must release it with free(), not delete. If the allocation
    // fails, the count is set to 0 as well, so a null result never comes with a positive count.
    float* copy = static_cast<float*>(std::malloc(*segmentCount * sizeof(float)));
    if (copy)
        std::copy_n(segments[index - 1], *segmentCount, copy);
    else
        *segmentCount = 0;
    return copy;
}

void LinetypeTable::SetSegments(int index, unsigned int segmentCount, const float* lengths)
{
    if (index <= fixed || index > count) return;
    // Longer lists are cut to the row's 20 places: 25 lengths store the first 20. A count of 0
    // clears the segments, and CopySegments then returns null.
    segmentCounts[index - 1] = std::min(segmentCount, unsigned(longest));
    std::copy_n(lengths, segmentCounts[index - 1], segments[index - 1]);
}
