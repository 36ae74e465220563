#pragma once

#include "kernel/frames/ZelCacheOfDestroyedElements.h"
#include "kernel/frames/ZelVizResourcePool.h"
#include "platform/framework/ZelRef.h"

#include <memory>

class ZelFrameManager;
class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelGraphicWindow;
class ZelRep;
class ZelVisuContextManager;
class ZelVizPrimitive;
class ZelVizPrimitiveSet;
class ZelVizVertexBuffer;
class l_ZelVisFilter;
struct _XtAppStruct; // behind XtAppContext

// The process-wide object through which frames are requested, and through which what they draw is destroyed: while
// frames are in flight, destroyed elements wait in a cache until the last frame that could see them has ended.
class ZelVisualizationScheduler {
public:
    static ZelVisualizationScheduler* GetInstance(); // made on first use
    virtual ~ZelVisualizationScheduler();

    ZelFrameManager* GetFrameManager() const { return m_frameManager.get(); } // null while the scheduler ends
    static ZelVisuContextManager* GetContextManager();                        // made on first use, never null
    ZelVizResourcePool& GetResourcePool() { return m_resourcePool; }

    // --- Frames. Any number of requests before the event loop's next turn give one frame of the window ---
    void DrawRequest(ZelGraphicWindow* window);
    void LockDrawRequest(int lock) { m_drawRequestLock = lock; } // requests are ignored while it isn't 0; not nested
    int IsDrawLocked() const { return m_drawRequestLock; }
    void DoDrawJob(); // a turn of the pending frames now
    void SetAppContext(_XtAppStruct* context);
    void SetNewAlgoOnGW(ZelGraphicWindow* window);

    // Counted by graphic windows; the last one takes the scheduler with it.
    void AddRef() { ++m_references; }
    void Release();

    // Whether shared structures lock themselves: with several processors, but not while a session is recorded or
    // replayed. "MulProcModOff" and "MulProcModOn" in the environment decide otherwise.
    const short multiProcessingMode;

    // Deferred destruction. 1: the object now belongs to the cache and the caller must not touch it again. 0: nothing
    // is deferred, and the caller ends it at once.
    static int DestroyRep(ZelRep* rep);
    static int DestroyGP(ZelGraphicPrimitive* primitive);
    static int DestroyMaterial(ZelGraphicMaterial* material);
    static int DestroyVizPrimitive(ZelVizPrimitive* primitive);
    static int DestroyVertexBuffer(ZelVizVertexBuffer* buffer);
    static int DestroyPrimitiveSet(ZelVizPrimitiveSet* set);
    static int DestroyFilter(l_ZelVisFilter* filter);
    static int DestroyMallocedFloat(float* array);
    static int DestroyNewedFloat(float* array);

    // Frames have started or ended: those in flight share a new cache from now on. Without any, destruction is
    // immediate again.
    void ManageCurrentDestroyedCache();
    // Destruction is deferred from the first lock to the last unlock, with or without frames.
    static void LockCachedDestructions();
    static void UnlockCachedDestructions();

private:
    ZelVisualizationScheduler();
    static int Defer(ZelCacheOfDestroyedElements::Kind kind, void* object, ZelCacheOfDestroyedElements::End end);

    int m_references = 0;
    int m_drawRequestLock = 0;
    std::unique_ptr<ZelFrameManager> m_frameManager;
    ZelVizResourcePool m_resourcePool;
};
