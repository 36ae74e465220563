#include "tests/plugins/opengl/OffScreen.h"

#include <epoxy/glx.h>
#include <stdexcept>

namespace {
// Stays open for the process, as an application's does: the GL driver isn't made to be unloaded.
Display* GetDisplay()
{
    static Display* const display = XOpenDisplay(nullptr);
    return display;
}
}

struct OffScreen::Context {
    Display* display = GetDisplay();
    GLXContext context = nullptr;
    GLXPbuffer drawable = 0;

    Context()
    {
        if (!display) throw std::runtime_error("no display");
        const int wanted[] = {GLX_DRAWABLE_TYPE, GLX_PBUFFER_BIT, GLX_RED_SIZE, 8, None};
        int count = 0;
        GLXFBConfig* configurations = glXChooseFBConfig(display, DefaultScreen(display), wanted, &count);
        if (!count) throw std::runtime_error("no frame buffer configuration");
        const int version[] = {GLX_CONTEXT_MAJOR_VERSION_ARB,
                               3,
                               GLX_CONTEXT_MINOR_VERSION_ARB,
                               3,
                               GLX_CONTEXT_PROFILE_MASK_ARB,
                               GLX_CONTEXT_COMPATIBILITY_PROFILE_BIT_ARB,
                               None};
        const int size[] = {GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, None};
        context = glXCreateContextAttribsARB(display, configurations[0], nullptr, True, version);
        drawable = glXCreatePbuffer(display, configurations[0], size);
        XFree(configurations);
        glXMakeContextCurrent(display, drawable, drawable, context);
    }
    ~Context()
    {
        glXMakeContextCurrent(display, None, None, nullptr);
        glXDestroyContext(display, context);
        glXDestroyPbuffer(display, drawable);
    }
};

OffScreen::OffScreen(int width, int height) : m_width(width), m_height(height), m_context(std::make_unique<Context>())
{
    glGenFramebuffers(1, &m_frameBuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, m_frameBuffer);
    glGenRenderbuffers(2, m_buffers);
    glBindRenderbuffer(GL_RENDERBUFFER, m_buffers[0]);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, m_buffers[0]);
    glBindRenderbuffer(GL_RENDERBUFFER, m_buffers[1]);
    glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, width, height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, m_buffers[1]);
    glViewport(0, 0, width, height);
    Clear();
}

OffScreen::~OffScreen()
{
    glDeleteFramebuffers(1, &m_frameBuffer);
    glDeleteRenderbuffers(2, m_buffers);
}
