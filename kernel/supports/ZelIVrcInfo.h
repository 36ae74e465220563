#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// What is known of an immersive display. No component "ZelVrcInfo" comes with this library: others may bring it.
inline constexpr IID IID_ZelIVrcInfo = {0xA312E604, 0x92AE, 0x458C, {0x9C, 0x2B, 0x83, 0x0A, 0xCD, 0x95, 0x51, 0x3E}};
class ZelIVrcInfo : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelIVrcInfo, IID_ZelIVrcInfo)
    static ZelRef<ZelIVrcInfo> Find(); // null: there is none, or it isn't ready

    virtual int IsReady(int) = 0;                    // asked with 0
    virtual HRESULT RequestStereo(int mode) = 0;     // asked with 2
    virtual void GetImmersionIPD(double* value) = 0; // the distance between the user's pupils
};
