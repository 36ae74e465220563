#pragma once

#include "platform/threads/ZelMutex.h"

#include <atomic>
#include <memory>
#include <vector>

class ZelVisuContext;
class ZelVisuContextFactory;
class ZelVisuTexture;
enum ZelTextureFormat : int;

// Which context a thread has current, and how often it asked for it. Only the thread itself writes its record.
struct ZelContextAndThread {
    ZelContextAndThread(unsigned long thread, ZelVisuContext* context) : context(context), thread(thread) {}

    std::atomic<ZelVisuContext*> context;
    int count = 0;
    const unsigned long thread;
};

// The rendering contexts of the process; ZelVisualizationScheduler has the one there is. Contexts are made current and
// released here only. Requests for the context that a thread has already are counted; a request for another one
// switches at once and forgets the first, so nested uses of several contexts ask for the outer one again.
class ZelVisuContextManager {
public:
    ZelVisuContextManager();
    ZelVisuContextManager(const ZelVisuContextManager&) = delete;
    ZelVisuContextManager& operator=(const ZelVisuContextManager&) = delete;
    virtual ~ZelVisuContextManager();
    void Init(); // asks the driver for what it can do

    // --- Contexts belong to their creators, who end them with DestroyContext while the drawable is still there. With
    //     share, what one of them loads serves all. Null: the driver can't ---
    ZelVisuContext* CreateContext(void* display, unsigned long drawable, short share);
    ZelVisuContext* CreateOffScreenContext(void* display, short kind, short share, int width, int height, short flag);
    ZelVisuContext* CreateNullContext();          // releases the thread's context when it is made current
    void DestroyContext(ZelVisuContext* context); // must not be current on another thread
    void CreateCharacterFont(ZelVisuContext* context);
    void DestroyContextSensitiveData(ZelVisuContext* context);

    // --- On the calling thread ---
    void SetCurrentContext(ZelVisuContext* context);
    int UnsetCurrentContext(ZelVisuContext* context); // 1: released, 0: the thread asked for it more often
    virtual void MakeCurrentNull();                   // releases, however often the thread asked
    int IsThereACurrentContext();
    // What the thread has current, or the oldest context when it has none now; null when it never had one.
    ZelVisuContext* GiveExistingContext(unsigned long thread);

    ZelVisuContext* GetSharedContext() const { return m_sharedContext; }
    ZelVisuContext* GetInfoVisuContext() const { return m_infoContext; }
    int SetInfoVisuContext(); // makes it current; 0: there is none
    void UnsetInfoVisuContext();
    void* GetDisplay() const;                                                          // an X display, or null
    ZelVisuTexture* CreateVisuTexture(int width, int height, ZelTextureFormat format); // the factory's

private:
    ZelVisuContext* Register(ZelVisuContext* context);
    ZelVisuContext* GetInitializingContext(ZelVisuContext* context);
    ZelContextAndThread* FindRecord(unsigned long thread);
    int Release(ZelContextAndThread& record);
    void ReportSharedUse(const ZelVisuContext* context);

    std::unique_ptr<ZelVisuContextFactory> m_factory; // the driver's; null when it has none
    ZelMutex m_lock;                                  // of the next two
    std::vector<ZelVisuContext*> m_contexts;          // oldest first
    std::vector<std::unique_ptr<ZelContextAndThread>> m_threads;
    ZelVisuContext* m_sharedContext = nullptr;
    ZelVisuContext* m_pixmapSharedContext = nullptr;
    ZelVisuContext* m_infoContext = nullptr;
    ZelVisuContext* m_nullContext = nullptr;
    const bool m_recording; // or replaying
};
