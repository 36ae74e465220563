#pragma once

namespace zel {
// The line types 1 to 63, number n at n - 1: the user's, and those of each display context. Starts with the built-in
// ones.
struct LinetypeTable {
    static constexpr int count = 63, fixed = 8, longest = 20; // the first eight keep their segments
    static constexpr float thicknesses[] = {0.13f, 0.35f, 0.7f, 1.0f,
                                            1.4f,  2.0f,  2.3f, 2.6f}; // of 1 to 8 pixels, in mm

    unsigned int patterns[count], ratios[count], types[count], segmentCounts[count] = {};
    float segments[count][longest] = {};     // dashes, and gaps as negative numbers
    unsigned short visibilities[count] = {}; // 1: offered to the user

    LinetypeTable();
    void Get(int index, unsigned short* pattern, unsigned short* ratio, unsigned short* type) const; // outside: 1
    void Set(int index, unsigned short pattern, unsigned short ratio, unsigned short type);          // 1 to 63
    float* CopySegments(int index, unsigned int* segmentCount) const; // for free(); null when there are none
    void SetSegments(int index, unsigned int segmentCount, const float* lengths); // 9 to 63, at most 20 lengths
};
}
