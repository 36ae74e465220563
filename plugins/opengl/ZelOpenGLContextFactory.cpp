#include "plugins/opengl/ZelOpenGLContextFactory.h"

#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/gpu/ZelVisGPUStorageManager.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "plugins/opengl/OpenGLPrograms.h"
#include "plugins/opengl/ZelOpenGLContext.h"
#include "plugins/opengl/ZelOpenGLDisplay.h"
#include "plugins/opengl/ZelOpenGLTexture.h"

#include <algorithm>

#include <epoxy/gl.h>

namespace {
ZelOpenGLContextFactory::Limits s_limits;

int Ask(GLenum limit)
{
    GLint value = 0;
    glGetIntegerv(limit, &value);
    return value;
}
}

ZelOpenGLContextFactory::ZelOpenGLContextFactory()
{
    ZelVisGPUStorageManager::SetNumberOfMemorySpaceToManage(2); // before the first storage
}

ZelVisuContext* ZelOpenGLContextFactory::NewContext(ZelVisuContext* share, void* display, unsigned long drawable)
{
    if (!display) return new ZelOpenGLContext(share);
    return ZelOpenGLContext::Create(share, display, drawable);
}

ZelVisuContext* ZelOpenGLContextFactory::NewOffScreenContext(ZelVisuContext* share, void* display, short, int, int,
                                                             short)
{
    return ZelOpenGLContext::Create(share, display ? display : GetDisplay(), 0);
}

ZelVisuTexture* ZelOpenGLContextFactory::CreateVisuTexture(int width, int height, ZelTextureFormat format)
{
    return new ZelOpenGLTexture(width, height, format);
}

void ZelOpenGLContextFactory::GetSpecialExtention()
{
    if (!ZelOpenGLContext::GetCurrent()) return;
    GLint viewport[2] = {};
    glGetIntegerv(GL_MAX_VIEWPORT_DIMS, viewport);
    s_limits = {Ask(GL_MAX_TEXTURE_SIZE), std::min(Ask(GL_MAX_RENDERBUFFER_SIZE), Ask(GL_MAX_RECTANGLE_TEXTURE_SIZE)),
                viewport[0], viewport[1]};
    // Depths that GL takes from -1 on have no more digits than that.
    if (!zel::OpenGLPrograms::HasPlainDepths()) ZelGraphicWindow::_depth = std::min(ZelGraphicWindow::_depth, 24);
    _s_pBufferPossible = 1;
    ZelVisuTexture::_s_textureClampAbilityFlag = ZelVisuTexture::_s_depthTextureAbilityFlag =
        ZelVisuTexture::_s_shadowAbilityFlag = ZelVisuTexture::_s_rectangleTextureAbilityFlag = 1;
    constexpr unsigned int countable = 4095; // in bytes with 32 bits
    if (const unsigned int megabytes = ZelOpenGLDisplay::GetVideoMemory())
        HardwareVideoMemorySize = std::min(megabytes, countable) << 20;
}

const ZelOpenGLContextFactory::Limits& ZelOpenGLContextFactory::GetLimits()
{
    ZelVisualizationScheduler::GetContextManager(); // made on first use, and GL is asked then
    return s_limits;
}
