/*
 * Passes frame requests on to the frame manager and decides when drawn elements may really end.
 * The Destroy calls here go through Defer, which stores the element and its end function in the
 * current cache, or answers 0 when there is none. ManageCurrentDestroyedCache swaps that cache and
 * hands the new one to the frames that aren't waiting. Manual locks keep a cache in place
 * meanwhile. The cache, the lock count and the frames flag are guarded by s_cacheLock.
 */
#include "kernel/frames/ZelVisualizationScheduler.h"

#include "kernel/filters/l_ZelVisFilter.h"
#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelGWFrames.h"
#include "kernel/frames/ZelPassIterator.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/reps/ZelGraphicMaterial.h"
#include "kernel/reps/ZelRep.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"
#include "platform/threads/ZelThreads.h"

#include <cstdlib>
#include <mutex>

namespace {
std::atomic<ZelVisualizationScheduler*> s_instance;

// What is destroyed now, and how often it is locked. Taken out under the lock but released outside: the ends of
// elements destroy others.
constinit ZelMutex s_cacheLock;
// A null reference means that nothing is deferred. Callers hold s_cacheLock, for they get the
// shared reference itself, not a copy.
ZelRef<ZelCacheOfDestroyedElements>& CurrentCache()
{
    static auto* const cache = new ZelRef<ZelCacheOfDestroyedElements>; // elements die until the very end
    return *cache;
}
int s_manualLocks = 0;
bool s_framesInFlight = false; // else the cache goes with the last lock

short DecideMultiProcessingMode()
{
    short mode = ZelThreads::GetProcessorsNumber() > 1 && !ZelRecord::IsRecording();
    if (ZelGetEnv("MulProcModOff")) mode = 0;
    // Looked at last, so it wins when both are set: one processor with both gives 0, 0, then 1.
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

ZelVisualizationScheduler::ZelVisualizationScheduler()
    : multiProcessingMode(DecideMultiProcessingMode()), m_frameManager(new ZelFrameManager)
{
}

ZelVisualizationScheduler::~ZelVisualizationScheduler()
{
    // What ends with the last frames may ask for the scheduler: it gets this one, which takes no requests any more.
    m_frameManager.reset();
    // Without a frame manager no window counts, so the cache is dropped here unless a manual lock
    // holds it.
    ManageCurrentDestroyedCache();
    s_instance = nullptr;
}

void ZelVisualizationScheduler::Release()
{
    if (--m_references == 0) delete this;
}

// --- Frames ---

void ZelVisualizationScheduler::DrawRequest(ZelGraphicWindow* window)
{
    if (!m_drawRequestLock && m_frameManager) m_frameManager->DrawRequest(window);
}
void ZelVisualizationScheduler::DoDrawJob()
{
    if (m_frameManager) m_frameManager->DoDrawJob();
}
void ZelVisualizationScheduler::SetAppContext(_XtAppStruct* context)
{
    if (m_frameManager) m_frameManager->SetAppContext(context);
}
void ZelVisualizationScheduler::SetNewAlgoOnGW(ZelGraphicWindow* window)
{
    if (m_frameManager) m_frameManager->SetNewAlgoOnGW(window);
}

// --- Deferred destruction ---

int ZelVisualizationScheduler::Defer(ZelCacheOfDestroyedElements::Kind kind, void* object,
                                     ZelCacheOfDestroyedElements::End end)
{
    if (!object) return 0;
    // One lock covers the test and the Add, so the cache can't be swapped out between them.
    std::scoped_lock lock(s_cacheLock);
    if (!CurrentCache()) return 0;
    // Without memory to remember it by, the object is lost: better than gone while a frame draws it.
    ZelFailWhenMemoryIsShort(0, [&] { return CurrentCache()->Add(kind, object, end), 1; });
    return 1;
}

int ZelVisualizationScheduler::DestroyRep(ZelRep* rep)
{
    return Defer(ZelCacheOfDestroyedElements::Reps, rep, [](void* object) { static_cast<ZelRep*>(object)->Destroy(); });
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
    // Both sorts of float arrays share one Kind, so the end function alone remembers whether free
    // or delete[] fits.
    return Defer(ZelCacheOfDestroyedElements::FloatArrays, array, std::free);
}

int ZelVisualizationScheduler::DestroyNewedFloat(float* array)
{
    return Defer(ZelCacheOfDestroyedElements::FloatArrays, array,
                 [](void* object) { delete[] static_cast<float*>(object); });
}

void ZelVisualizationScheduler::ManageCurrentDestroyedCache()
{
    static const list<ZelGWFrames> none;
    const list<ZelGWFrames>& windows = m_frameManager ? m_frameManager->GiveAllFrames() : none;
    bool anyFrame = false;
    for (int i = 0; i < windows.Count(); ++i) anyFrame |= windows[i]->GetNbFrames() > 0;

    ZelRef<ZelCacheOfDestroyedElements> old, current;
    {
        // While somebody holds a manual lock the cache stays, and the frames share it.
        std::scoped_lock lock(s_cacheLock);
        // Kept up to date even under a manual lock, for the last unlock reads it to decide whether
        // the cache may go.
        s_framesInFlight = anyFrame;
        // With frames a new cache replaces the old one; without, a null reference does, and Defer
        // then answers 0. When the last frame has ended and no lock is held, old takes the cache
        // and lets go of it as this function returns, outside the lock.
        if (s_manualLocks == 0) {
            if (anyFrame) old = ZelRef<ZelCacheOfDestroyedElements>::Take(new ZelCacheOfDestroyedElements);
            std::swap(CurrentCache(), old);
        }
        // A reference of its own keeps this cache alive through the loop below, even if another
        // thread swaps it out.
        current = CurrentCache();
    }
    for (int i = 0; i < windows.Count(); ++i)
        for (int j = 0; j < windows[i]->GetNbFrames(); ++j) {
            ZelPassIterator& frame = *(*windows[i])[j];
            if (!frame.IsWaiting()) frame.HandleDestroyedCache(current.Get());
        }
}

void ZelVisualizationScheduler::LockCachedDestructions()
{
    std::scoped_lock lock(s_cacheLock);
    if (!CurrentCache()) CurrentCache() = ZelRef<ZelCacheOfDestroyedElements>::Take(new ZelCacheOfDestroyedElements);
    ++s_manualLocks; // behind what may be refused
}

void ZelVisualizationScheduler::UnlockCachedDestructions()
{
    // Declared before the lock, so it is destroyed after the lock is released.
    ZelRef<ZelCacheOfDestroyedElements> ended;
    std::scoped_lock lock(s_cacheLock);
    // After two locks the count goes 2, 1, 0, and only 0 can end the cache. With frames in flight
    // it stays until ManageCurrentDestroyedCache swaps it out. An unlock without a lock changes
    // nothing.
    if (s_manualLocks > 0 && --s_manualLocks == 0 && !s_framesInFlight) std::swap(CurrentCache(), ended);
}
