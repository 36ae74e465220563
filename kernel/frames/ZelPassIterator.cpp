#include "kernel/frames/ZelPassIterator.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPass.h"

ZelPassIterator::ZelPassIterator(const list<ZelPass>& passes)
    : m_frameData(ZelRef<ZelFrameData>::Take(new ZelFrameData))
{
    for (int i = 0; passes[i]; ++i) {
        passes[i]->AddRef();
        m_passes.Append(passes[i]);
    }
}

ZelPassIterator::~ZelPassIterator()
{
    for (int i = 0; i < m_passes.Count(); ++i) m_passes[i]->Release();
    m_frameData = {};
    // Last: what the passes and the data still refer to ends with the caches.
    for (int i = 0; i < m_destroyedCaches.Count(); ++i) m_destroyedCaches[i]->Release();
}

void ZelPassIterator::HandleDestroyedCache(ZelCacheOfDestroyedElements* cache)
{
    if (!cache) return;
    cache->AddRef();
    m_destroyedCaches.Append(cache);
}
