#pragma once

#include "kernel/interaction/ZelManipulator.h"
#include "kernel/viewpoints/ZelViewpoint.h"

// A manipulator that turns input into a position in the scene of a viewpoint.
class ZelIndicator : public ZelManipulator {
    ZEL_CLASS(ZelIndicator, ZelManipulator)
    ZelIndicator(ZelCommand* father, const ZelString& name, ZelViewpoint& viewpoint)
        : ZelManipulator(father, name, nullptr), _viewpoint(ZelRef<ZelViewpoint>::Share(&viewpoint))
    {
    }

protected:
    const ZelRef<ZelViewpoint> _viewpoint;
};
