#pragma once

#include "kernel/streaming/ZelWqsFormat.h"
#include "platform/framework/ZelBaseUnknown.h"

class ZelListValZelUnicodeString;
class ZelRep;

// A model of an application that builds the rep by which files show it.
inline constexpr IID IID_ZelIWQSModel = {0xc3f9034f, 0x1cf1, 0x4ff3, {0xa3, 0x6d, 0x00, 0xd4, 0x14, 0x95, 0x99, 0x42}};
class ZelIWQSModel : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIWQSModel, IID_ZelIWQSModel)
    virtual ZelRep* BuildWQSRep() = 0;
    virtual int IsFiltered(const ZelListValZelUnicodeString* filters) = 0; // whether those names leave it out
    virtual HRESULT DestroyWQSRep(ZelRep* rep) = 0;                        // one that it built
    virtual HRESULT GetWQSSetting(const ZelWQSSetting* setting) = 0;
};

// What a model does that has no rep for files: models derive from it and replace what they have.
class ZelExtIWQSModel : public ZelBaseUnknown {
    ZEL_CLASS(ZelExtIWQSModel, ZelBaseUnknown)
    ZelRep* BuildWQSRep() { return nullptr; }
    int IsFiltered(const ZelListValZelUnicodeString*) { return 1; }
    HRESULT DestroyWQSRep(ZelRep*) { return S_OK; }
    HRESULT GetWQSSetting(const ZelWQSSetting*) { return S_OK; }
};
