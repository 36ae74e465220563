#pragma once

class ZelUnicodeString;

// Remembers, for each thread, why the last image operation failed.
class ZelStatCleaner {
public:
    void SetError(const char* key) const;         // a key of the catalogue "ZelPixelImageErrorCatalog"
    const ZelUnicodeString* GetLastError() const; // its message, once; then empty. Valid until the thread's next call
};
