#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

// Ground, background and lights around the scene as frames draw them.
class l_ZelVisInfiniteEnvironment : public ZelVizBaseIUnknown {
    ZEL_CLASS(l_ZelVisInfiniteEnvironment, ZelVizBaseIUnknown)
};
