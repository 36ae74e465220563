#pragma once

#include "platform/framework/ZelNotification.h"

// What a 3D mouse has done.
struct ZelTypeSpaceEvent_s {
    enum Type : int { Nothing = 0, Motion = 1, Button = 2 };
    int type = Nothing;
    double matrix[16] = {}; // of a motion, row by row: the axes, then the translation
    int button = 0;
    int pressed = 0; // else released
};

class ZelSpaceNotification : public ZelNotification {
    ZEL_CLASS(ZelSpaceNotification, ZelNotification)
    ZelTypeSpaceEvent_s _event;
};
