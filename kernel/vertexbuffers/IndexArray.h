#pragma once

#include "kernel/vertexbuffers/IndexList.h"

#include <utility>

namespace zel {
// Stored indices of one width and form. A few small ones lie in the object itself, others in an array from operator
// new.
class IndexArray {
public:
    IndexArray() = default;
    IndexArray(const void* indices, unsigned int count, unsigned int width, bool packed); // copied
    IndexArray(const IndexArray& other) : IndexArray(other.GetData(), other.m_count, other.m_width, other.m_packed) {}
    IndexArray(IndexArray&& other) noexcept { Swap(other); }
    IndexArray& operator=(IndexArray other) noexcept
    {
        Swap(other);
        return *this;
    }
    ~IndexArray();
    static IndexArray Adopt(void* intIndices, unsigned int count); // from operator new

    IndexList Get() const { return {GetData(), m_count, m_width, m_packed ? 3u : 1u}; }
    unsigned int GetCount() const { return m_count; }
    unsigned int GetWidth() const { return m_width; }
    bool IsPacked() const { return m_packed; } // vertex numbers instead of float offsets
    bool IsInline() const { return FitsInline(m_count, m_width); }
    unsigned int GetAllocatedSize() const { return IsInline() ? 0 : m_count * ZelIndexSize(m_width); }
    unsigned int GetMax() const; // as stored; 0 without indices

    void* Allocate(unsigned int count, unsigned int width, bool packed); // null, and no indices, when memory is short
    void* GetData() { return const_cast<void*>(std::as_const(*this).GetData()); }
    void Clear() { Allocate(0, m_width, m_packed); }
    bool ConvertTo(unsigned int width); // false: nothing has changed
    bool Unpack();                      // vertex numbers become float offsets, in a wider array when they have to

private:
    static constexpr unsigned int InlineSize = 4;
    static constexpr bool FitsInline(unsigned int count, unsigned int width)
    {
        return width != ZelIntIndices && count <= InlineSize / ZelIndexSize(width);
    }
    const void* GetData() const { return IsInline() ? m_inline : m_array; }
    void Swap(IndexArray& other) noexcept;

    union {
        void* m_array = nullptr;
        unsigned char m_inline[InlineSize];
    };
    unsigned int m_count = 0;
    unsigned char m_width = ZelIntIndices;
    bool m_packed = false;
};
}
