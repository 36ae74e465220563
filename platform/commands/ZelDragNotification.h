#pragma once

#include "platform/framework/ZelNotification.h"

// What a drag-and-drop service hands to mouse devices and on to manipulators, unread.
class ZelDragNotification : public ZelNotification {
    ZEL_CLASS(ZelDragNotification, ZelNotification)
    ZelDragNotification(int xPixel, int yPixel) : ZelNotification(0), x(xPixel), y(yPixel) {}
    int x, y; // pointer position in window pixels
};
