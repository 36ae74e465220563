// Libraries that are loaded by name. They stay loaded; one that isn't there is remembered, so asking again is cheap.
// Never ask while holding a lock: static objects of the loaded library take the registries' locks.
#pragma once

class ZelString;

// The entry's address; without an entry, non-null when the library is loaded. Names come as "libX", "X" or "libX.so".
void* ZelGetEntryPoint(const char* library, const char* entry = nullptr, void* = nullptr, int = 1, int = 1, int = 0);
inline void* ZelGetFunctionAddress(const char* library, const char* entry, void* = nullptr, int = 1, int = 1, int = 0)
{
    return ZelGetEntryPoint(library, entry);
}

// The library that implements a protocol for a class: 0, or -1 for none.
int ZelSysGetLibNameFromCtlg(const char* className, const char* protocol, ZelString& library);

const ZelString& ZelGetLibraryFolder(); // where this library itself lies
// Below it: the data of this version, and once installed the libraries that it loads. Others may stand beside it.
ZelString ZelGetOwnFolder();
