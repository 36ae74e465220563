#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelUnicodeString;

// Base of the aspects that other modules define; the kernel itself makes and asks none.
class ZelVisAspect : public ZelBaseUnknown {
    ZEL_CLASS(ZelVisAspect, ZelBaseUnknown)
    ZelVisAspect(const ZelUnicodeString&, const ZelUnicodeString&) {}
    ~ZelVisAspect() override = 0;
};
