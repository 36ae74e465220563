#pragma once

#include "platform/framework/ZelBaseUnknown.h"

// What an event carries. Event names are the class names of subclasses.
class ZelNotification : public ZelBaseUnknown {
    ZEL_CLASS(ZelNotification, ZelBaseUnknown)
    explicit ZelNotification(int = 0) {} // 0: the sender keeps it; a dispatch never changes or frees it
};
