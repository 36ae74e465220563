#pragma once

#include "platform/framework/ZelNotification.h"

// What happened, and when: base of all input notifications.
class ZelTimeStampedEvent : public ZelNotification {
    ZEL_CLASS(ZelTimeStampedEvent, ZelNotification)
    unsigned int _time = 0; // milliseconds; of the X server when the user did something
};
