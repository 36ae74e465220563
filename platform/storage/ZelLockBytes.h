#pragma once

#include "platform/framework/ZelBaseUnknown.h"

struct tagSTATSTG { // describes an element; whoever asked for the name ends it with delete[]
    unsigned short* name = nullptr;
    int type = 0; // 1 storage, 2 stream
    uint64_t size = 0;
};

inline constexpr IID IID_ZelILockBytes = ZelNameId("ZelILockBytes"), IID_ZelILockBytes2 = ZelNameId("ZelILockBytes2");

// What lies under a root storage: a file or a memory block.
class ZelILockBytes : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelILockBytes, IID_ZelILockBytes)
};

// The same as plain bytes. One object with one count stands behind both interfaces.
class ZelILockBytes2 : public ZelILockBytes {
    ZEL_INTERFACE(ZelILockBytes2, IID_ZelILockBytes2)
    using ZelILockBytes::QueryInterface;
    HRESULT QueryInterface(const IID& id, void** out) override; // itself for both identifiers

    virtual HRESULT Open(int = 0, int = 1, int = 0, int = 0) = 0; // for reading; again while open: from the start
    virtual HRESULT Close(int = 0) = 0;
    virtual HRESULT Stat(tagSTATSTG& record, int flag = 1) = 0;                                // size only
    virtual HRESULT ReadAt(uint64_t offset, void* buffer, uint64_t count, uint64_t& done) = 0; // fails unless all came
};

HRESULT ZelCreateFileILockBytes2(const unsigned short* fileName, ZelILockBytes2*& out); // creates no file by itself

// (null, 0): to be written. Otherwise reads the caller's buffer, which must outlive the lock bytes and their storages.
HRESULT ZelCreateMemILockBytes(ZelILockBytes*& out, const void* buffer, uint64_t size, int = 0);

// What was written, after the root's Commit; the caller ends the block with free.
HRESULT ZelGetMemFromILockBytes(ZelILockBytes* bytes, char*& block, uint64_t& size);
