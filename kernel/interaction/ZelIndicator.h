#pragma once

#include "kernel/interaction/ZelManipulator.h"

// A manipulator that turns input into a position in the scene; a view can have one of its own.
class ZelIndicator : public ZelManipulator {
    ZEL_CLASS(ZelIndicator, ZelManipulator)
    using ZelManipulator::ZelManipulator;
};
