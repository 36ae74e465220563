#pragma once

#include "kernel/interaction/ZelDevice.h"

class ZelMouseDevice : public ZelDevice {
    ZEL_CLASS(ZelMouseDevice, ZelDevice)
    using ZelDevice::ZelDevice;

    static inline unsigned int _sModifier = 0; // ZelDeviceModifiers at the last motion, in whatever window
};
