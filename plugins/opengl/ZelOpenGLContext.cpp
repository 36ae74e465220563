#include "plugins/opengl/ZelOpenGLContext.h"

#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/gpu/ZelVisTexturesStorageManager.h"
#include "platform/memory/ZelMemory.h"
#include "platform/threads/ZelThreads.h"
#include "plugins/opengl/OpenGLCanvas.h"
#include "plugins/opengl/OpenGLDrawing.h"
#include "plugins/opengl/ZelOpenGLDisplay.h"
#include "plugins/opengl/ZelOpenGLGeometry.h"
#include "plugins/opengl/ZelOpenGLStateMachine.h"

#include <mutex>
#include <utility>
#include <vector>

#include <epoxy/gl.h>

using namespace zel;

namespace {
std::atomic<int> s_lastId{0};
thread_local ZelOpenGLContext* s_current;

// Textures whose images died while no context was current.
std::mutex s_texturesLock;
std::vector<GLuint>& DeadTextures()
{
    static auto* const textures = new std::vector<GLuint>; // images die until the very end
    return *textures;
}

void DeleteDeadTextures()
{
    std::scoped_lock lock(s_texturesLock);
    std::vector<GLuint>& textures = DeadTextures();
    if (!textures.empty()) glDeleteTextures(GLsizei(textures.size()), textures.data());
    textures.clear();
}
}

ZelOpenGLContext* ZelOpenGLContext::Create(ZelVisuContext* share, void* device, unsigned long drawable)
{
    if (!ZelOpenGLDisplay::IsUsable(device)) return nullptr;
    [[maybe_unused]] static const bool keepsMemory = (ZelKeepFreedMemory(), true);
    void* const glContext = ZelOpenGLDisplay::CreateContext();
    if (!glContext) return nullptr;
    auto* const context = new ZelOpenGLContext(share, glContext);
    context->SetDevice(device);
    if (drawable) ZelOpenGLDisplay::WatchWindow(drawable);
    context->m_isOnWindow = drawable != 0;
    // GLX gives out a window's buffers once, but the context that all share was made for the first window, too.
    auto* const first = static_cast<ZelOpenGLContext*>(share);
    if (first && first->m_isOnWindow && first->GetDrawable() == drawable) {
        context->m_surface = std::exchange(first->m_surface, ZelOpenGLDisplay::CreateSurface(0));
        first->m_isOnWindow = false;
    } else {
        context->m_surface = ZelOpenGLDisplay::CreateSurface(drawable);
    }
    context->SetDrawable(drawable ? drawable : context->m_surface);
    if (context->m_surface) return context;
    delete context;
    return nullptr;
}

ZelOpenGLContext::ZelOpenGLContext(ZelVisuContext* share) : ZelVisuContext(share) {}

ZelOpenGLContext::ZelOpenGLContext(ZelVisuContext* share, void* glContext)
    : ZelVisuContext(share), m_glContext(glContext), m_states(new ZelOpenGLStateMachine(*this))
{
    m_contextId = ++s_lastId;
    m_stateMachine.reset(m_states);
    m_gpuStorageManager = std::make_unique<ZelVisGPUStorageManager>(this);
    m_texturesStorageManager = std::make_unique<ZelVisTexturesStorageManager>(this);
}

ZelOpenGLContext::~ZelOpenGLContext()
{
    if (s_current == this) Leave();
    if (m_surface) ZelOpenGLDisplay::DestroySurface(m_surface, m_isOnWindow);
    if (m_glContext) ZelOpenGLDisplay::DestroyContext(m_glContext);
}

// --- Current or not ---

ZelOpenGLContext* ZelOpenGLContext::GetCurrent() { return s_current; }

void ZelOpenGLContext::Leave()
{
    if (s_current) s_current->m_thread = 0;
    s_current = nullptr;
    ZelOpenGLDisplay::MakeNoneCurrent();
}

void ZelOpenGLContext::MakeCurrent()
{
    if (s_current == this) return;
    if (s_current) s_current->FlushDrawing();
    Leave();
    unsigned long nobody = 0;
    if (!m_glContext || !m_thread.compare_exchange_strong(nobody, ZelThreads::GetCurrentThreadId())) return;
    if (!ZelOpenGLDisplay::MakeCurrent(m_glContext, m_surface)) {
        m_thread = 0;
        return;
    }
    s_current = this;
    if (!std::exchange(m_hasBegun, true)) m_states->UseFrameDepths(false);
    DeleteDeadTextures();
}

// --- What lives in it ---

OpenGLDrawing& ZelOpenGLContext::GetDrawing()
{
    if (!m_drawing) m_drawing = std::make_unique<OpenGLDrawing>();
    return *m_drawing;
}

OpenGLCanvas& ZelOpenGLContext::GetCanvas()
{
    if (!m_canvas) m_canvas = std::make_unique<OpenGLCanvas>(*this);
    return *m_canvas;
}

void ZelOpenGLContext::FlushDrawing()
{
    if (m_drawing) m_drawing->Flush();
    ZelOpenGLGeometry::Get().Send();
}

// Glyphs are made by the drawing that first needs them: there is nothing to prepare, for this context or others.
void ZelOpenGLContext::CreateCharacterFont() { m_characterFont = this; }

void ZelOpenGLContext::DestroyContextSensitiveData()
{
    if (m_gpuStorageManager) m_gpuStorageManager->DestroyAllStorages();
    if (m_texturesStorageManager) m_texturesStorageManager->DestroyAllStorages();
    // Vertex arrays and frame buffers aren't shared: only here do their names mean them.
    if (s_current != this) return;
    m_drawing.reset();
    m_canvas.reset();
}

void ZelOpenGLContext::DeleteTexture(unsigned int texture)
{
    if (!texture) return;
    if (s_current) {
        s_current->FlushDrawing();
        glDeleteTextures(1, &texture);
        return;
    }
    std::scoped_lock lock(s_texturesLock);
    DeadTextures().push_back(texture);
}
