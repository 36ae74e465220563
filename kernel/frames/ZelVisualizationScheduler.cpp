#include "kernel/frames/ZelVisualizationScheduler.h"

#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/frames/ZelVisuContextManager.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/threads/ZelMutex.h"
#include "platform/threads/ZelThreads.h"

#include <cstdlib>
#include <mutex>

namespace {
std::atomic<ZelVisualizationScheduler*> s_instance;

// What is destroyed now, and how often it is locked. Taken out under the lock but released outside: the ends of
// elements destroy others.
constinit ZelMutex s_cacheLock;
ZelRef<ZelCacheOfDestroyedElements>& CurrentCache()
{
    static auto* const cache = new ZelRef<ZelCacheOfDestroyedElements>; // elements die until the very end
    return *cache;
}
int s_manualLocks = 0;
bool s_madeForLock = false; // else it belongs to frames in flight and outlives the locks

short DecideMultiProcessingMode()
{
    const ZelRecord* record = ZelRecord::GetMain();
    short mode = ZelThreads::GetProcessorsNumber() > 1;
    if (record && (record->IsCapture() || record->IsReplay())) mode = 0;
    if (ZelGetEnv("MulProcModOff")) mode = 0;
    if (ZelGetEnv("MulProcModOn")) mode = 1;
    return mode;
}
}

ZelVisualizationScheduler* ZelVisualizationScheduler::GetInstance()
{
    if (!s_instance) {
        static ZelMutex creation;
        std::scoped_lock lock(creation);
        if (!s_instance) s_instance = new ZelVisualizationScheduler;
    }
    return s_instance;
}

ZelVisuContextManager* ZelVisualizationScheduler::GetContextManager()
{
    static ZelVisuContextManager* const manager = [] {
        auto* const made = new ZelVisuContextManager; // windows may close until the very end
        made->Init();
        return made;
    }();
    return manager;
}

ZelVisualizationScheduler::ZelVisualizationScheduler() : multiProcessingMode(DecideMultiProcessingMode()) {}

ZelVisualizationScheduler::~ZelVisualizationScheduler()
{
    s_instance = nullptr;
    SetCacheOfDestroyedElements(nullptr);
}

void ZelVisualizationScheduler::Release()
{
    if (--m_references == 0) delete this;
}

// --- Deferred destruction ---

int ZelVisualizationScheduler::Defer(ZelCacheOfDestroyedElements::Kind kind, void* object,
                                     ZelCacheOfDestroyedElements::End end)
{
    if (!object) return 0;
    std::scoped_lock lock(s_cacheLock);
    if (!CurrentCache()) return 0;
    CurrentCache()->Add(kind, object, end);
    return 1;
}

int ZelVisualizationScheduler::DestroyMaterial(ZelGraphicMaterial* material)
{
    return Defer(ZelCacheOfDestroyedElements::Materials, material,
                 [](void* object) { static_cast<ZelGraphicMaterial*>(object)->Release(); });
}

int ZelVisualizationScheduler::DestroyFilter(l_ZelVisFilter* filter)
{
    return Defer(ZelCacheOfDestroyedElements::Filters, filter,
                 [](void* object) { delete static_cast<l_ZelVisFilter*>(object); });
}

int ZelVisualizationScheduler::DestroyMallocedFloat(float* array)
{
    return Defer(ZelCacheOfDestroyedElements::FloatArrays, array, std::free);
}

int ZelVisualizationScheduler::DestroyNewedFloat(float* array)
{
    return Defer(ZelCacheOfDestroyedElements::FloatArrays, array,
                 [](void* object) { delete[] static_cast<float*>(object); });
}

void ZelVisualizationScheduler::SetCacheOfDestroyedElements(ZelCacheOfDestroyedElements* cache)
{
    auto next = ZelRef<ZelCacheOfDestroyedElements>::Share(cache);
    std::scoped_lock lock(s_cacheLock);
    if (s_manualLocks == 0) std::swap(CurrentCache(), next);
}

void ZelVisualizationScheduler::LockCachedDestructions()
{
    std::scoped_lock lock(s_cacheLock);
    if (s_manualLocks++ > 0) return;
    s_madeForLock = !CurrentCache();
    if (s_madeForLock) CurrentCache() = ZelRef<ZelCacheOfDestroyedElements>::Take(new ZelCacheOfDestroyedElements);
}

void ZelVisualizationScheduler::UnlockCachedDestructions()
{
    ZelRef<ZelCacheOfDestroyedElements> ended;
    std::scoped_lock lock(s_cacheLock);
    if (s_manualLocks > 0 && --s_manualLocks == 0 && s_madeForLock) std::swap(CurrentCache(), ended);
}
