#pragma once

#include "platform/framework/ZelResult.h"

namespace zel {
// The unit tangents that a primitive keeps for its points. The block comes from ZelVizArrayPool and goes back there
// with the size of its encoding.
class TangentBlock {
public:
    enum Encoding : unsigned int { // bytes a point
        Floats = 12,
        Shorts = 6, // of 1/32767
        Polar = 5   // two words for each point, then one byte for each
    };
    explicit TangentBlock(Encoding encoding) : m_encoding(encoding) {}
    TangentBlock(const TangentBlock& other);
    TangentBlock& operator=(const TangentBlock&) = delete;
    ~TangentBlock() { Take(nullptr, 0); }

    void Take(void* block, unsigned int count); // which becomes its own
    // Into the caller's array, or a new one from new[] when allocate isn't 0. Floats are answered where they lie, which
    // isn't the caller's. E_FAIL when there are none for this number of points.
    HRESULT Get(float*& tangents, unsigned int& count, unsigned int& allocated, int allocate, unsigned int points,
                int renormalise = 1) const;
    HRESULT Get(double*& tangents, unsigned int& count, unsigned int& allocated, int allocate,
                unsigned int points) const; // polar codes only

private:
    void* m_block = nullptr;
    unsigned int m_count = 0;
    const Encoding m_encoding;
};
}
