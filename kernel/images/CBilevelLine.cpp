/*
 * Unpacks a coded line to one bit per pixel, copies stretches of other lines into it at any bit
 * offset, and codes it again. Decode must come first, as it gives m_bits its size.
 */
#include "kernel/images/CBilevelLine.h"

#include "kernel/images/CCITT.h"

#include <algorithm>

void CBilevelLine::Decode(const unsigned char* coded, int size)
{
    m_bits.assign((size_t(m_width) + 7) / 8 + 1, 0);
    CCITT::decode(m_bits.data(), coded, unsigned(size), unsigned(m_width));
}

int CBilevelLine::Encode(unsigned char*& coded) const { return CCITT::encode(coded, m_bits.data(), unsigned(m_width)); }

void CBilevelLine::Insert(int x, const CBilevelLine& source, int sourceX, int count)
{
    while (count > 0) {
        const int offset = x % 8, n = std::min(8 - offset, count);
        // Each round changes pixels of one target byte only. For x = 3 and count = 2, n is 2 and
        // the mask 0xC0 >> 3 = 0x18.
        const int mask = (0xFF00 >> n & 0xFF) >> offset;
        const int window = source.m_bits[sourceX / 8] << 8 | source.m_bits[sourceX / 8 + 1];
        const int bits = (window >> (8 - sourceX % 8) & 0xFF) >> offset;
        unsigned char& target = m_bits[x / 8];
        target = static_cast<unsigned char>((target & ~mask) | (bits & mask));
        x += n;
        sourceX += n;
        count -= n;
    }
}
