/*
 * Makes the objects that stand for a file or a memory block under a root storage, and copies a
 * memory block out for the caller.
 */
#include "platform/storage/ZelLockBytes.h"

#include "platform/framework/ZelUnicodeString.h"
#include "platform/storage/FileLockBytes.h"
#include "platform/storage/MemoryLockBytes.h"
#include "platform/storage/ZelNames.h"

#include <cstdlib>
#include <cstring>

using namespace zel;

// Both identifiers lead to the same object with one more reference, which the receiver must
// release; others are left to the base.
HRESULT ZelILockBytes2::QueryInterface(const IID& id, void** out)
{
    if (!out) return E_INVALIDARG;
    if (id != IID_ZelILockBytes && id != IID_ZelILockBytes2) return ZelILockBytes::QueryInterface(id, out);
    AddRef();
    *out = static_cast<ZelBaseUnknown*>(this);
    return S_OK;
}

HRESULT ZelCreateFileILockBytes2(const unsigned short* fileName, ZelILockBytes2*& out)
{
    out = nullptr;
    if (!fileName || !*fileName) return E_INVALIDARG;
    out = new FileLockBytes(ZelBytesOfName(fileName));
    return out ? S_OK : E_OUTOFMEMORY;
}

HRESULT ZelCreateMemILockBytes(ZelILockBytes*& out, const void* buffer, uint64_t size, int)
{
    out = nullptr;
    if (!buffer && size > 0) return E_INVALIDARG;
    // The pointer decides, not the size: a buffer with size 0 still makes an object that reads.
    out = buffer ? new MemoryLockBytes(buffer, size) : new MemoryLockBytes;
    return out ? S_OK : E_OUTOFMEMORY;
}

HRESULT ZelGetMemFromILockBytes(ZelILockBytes* bytes, char*& block, uint64_t& size)
{
    block = nullptr;
    size = 0;
    const auto* memory = dynamic_cast<MemoryLockBytes*>(bytes);
    // Size 0 is refused before malloc, which may return null for it and so look like a shortage.
    // The cast gives null for other kinds of lock bytes.
    if (!memory || memory->Size() == 0) return E_FAIL;

    block = static_cast<char*>(std::malloc(memory->Size()));
    if (!block) return E_OUTOFMEMORY;
    size = memory->Size();
    std::memcpy(block, memory->Block().get(), size);
    return S_OK;
}
