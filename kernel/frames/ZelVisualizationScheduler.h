#pragma once

#include "kernel/frames/ZelCacheOfDestroyedElements.h"
#include "kernel/frames/ZelVizResourcePool.h"
#include "platform/framework/ZelRef.h"

class ZelGraphicMaterial;
class ZelGraphicPrimitive;
class ZelVisuContextManager;
class ZelVizPrimitive;
class ZelVizPrimitiveSet;
class ZelVizVertexBuffer;
class l_ZelVisFilter;

// The process-wide object through which frames are requested, and through which what they draw is destroyed: while
// frames are in flight, destroyed elements wait in a cache until the last frame that could see them has ended.
class ZelVisualizationScheduler {
public:
    static ZelVisualizationScheduler* GetInstance(); // made on first use
    virtual ~ZelVisualizationScheduler();

    static ZelVisuContextManager* GetContextManager(); // made on first use, never null
    ZelVizResourcePool& GetResourcePool() { return m_resourcePool; }

    // Counted by graphic windows; the last one takes the scheduler with it.
    void AddRef() { ++m_references; }
    void Release();

    // Whether shared structures lock themselves: with several processors, but not while a session is recorded or
    // replayed. "MulProcModOff" and "MulProcModOn" in the environment decide otherwise.
    const short multiProcessingMode;

    // Deferred destruction. 1: the object now belongs to the cache and the caller must not touch it again. 0: nothing
    // is deferred, and the caller ends it at once.
    static int DestroyGP(ZelGraphicPrimitive* primitive);
    static int DestroyMaterial(ZelGraphicMaterial* material);
    static int DestroyVizPrimitive(ZelVizPrimitive* primitive);
    static int DestroyVertexBuffer(ZelVizVertexBuffer* buffer);
    static int DestroyPrimitiveSet(ZelVizPrimitiveSet* set);
    static int DestroyFilter(l_ZelVisFilter* filter);
    static int DestroyMallocedFloat(float* array);
    static int DestroyNewedFloat(float* array);

    // The cache for what is destroyed from now on, or null. While somebody holds a manual lock the current one stays.
    void SetCacheOfDestroyedElements(ZelCacheOfDestroyedElements* cache);
    // Destruction is deferred from the first lock to the last unlock, with or without frames.
    static void LockCachedDestructions();
    static void UnlockCachedDestructions();

private:
    ZelVisualizationScheduler();
    static int Defer(ZelCacheOfDestroyedElements::Kind kind, void* object, ZelCacheOfDestroyedElements::End end);

    int m_references = 0;
    ZelVizResourcePool m_resourcePool;
};
