#pragma once

#include "kernel/interaction/ZelDevice.h"

class ZelSpaceDevice : public ZelDevice { // the 3D mouse
    ZEL_CLASS(ZelSpaceDevice, ZelDevice)
    using ZelDevice::ZelDevice;
};
