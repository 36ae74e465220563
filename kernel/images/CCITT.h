#pragma once

#include <cstddef>
#include <vector>

// One line of a bilevel image as alternating white and black runs, white first, in the one-dimensional coding of ITU-T
// T.4: without end marks, so its size stands beside it, and padded to whole bytes. Coded lines come from operator new
// and belong to the caller; null when memory is short.
//
// A bit row holds the first pixel in the highest bit of its first byte; 1 is black.
class CCITT {
public:
    // The size in bytes of the new coded line
    static int encode(unsigned char*& line, const unsigned char* bits, unsigned int width);
    static int encode(unsigned char*& line, const std::vector<unsigned int>& runs);
    static int encode_from_grey(unsigned char*& line, const unsigned char* grey, unsigned int width); // 128 is white

    // Sets the black pixels in a row of zeros.
    static unsigned char* decode(unsigned char* bits, const unsigned char* line, unsigned int size, unsigned int width);
    static std::vector<unsigned int> decode(const unsigned char* line, unsigned int size, unsigned int width);

    static unsigned int find_zero_run(const unsigned char* bits, unsigned int from, unsigned int to);
    static unsigned int find_one_run(const unsigned char* bits, unsigned int from, unsigned int to);

    // Callers put their decoding between these two. The tables are constant, so nothing is left to do.
    static void build_decoding_states() {}
    static void destroy_decoding_states() {}
};

namespace zel {
// Walks the black runs of a coded line. Lines may come from damaged files: runs end at the width, and from the first
// code that makes no sense on the line is white.
class BlackRuns {
public:
    BlackRuns() = default; // an empty line
    BlackRuns(const unsigned char* line, int size, int width)
        : m_line(line), m_bitsEnd(line && size > 0 ? size_t(size) * 8 : 0), m_width(width > 0 ? unsigned(width) : 0)
    {
    }
    bool Next(); // false: the rest is white
    bool HasLine() const { return m_line != nullptr; }
    unsigned int Begin() const { return m_begin; }
    unsigned int End() const { return m_end; } // just behind the run

private:
    template<int Bits, class States> bool ReadRun(const States& states, unsigned int& end);

    const unsigned char* m_line = nullptr;
    size_t m_bit = 0, m_bitsEnd = 0;
    unsigned int m_width = 0, m_begin = 0, m_end = 0;
};
}
