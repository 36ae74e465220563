#include "kernel/frames/ZelPassIterator.h"

#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelPass.h"

ZelPassIterator::ZelPassIterator(const list<ZelPass>& passes)
    : m_frameData(ZelRef<ZelFrameData>::Take(new ZelFrameData))
{
    for (int i = 0; passes[i]; ++i) m_passes.push_back(ZelRef<ZelPass>::Share(passes[i]));
}

ZelPassIterator::~ZelPassIterator() = default;

void ZelPassIterator::HandleDestroyedCache(ZelCacheOfDestroyedElements* cache)
{
    if (cache) m_destroyedCaches.push_back(ZelRef<ZelCacheOfDestroyedElements>::Share(cache));
}
