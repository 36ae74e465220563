/*
 * Hands out parts of a shared memory block by copying, and lets another block take its place.
 */
#include "platform/storage/MemoryLockBytes.h"

#include <cstring>

using namespace zel;

void MemoryLockBytes::SetBlock(std::shared_ptr<const char> block, uint64_t size)
{
    m_block = std::move(block);
    m_size = size;
}

HRESULT MemoryLockBytes::Stat(tagSTATSTG& record, int)
{
    record = {};
    record.size = m_size;
    return S_OK;
}

HRESULT MemoryLockBytes::ReadAt(uint64_t offset, void* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    // Subtracting avoids an overflow of offset + count: with size 20 and offset 10, any count
    // above 10 fails.
    if (offset > m_size || count > m_size - offset || (count > 0 && !buffer)) return E_FAIL;
    if (count > 0) std::memcpy(buffer, m_block.get() + offset, count);
    done = count;
    return S_OK;
}
