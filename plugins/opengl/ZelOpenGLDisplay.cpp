#include "plugins/opengl/ZelOpenGLDisplay.h"

#include "kernel/gpu/ZelVisuContextFactory.h"
#include "plugins/opengl/ZelXAnswers.h"

#include <cstdio>
#include <mutex>
#include <string>
#include <utility>

#include <epoxy/glx.h>

namespace {
struct Connection {
    Display* display = nullptr;
    ZelXAnswers* answers = nullptr;
    GLXFBConfig configuration = nullptr;
    VisualID visual = 0;
    GLXContext root = nullptr; // never current: the objects of all contexts live as long as it does
};
std::mutex s_opening;
Connection* s_connection; // stays to the end of the process

template<class Request> auto UnlessRefused(const Connection& connection, Request&& request)
{
    const int before = connection.answers->CountRefusals();
    const auto made = request();
    return connection.answers->CountRefusals() == before ? made : decltype(request()){};
}

bool IsAlive() { return s_connection && !s_connection->answers->IsLost(); }

GLXContext NewContext(const Connection& connection)
{
    const int attributes[] = {GLX_CONTEXT_MAJOR_VERSION_ARB,
                              3,
                              GLX_CONTEXT_MINOR_VERSION_ARB,
                              3,
                              GLX_CONTEXT_PROFILE_MASK_ARB,
                              GLX_CONTEXT_COMPATIBILITY_PROFILE_BIT_ARB,
                              None};
    return UnlessRefused(connection, [&] {
        return glXCreateContextAttribsARB(connection.display, connection.configuration, connection.root, True,
                                          attributes);
    });
}

bool ChooseConfiguration(Connection& connection)
{
    const int screen = DefaultScreen(connection.display);
    const int attributes[] = {GLX_X_RENDERABLE,
                              True,
                              GLX_DRAWABLE_TYPE,
                              GLX_WINDOW_BIT | GLX_PBUFFER_BIT,
                              GLX_X_VISUAL_TYPE,
                              GLX_TRUE_COLOR,
                              GLX_DOUBLEBUFFER,
                              True,
                              GLX_RED_SIZE,
                              8,
                              GLX_GREEN_SIZE,
                              8,
                              GLX_BLUE_SIZE,
                              8,
                              None};
    int count = 0;
    GLXFBConfig* const found = glXChooseFBConfig(connection.display, screen, attributes, &count);
    for (int i = 0; i < count && !connection.configuration; ++i) {
        XVisualInfo* const visual = glXGetVisualFromFBConfig(connection.display, found[i]);
        if (visual && visual->depth == 24) { // deeper ones are see-through where windows are composed
            connection.configuration = found[i];
            connection.visual = visual->visualid;
        }
        if (visual) XFree(visual);
    }
    if (found) XFree(found);
    return connection.configuration != nullptr;
}

Connection* Open(const char* name)
{
    Connection connection;
    connection.display = XOpenDisplay(name);
    if (!connection.display) return nullptr;
    connection.answers = new ZelXAnswers(connection.display);
    int errorBase, eventBase;
    const char* cause = nullptr;
    if (!glXQueryExtension(connection.display, &errorBase, &eventBase))
        cause = "the X server has no GLX";
    else if (!ChooseConfiguration(connection))
        cause = "GLX offers no visual of 24 bits a pixel with two buffers";
    else if (!(connection.root = NewContext(connection)))
        cause = "the X server refuses a context of OpenGL 3.3 with the older functions";
    if (!cause) return new Connection(connection);

    static bool s_hasTold = false; // each window tries again
    if (!std::exchange(s_hasTold, true))
        std::fprintf(stderr, "Nothing can be drawn on %s: %s\n", DisplayString(connection.display), cause);
    XCloseDisplay(connection.display);
    delete connection.answers;
    return nullptr;
}

// ":0" and ":0.1" are one server.
std::string ServerOf(Display* display)
{
    const std::string name = DisplayString(display);
    const size_t colon = name.rfind(':');
    return name.substr(0, name.find('.', colon == std::string::npos ? 0 : colon));
}

// The connection that serves the given display, or null.
Connection* Serving(void* display)
{
    std::scoped_lock lock(s_opening);
    if (!display) display = s_VizDisplay;
    if (!s_connection) s_connection = Open(display ? DisplayString(static_cast<Display*>(display)) : nullptr);
    if (!IsAlive()) return nullptr;
    if (!display) return s_connection;
    return ServerOf(static_cast<Display*>(display)) == ServerOf(s_connection->display) ? s_connection : nullptr;
}

bool TellsOfRenderer()
{
    return epoxy_has_glx_extension(s_connection->display, DefaultScreen(s_connection->display),
                                   "GLX_MESA_query_renderer");
}
}

namespace ZelOpenGLDisplay {
bool IsUsable(void* display)
{
    if (!Serving(display)) return false;
    if (display) XSync(static_cast<Display*>(display), False); // its windows must exist before another one uses them
    return true;
}

void* CreateContext() { return IsAlive() ? NewContext(*s_connection) : nullptr; }

void DestroyContext(void* context)
{
    if (!IsAlive()) return;
    glXDestroyContext(s_connection->display, static_cast<GLXContext>(context));
    XSync(s_connection->display, False); // before the window goes, which another connection ends
}

unsigned long CreatePixelBuffer()
{
    const int attributes[] = {GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, None};
    if (!IsAlive()) return 0;
    return UnlessRefused(*s_connection, [&] {
        return glXCreatePbuffer(s_connection->display, s_connection->configuration, attributes);
    });
}

void DestroyPixelBuffer(unsigned long buffer)
{
    if (IsAlive()) glXDestroyPbuffer(s_connection->display, buffer);
}

bool MakeCurrent(void* context, unsigned long drawable)
{
    return IsAlive() && glXMakeCurrent(s_connection->display, drawable, static_cast<GLXContext>(context));
}

void MakeNoneCurrent()
{
    if (IsAlive()) glXMakeCurrent(s_connection->display, None, nullptr);
}

void Swap(unsigned long window)
{
    if (!IsAlive()) return;
    glXSwapBuffers(s_connection->display, window);
    XSync(s_connection->display, False); // other connections see it from now on
}

bool IsDrawnInSoftware()
{
    unsigned int isCard = 1;
    return IsAlive() && TellsOfRenderer() &&
           glXQueryCurrentRendererIntegerMESA(GLX_RENDERER_ACCELERATED_MESA, &isCard) && !isCard;
}

unsigned int GetVideoMemory()
{
    if (!IsAlive() || IsDrawnInSoftware()) return 0;
    unsigned int megabytes = 0;
    GLint kilobytes = 0;
    if (TellsOfRenderer())
        glXQueryCurrentRendererIntegerMESA(GLX_RENDERER_VIDEO_MEMORY_MESA, &megabytes);
    else if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, &kilobytes);
    return megabytes + unsigned(kilobytes) / 1024;
}

void* FindVisual(void* display)
{
    const Connection* const connection = Serving(display);
    if (!connection) return nullptr;
    XVisualInfo wanted{};
    wanted.visualid = connection->visual;
    int count = 0;
    return XGetVisualInfo(display ? static_cast<Display*>(display) : connection->display, VisualIDMask, &wanted,
                          &count);
}

bool IsStereo(void* display, void* visualInfo)
{
    int stereo = 0;
    return display && visualInfo && Serving(display) &&
           glXGetConfig(static_cast<Display*>(display), static_cast<XVisualInfo*>(visualInfo), GLX_STEREO, &stereo) ==
               0 &&
           stereo;
}
}
