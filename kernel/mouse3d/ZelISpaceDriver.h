#pragma once

#include "platform/framework/ZelBaseUnknown.h"

class ZelGraphicWindow;

// Brings the events of a 3D mouse to one window. Windows take the component "ZelSpaceDriverVR", if some library has it,
// and else "ZelSpaceDriverBase".
inline constexpr IID IID_ZelISpaceDriver = {
    0x1C9A4FCD, 0xE228, 0x4052, {0x83, 0x6F, 0xF0, 0x96, 0x1A, 0x94, 0x4A, 0x8A}};
class ZelISpaceDriver : public ZelBaseUnknown {
    ZEL_INTERFACE(ZelISpaceDriver, IID_ZelISpaceDriver)
    virtual HRESULT RegisterWindow(ZelGraphicWindow* window) = 0;
    virtual HRESULT UnregisterWindow(ZelGraphicWindow* window) = 0;
    virtual HRESULT ForceActiveWindow(int announce) = 0; // the mouse's events come to this application
};
