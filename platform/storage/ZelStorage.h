#pragma once

#include "platform/storage/ZelLockBytes.h"

#include <string_view>

inline constexpr HRESULT STG_E_ACCESSDENIED = HRESULT(0x80030005), STG_E_UNIMPLEMENTEDFUNCTION = HRESULT(0x800300FE);
inline constexpr HRESULT ZelStorageMissing = HRESULT(0x80030F01); // there is no such file
inline constexpr HRESULT ZelStorageForeign = HRESULT(0x80030F02); // the bytes are no sound storage

// A sequence of bytes inside a storage, of any length.
class ZelStream {
public:
    virtual ~ZelStream() = default;                                         // by Close only
    virtual HRESULT Read(void* buffer, uint64_t count, uint64_t& done) = 0; // a short count is no failure
    virtual HRESULT Write(const void* buffer, uint64_t count,
                          uint64_t& done) = 0; // overwrites, extends; fails unless all went
    virtual HRESULT Seek(int64_t offset, int origin = 0, uint64_t* newPosition = nullptr) = 0; // origin 0: the start
    virtual HRESULT SetSize(uint64_t size) = 0;
    virtual HRESULT SetType(int, int) { return S_OK; }
    virtual HRESULT Stat(tagSTATSTG& record, int flag = 1) = 0; // flag 1: size, no name
    virtual HRESULT Close() = 0; // ends the object; the first failure of any write, or S_OK
};

// A tree of named storages and streams in one file or memory block. Names are compared exactly. A root storage and
// everything opened below it work on one thread at a time.
class ZelStorage {
public:
    virtual ~ZelStorage() = default; // by Close only

    // Mode 0 reads; any other mode starts an empty storage that replaces the target when the root is committed.
    static HRESULT OpenRootStg(const unsigned short* fileName, unsigned int mode, ZelStorage*& out, unsigned int flags);
    static HRESULT OpenRootStg(ZelILockBytes* bytes, unsigned int mode, ZelStorage*& out, unsigned int flags);

    // Mode 0 opens an existing element, 1 creates it; creating an existing one empties a stream and opens a storage.
    virtual HRESULT OpenStorage(const unsigned short* name, int mode, ZelStorage*& out) = 0;
    virtual HRESULT OpenStream(const unsigned short* name, int mode, ZelStream*& out) = 0;

    virtual int EnumElements(tagSTATSTG& record,
                             int first) = 0; // 1 starts, 0 goes on; answers 0 while it delivers one, below 0 for damage
    virtual HRESULT Stat(tagSTATSTG& record, int flag = 0) = 0; // flag 0: with the storage's name
    virtual HRESULT Commit() = 0;       // of the root: the target is replaced now, or stays whole
    virtual HRESULT Close(int = 0) = 0; // ends the object; what wasn't committed is lost
};

namespace zel {
struct StorageCloser { // for std::unique_ptr
    template<class Opened> void operator()(Opened* opened) const { opened->Close(); }
};
}

bool ZelIsStartOfStorage(std::string_view start); // of a file; 16 bytes tell
