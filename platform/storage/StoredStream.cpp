/*
 * Gives each opener of a stream a position of its own over bytes shared with the others. Reads and
 * writes go to the ChunkedBytes at that position and move it by the count done. A shortage of
 * memory during a change or the final flush is also reported to the shared bytes by Spoil.
 */
#include "platform/storage/StoredStream.h"

#include "platform/framework/ZelShortMemory.h"
#include "platform/storage/ChunkedBytes.h"

using namespace zel;

HRESULT StoredStream::Read(void* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    if (!buffer && count > 0) return E_INVALIDARG;
    const HRESULT result = ZelFailWhenMemoryIsShort(
        E_OUTOFMEMORY, [&] { return m_bytes->ReadAt(m_position, static_cast<char*>(buffer), count, done); });
    // Moves by what was done, even after a failure: 4 of 10 bytes read at 100 lead to 104.
    m_position += done;
    return result;
}

HRESULT StoredStream::Write(const void* buffer, uint64_t count, uint64_t& done)
{
    done = 0;
    if (!buffer && count > 0) return E_INVALIDARG;
    const HRESULT result = ZelFailWhenMemoryIsShort(
        E_OUTOFMEMORY, [&] { return m_bytes->WriteAt(m_position, static_cast<const char*>(buffer), count, done); });
    m_position += done;
    return result == E_OUTOFMEMORY ? m_bytes->Spoil(result) : result;
}

HRESULT StoredStream::Seek(int64_t offset, int origin, uint64_t* newPosition)
{
    const uint64_t bases[] = {0, m_position, m_bytes->Size()};
    int64_t target = 0;
    // The range test must come first, as it guards the index. With 50 bytes, origin 2 and offset
    // -10 give 40; offset -60 gives -10, which is refused and leaves the position.
    const bool isPlace =
        origin >= 0 && origin <= 2 && !__builtin_add_overflow(int64_t(bases[origin]), offset, &target) && target >= 0;
    if (isPlace) m_position = uint64_t(target); // may lie behind the end: a write there extends
    if (newPosition) *newPosition = m_position;
    return isPlace ? S_OK : E_INVALIDARG;
}

HRESULT StoredStream::SetSize(uint64_t size)
{
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return m_bytes->Resize(size); });
    return result == E_OUTOFMEMORY ? m_bytes->Spoil(result) : result;
}

HRESULT StoredStream::Stat(tagSTATSTG& record, int)
{
    record = {};
    record.type = 2;
    record.size = m_bytes->Size();
    return S_OK;
}

HRESULT StoredStream::Close()
{
    const HRESULT result = ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return m_bytes->Flush(); });
    if (result == E_OUTOFMEMORY) m_bytes->Spoil(result);
    // The object ends even when the flush failed, so the caller must not close it again.
    delete this;
    return result;
}
