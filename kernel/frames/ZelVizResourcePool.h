#pragma once

#include "kernel/frames/ZelVisualizationResource.h"

#include <mutex>
#include <vector>

// Who holds which resource. Every operation may be called from any thread.
class ZelVizResourcePool {
public:
    // 0: held by somebody else, or not shared. The share mode of the first holder counts until the unlock.
    int TryLockResource(const ZelVisualizationResource& resource, void* frameID);
    void TryUnlockResource(const ZelVisualizationResource& resource); // whoever holds it, however often

private:
    std::mutex m_mutex;
    std::vector<ZelVisualizationResource> m_locked;
};
