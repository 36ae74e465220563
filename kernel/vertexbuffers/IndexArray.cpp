/*
 * Keeps indices either inside the object or in an array from operator new. Count and width alone
 * decide which, so they must change together with the storage. Allocate is where the storage is
 * replaced; copying and widening go through it.
 */
#include "kernel/vertexbuffers/IndexArray.h"

#include "platform/framework/ZelShortMemory.h"

#include <algorithm>
#include <cstring>
#include <new>

using namespace zel;

IndexArray::IndexArray(const void* indices, unsigned int count, unsigned int width, bool packed)
{
    if (void* room = Allocate(indices ? count : 0, width, packed))
        std::memcpy(room, indices, size_t(count) * ZelIndexSize(width));
}

IndexArray::~IndexArray()
{
    if (!IsInline()) ::operator delete(m_array);
}

// The array keeps the default int width, which never fits inline, so the destructor will free what
// was adopted.
IndexArray IndexArray::Adopt(void* intIndices, unsigned int count)
{
    IndexArray array;
    array.m_array = intIndices;
    array.m_count = intIndices ? count : 0;
    return array;
}

void IndexArray::Swap(IndexArray& other) noexcept
{
    std::swap(m_array, other.m_array); // and with it the indices that lie inside
    std::swap(m_count, other.m_count);
    std::swap(m_width, other.m_width);
    std::swap(m_packed, other.m_packed);
}

void* IndexArray::Allocate(unsigned int count, unsigned int width, bool packed)
{
    // This has to come before count and width change, since they tell whether m_array is a pointer
    // at all. Four byte indices or two short ones lie inline; a fifth byte index needs an array.
    if (!IsInline()) ::operator delete(m_array);
    m_array = nullptr;
    if (count > 0 && !FitsInline(count, width)) {
        m_array = ::operator new(size_t(count) * ZelIndexSize(width), std::nothrow);
        if (!m_array) count = 0, ZelTellShortMemory();
    }
    m_count = count;
    m_width = static_cast<unsigned char>(width);
    m_packed = packed;
    return count > 0 ? GetData() : nullptr;
}

unsigned int IndexArray::GetMax() const
{
    unsigned int largest = 0;
    for (unsigned int i = 0; i < m_count; ++i) largest = std::max(largest, ZelLoadIndex(GetData(), i, m_width));
    return largest;
}

bool IndexArray::ConvertTo(unsigned int width)
{
    if (width == m_width) return true;
    IndexArray converted;
    void* const room = converted.Allocate(m_count, width, m_packed);
    if (m_count > 0 && !room) return false;
    // A narrower width keeps only the low bits: 300 stored as a byte becomes 44. Callers compare
    // GetMax first.
    for (unsigned int i = 0; i < m_count; ++i) ZelStoreIndex(room, i, width, ZelLoadIndex(GetData(), i, m_width));
    Swap(converted);
    return true;
}

bool IndexArray::Unpack()
{
    if (!m_packed) return true;
    // A largest vertex number of 80 gives 240 and stays in bytes; 100 gives 300 and needs shorts.
    const unsigned int width = ZelIndexWidthFor(3 * GetMax());
    if (width > m_width && !ConvertTo(width)) return false;
    for (unsigned int i = 0; i < m_count; ++i)
        ZelStoreIndex(GetData(), i, m_width, 3 * ZelLoadIndex(GetData(), i, m_width));
    m_packed = false;
    return true;
}
