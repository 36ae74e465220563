#pragma once

#include "kernel/frames/ZelVisualizationScheduler.h"

namespace zel {
// What others destroy while one of these lives ends after it.
struct DeferredDestructions {
    DeferredDestructions() { ZelVisualizationScheduler::LockCachedDestructions(); }
    DeferredDestructions(const DeferredDestructions&) = delete;
    DeferredDestructions& operator=(const DeferredDestructions&) = delete;
    ~DeferredDestructions() { ZelVisualizationScheduler::UnlockCachedDestructions(); }
};
}
