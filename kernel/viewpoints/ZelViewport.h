#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// The visible region of a viewpoint. Whoever needs one of the past keeps a clone.
class ZelViewport : public ZelBaseUnknown {
    ZEL_CLASS(ZelViewport, ZelBaseUnknown)
    virtual ZelViewport* Clone() const = 0;        // with one reference for the caller
    ZelViewport* Clone(ZelViewport** target) const // in place of what the target points to, if anything
    {
        ZelViewport* const copy = Clone();
        if (*target) (*target)->Release();
        return *target = copy;
    }
};
