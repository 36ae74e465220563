// Single reps in storages of their own, with what other modules keep beside them.
//
// Exact geometry needs the library for it, so choose ZelUVRTessellated where that may be missing. A file is replaced
// only when everything has been written.
#pragma once

#include "kernel/streaming/ZelVizUVRStreamOptions.h"

class ZelILockBytes2;

// S_FALSE: parts without a form in files were left out. The block is the caller's, for free().
HRESULT ZelWriteUVR(ZelRep& rep, const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options);
HRESULT ZelWriteUVR(ZelRep& rep, char*& block, unsigned int& size, ZelVizUVRStreamOptions& options);
HRESULT ZelWriteUVR(ZelRep& rep, ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options);
// Only the data of other modules, which belong to the model.
HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options);
HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, char*& block, unsigned int& size, ZelVizUVRStreamOptions& options);
HRESULT ZelWriteUVRNoGeometry(ZelBaseUnknown* model, ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options);

// S_FALSE, as usual: no data of other modules. The rep is the caller's, and stays as it was when there is none. The
// options become those of the file.
HRESULT ZelReadUVR(const ZelUnicodeString& fileName, ZelVizUVRStreamOptions& options, ZelRep*& rep);
HRESULT ZelReadUVR(const char* block, unsigned int size, ZelVizUVRStreamOptions& options, ZelRep*& rep);
HRESULT ZelReadUVR(ZelILockBytes2* bytes, ZelVizUVRStreamOptions& options, ZelRep*& rep);
HRESULT ZelReadUVR(const ZelUnicodeString& fileName, ZelRep*& rep);
HRESULT ZelReadUVR(const char* block, unsigned int size, ZelRep*& rep);
HRESULT ZelReadUVR(ZelILockBytes2* bytes, ZelRep*& rep);
