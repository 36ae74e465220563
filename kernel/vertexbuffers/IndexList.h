#pragma once

#include <cstddef>
#include <cstdint>

// Width of stored indices. They are float offsets, vertex number x 3, or vertex numbers in the packed form.
enum ZelIndexWidth : unsigned int { ZelByteIndices = 0, ZelShortIndices = 1, ZelIntIndices = 2 };
constexpr unsigned int ZelIndexSize(unsigned int width) { return 1u << width; }
constexpr unsigned int ZelIndexWidthFor(unsigned int largest)
{
    return largest < 256 ? ZelByteIndices : largest < 65536 ? ZelShortIndices : ZelIntIndices;
}

inline unsigned int ZelLoadIndex(const void* indices, size_t i, unsigned int width)
{
    if (width == ZelByteIndices) return static_cast<const uint8_t*>(indices)[i];
    if (width == ZelShortIndices) return static_cast<const uint16_t*>(indices)[i];
    return static_cast<const uint32_t*>(indices)[i];
}

inline void ZelStoreIndex(void* indices, size_t i, unsigned int width, unsigned int value)
{
    if (width == ZelByteIndices)
        static_cast<uint8_t*>(indices)[i] = uint8_t(value);
    else if (width == ZelShortIndices)
        static_cast<uint16_t*>(indices)[i] = uint16_t(value);
    else
        static_cast<uint32_t*>(indices)[i] = value;
}

namespace zel {
// A view of stored indices, valid until their owner changes. The float offset of a vertex is its index times the
// factor.
struct IndexList {
    const void* indices = nullptr;
    unsigned int count = 0;
    unsigned int width = ZelIntIndices;
    unsigned int factor = 1;

    unsigned int Offset(size_t i) const { return factor * ZelLoadIndex(indices, i, width); }
    unsigned int Vertex(size_t i) const { return Offset(i) / 3; }
};

// Reads indices one by one, whatever their width and form: as vertex numbers, or as float offsets on demand. Reading
// outside answers 0.
class IndicesIterator {
public:
    virtual ~IndicesIterator() = default;
    void SetVerticesIndicesAsPosInArray(int on) { m_asOffsets = on & 1; }
    int AreVerticesIndicesAsPosInArray() const { return m_asOffsets; }
    unsigned int GetNbIndices() const { return m_list.count; }
    unsigned int GetIndex(unsigned int i) const
    {
        if (i >= m_list.count) return 0;
        return m_asOffsets ? m_list.Offset(i) : m_list.Vertex(i);
    }

protected:
    IndexList m_list;
    bool m_asOffsets = false;
};
}
