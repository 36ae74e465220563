#pragma once

#include "platform/framework/ZelResult.h"

// Receives the state of filters as nested elements with attributes. A negative answer of BeginElement ends the report.
class ZelVisPublisher {
public:
    virtual ~ZelVisPublisher() = default;
    virtual HRESULT BeginElement(const char* name) = 0;
    virtual HRESULT EndElement(const char* name) = 0;
    virtual void AddIntAttribute(const char* name, int value) = 0;
    virtual void AddBytesAttribute(const char* name, const unsigned char* bytes, int count) = 0;
    virtual void AddObjectAttribute(const char* name, const void* object) = 0; // known by its address
};
