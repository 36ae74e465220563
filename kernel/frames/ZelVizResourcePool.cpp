#include "kernel/frames/ZelVizResourcePool.h"

int ZelVizResourcePool::TryLockResource(const ZelVisualizationResource& resource, void* frameID)
{
    std::scoped_lock lock(m_mutex);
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
    m_anyFreed = true;
    m_freed.notify_all();
}

void ZelVizResourcePool::WaitForAResource()
{
    std::unique_lock lock(m_mutex);
    m_freed.wait(lock, [this] { return m_anyFreed; });
    m_anyFreed = false;
}
