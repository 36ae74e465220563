/*
 * Keeps one entry for each held resource, found by kind and object alone.
 */
#include "kernel/frames/ZelVizResourcePool.h"

int ZelVizResourcePool::TryLockResource(const ZelVisualizationResource& resource, void* frameID)
{
    std::scoped_lock lock(m_mutex);
    // If frame A holds a resource as ShareInFrame, A gets 1 again and B gets 0; under NoShare even
    // A gets 0.
    for (const ZelVisualizationResource& held : m_locked)
        if (held == resource) return held.shareMode == ZelVisualizationResource::ShareInFrame && held.owner == frameID;

    m_locked.push_back(resource);
    m_locked.back().owner = frameID;
    return 1;
}

void ZelVizResourcePool::TryUnlockResource(const ZelVisualizationResource& resource)
{
    std::scoped_lock lock(m_mutex);
    std::erase(m_locked, resource);
}
