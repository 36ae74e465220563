#pragma once

#include <memory>

class ZelVisGPUStorageManager;
class ZelVisTexturesStorageManager;
class ZelVisuStateMachine;

// A rendering context of the graphics driver, which derives the real ones from it. It is made current and released
// through ZelVisuContextManager only.
class ZelVisuContext {
public:
    explicit ZelVisuContext(ZelVisuContext* sharedContext); // whose objects this one uses too, or null
    ZelVisuContext(const ZelVisuContext&) = delete;
    ZelVisuContext& operator=(const ZelVisuContext&) = delete;
    virtual ~ZelVisuContext();

    // --- What the driver does ---
    virtual void MakeCurrent() = 0; // without a drawable: releases the thread's context
    // Both with this context current, or one that shares with it
    virtual void CreateCharacterFont() = 0;
    virtual void DestroyContextSensitiveData() = 0;
    // What its vertices and texture images occupy on the graphics card
    virtual ZelVisGPUStorageManager* GetGPUStorageManager() { return nullptr; }
    virtual ZelVisTexturesStorageManager* GetTexturesStorageManager() { return nullptr; }

    virtual void FlushStateMachine(); // applies what was set while the context wasn't current
    ZelVisuStateMachine* GetVisuStateMachine() const { return m_stateMachine.get(); } // may be null

    int GetContextId() const { return m_contextId; } // -1: not to be handed out
    ZelVisuContext* GetSharedContext() const { return m_sharedContext; }
    int HasSharedcontext() const { return m_sharedContext != nullptr; }
    void* GetCharacterFont() const;              // the shared context's when it has none of its own
    void* GetDevice() const { return m_device; } // an X display
    void SetDevice(void* display) { m_device = display; }
    unsigned long GetDrawable() const { return m_drawable; }
    void SetDrawable(unsigned long drawable) { m_drawable = drawable; }

protected:
    // The driver's constructor sets these.
    int m_contextId = -1;
    void* m_characterFont = nullptr; // the driver's own
    std::unique_ptr<ZelVisuStateMachine> m_stateMachine;
    std::unique_ptr<ZelVisGPUStorageManager> m_gpuStorageManager;
    std::unique_ptr<ZelVisTexturesStorageManager> m_texturesStorageManager;

private:
    ZelVisuContext* m_sharedContext;
    void* m_device = nullptr;
    unsigned long m_drawable = 0;
};
