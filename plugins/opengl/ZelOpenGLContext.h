#pragma once

#include "kernel/gpu/ZelVisuContext.h"

#include <atomic>
#include <memory>

class ZelOpenGLStateMachine;
namespace zel {
class OpenGLCanvas;
class OpenGLDrawing;
}

// A GL context, on a window or on a pixel buffer of one pixel: supports draw into pictures of their own. All contexts
// share textures, buffers and programs. One without device stands for "none": making it current releases the thread's.
class ZelOpenGLContext final : public ZelVisuContext {
public:
    // Null when the server refuses. Without drawable: on a pixel buffer.
    static ZelOpenGLContext* Create(ZelVisuContext* share, void* device, unsigned long drawable);
    explicit ZelOpenGLContext(ZelVisuContext* share); // none
    ~ZelOpenGLContext() override;

    void MakeCurrent() override; // nothing is current when another thread has it
    void CreateCharacterFont() override;
    void DestroyContextSensitiveData() override;
    ZelVisGPUStorageManager* GetGPUStorageManager() override { return m_gpuStorageManager.get(); }
    ZelVisTexturesStorageManager* GetTexturesStorageManager() override { return m_texturesStorageManager.get(); }

    static ZelOpenGLContext* GetCurrent(); // of the calling thread, or null
    ZelOpenGLStateMachine& GetStates() { return *m_states; }

    // What the drawing render borrows, and what it draws into. Made at the first call, with this context current.
    zel::OpenGLDrawing& GetDrawing();
    zel::OpenGLCanvas& GetCanvas();
    zel::OpenGLCanvas* FindCanvas() const { return m_canvas.get(); } // null: not made yet
    void FlushDrawing();                                             // before anything that isn't drawn through it

    // Deleted at once, or with the next context that becomes current on any thread.
    static void DeleteTexture(unsigned int texture);

private:
    ZelOpenGLContext(ZelVisuContext* share, void* glContext);
    void Leave();

    void* const m_glContext = nullptr;
    unsigned long m_surface = 0; // may have the window's own id: remote desktops answer so
    bool m_hasBegun = false;     // to be current
    bool m_isOnWindow = false;
    ZelOpenGLStateMachine* m_states = nullptr; // the base's
    std::unique_ptr<zel::OpenGLDrawing> m_drawing;
    std::unique_ptr<zel::OpenGLCanvas> m_canvas;
    std::atomic<unsigned long> m_thread{0}; // that has it current; 0: none
};
