/*
 * Opens root storages from a file name or from lock bytes. Either way a new StorageTree is first
 * set to reading or writing, and only when that succeeds does a StoredStorage of depth 0 take it
 * over, so a failure leaves the caller with null. Lock bytes of a file go the same way as a file
 * name.
 */
#include "platform/storage/ZelStorage.h"

#include "platform/framework/ZelShortMemory.h"
#include "platform/storage/FileLockBytes.h"
#include "platform/storage/StoredStorage.h"
#include "platform/storage/ZelNames.h"

using namespace zel;

namespace {
HRESULT OpenFile(const std::string& path, unsigned int mode, ZelStorage*& out)
{
    const auto tree = std::make_shared<StorageTree>();
    const HRESULT result = mode == 0 ? tree->ReadFile(path) : tree->WriteFile(path);
    if (result != S_OK) return result;
    const ZelUnicodeString name(path.c_str());
    const auto* units = reinterpret_cast<const char*>(name.ConvertToUCChar());
    // The name is kept as the raw bytes of its units, the form in which StoredStorage::Stat copies
    // it out: 5 units make 10 bytes.
    out = new StoredStorage(tree, StorageTree::rootElement, 0,
                            std::string(units, size_t(name.GetLengthInChar()) * sizeof(unsigned short)));
    return S_OK;
}

HRESULT OpenBytes(ZelILockBytes* bytes, unsigned int mode, ZelStorage*& out)
{
    // A null pointer fails both casts and ends as E_INVALIDARG.
    if (const auto* file = dynamic_cast<FileLockBytes*>(bytes)) return OpenFile(file->Path(), mode, out);

    auto* memory = dynamic_cast<MemoryLockBytes*>(bytes);
    if (!memory) return E_INVALIDARG;
    if (mode != 0 && !memory->IsToBeWritten()) return STG_E_ACCESSDENIED; // the caller's buffer is only read

    const auto tree = std::make_shared<StorageTree>();
    // Reading hands over the block and writing a counted reference, so the tree doesn't depend on
    // how long the caller keeps the lock bytes.
    const HRESULT result = mode == 0 ? tree->ReadMemory(memory->Block(), memory->Size())
                                     : tree->WriteMemory(ZelRef<MemoryLockBytes>::Share(memory));
    if (result != S_OK) return result;
    out = new StoredStorage(tree, StorageTree::rootElement, 0, std::string());
    return S_OK;
}
}

HRESULT ZelStorage::OpenRootStg(const unsigned short* fileName, unsigned int mode, ZelStorage*& out, unsigned int)
{
    out = nullptr;
    if (!fileName || !*fileName) return E_INVALIDARG;
    // The name is converted inside the lambda, so that a shortage of memory there becomes a result
    // too.
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return OpenFile(ZelBytesOfName(fileName), mode, out); });
}

HRESULT ZelStorage::OpenRootStg(ZelILockBytes* bytes, unsigned int mode, ZelStorage*& out, unsigned int)
{
    out = nullptr;
    return ZelFailWhenMemoryIsShort(E_OUTOFMEMORY, [&] { return OpenBytes(bytes, mode, out); });
}
