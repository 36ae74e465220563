#pragma once

#include "platform/framework/ZelBaseUnknown.h"

inline constexpr IID IID_ZelISearchObject = ZelNameId("ZelISearchObject");

// Objects that hold others, as paths do, and find one of them that answers an interface.
class ZelISearchObject : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelISearchObject, IID_ZelISearchObject)
    virtual HRESULT Search(const GUID& iid, void** out) = 0; // E_NOINTERFACE: none does
};
