#pragma once

#include "platform/framework/ZelResult.h"

class ZelBaseUnknown;

// Receives a filter's state as nested elements; whoever asks a filter to publish itself supplies one.
class ZelVisPublisher {
public:
    virtual ~ZelVisPublisher() = default;
    virtual HRESULT BeginElement(const char* name) = 0; // negative: the filter stops at once and closes nothing
    virtual void EndElement(const char* name) = 0;      // the name that was opened
    virtual void AddIntAttribute(const char* name, int value) = 0;
    // The bytes are borrowed for the call.
    virtual void AddBytesAttribute(const char* name, const unsigned char* bytes, int count) = 0;
    // May be null; identity only: don't use or keep it.
    virtual void AddObjectAttribute(const char* name, const ZelBaseUnknown* object) = 0;
};
