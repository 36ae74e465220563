#pragma once

#include <vector>

// One decoded line of a bilevel image, to copy pixels from and into.
class CBilevelLine {
public:
    explicit CBilevelLine(int width) : m_width(width) {}
    void Decode(const unsigned char* coded, int size);                      // null: white
    int Encode(unsigned char*& coded) const;                                // the size of the new coded line; see CCITT
    void Insert(int x, const CBilevelLine& source, int sourceX, int count); // pixels that lie within both lines

private:
    int m_width;
    std::vector<unsigned char> m_bits; // and one byte more, so that any 8 bits can be read from two bytes
};
