#include "plugins/opengl/ZelOpenGLDisplay.h"

#include "kernel/gpu/ZelVisuContextFactory.h"
#include "plugins/opengl/XAnswers.h"

#include <cstdio>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include <epoxy/glx.h>

using namespace zel;

namespace {
struct Connection {
    Display* display = nullptr;
    int screen = 0; // visuals, and contexts that share their objects, belong to one
    XAnswers* answers = nullptr;
    GLXFBConfig configuration = nullptr;
    VisualID visual = 0;
    GLXContext root = nullptr; // never current: the objects of all contexts live as long as it does
    bool isUsed = false;       // there was another context
};
std::mutex s_opening;
Connection* s_connection; // once it is used it stays to the end of the process

template<class Request> auto UnlessRefused(const Connection& connection, Request&& request)
{
    const int before = connection.answers->CountRefusals();
    const auto made = request();
    return connection.answers->CountRefusals() == before ? made : decltype(request()){};
}

bool IsAlive() { return s_connection && !s_connection->answers->IsLost(); }

// Remote desktops may have a GLX of old, without versions of GL and pixel buffers. Mesa draws in this process and needs
// neither.
bool DrawsWithOldServer(const Connection& connection)
{
    int major = 0, minor = 0;
    unsigned int version[2]{};
    return glXQueryVersion(connection.display, &major, &minor) && 10 * major + minor < 13 &&
           epoxy_has_glx_extension(connection.display, connection.screen, "GLX_MESA_query_renderer") &&
           glXQueryRendererIntegerMESA(connection.display, connection.screen, 0,
                                       GLX_RENDERER_OPENGL_COMPATIBILITY_PROFILE_VERSION_MESA, version) &&
           10 * version[0] + version[1] >= 33;
}

GLXContext NewContext(const Connection& connection)
{
    if (DrawsWithOldServer(connection))
        return glXCreateNewContext(connection.display, connection.configuration, GLX_RGBA_TYPE, connection.root, True);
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

// One that serves both eyes on its own, where the screen can do that. Remote ones may have no more than 16 bits.
bool ChooseConfiguration(Connection& connection, bool isStereo)
{
    const int attributes[] = {GLX_X_RENDERABLE,
                              True,
                              GLX_DRAWABLE_TYPE,
                              GLX_WINDOW_BIT | GLX_PBUFFER_BIT,
                              GLX_X_VISUAL_TYPE,
                              GLX_TRUE_COLOR,
                              GLX_DOUBLEBUFFER,
                              True,
                              GLX_STEREO,
                              isStereo,
                              GLX_RED_SIZE,
                              5,
                              GLX_GREEN_SIZE,
                              5,
                              GLX_BLUE_SIZE,
                              5,
                              None};
    int count = 0;
    GLXFBConfig* const found = glXChooseFBConfig(connection.display, connection.screen, attributes, &count);
    // Others may be see-through where windows are composed.
    for (const int depth : {24, DefaultDepth(connection.display, connection.screen)})
        for (int i = 0; i < count && !connection.configuration; ++i) {
            XVisualInfo* const visual = glXGetVisualFromFBConfig(connection.display, found[i]);
            if (visual && visual->depth == depth) {
                connection.configuration = found[i];
                connection.visual = visual->visualid;
            }
            if (visual) XFree(visual);
        }
    if (found) XFree(found);
    return connection.configuration != nullptr;
}

void TellOnce(const std::string& server, const char* cause) // each window tries again
{
    static std::string s_told;
    if (const std::string text = server + ": " + cause; std::exchange(s_told, text) != text)
        std::fprintf(stderr, "Nothing can be drawn on %s\n", text.c_str());
}

struct Place { // of windows
    std::string server;
    int screen;
};

// ":0" and ":0.1" are one server.
std::string ServerOf(Display* display)
{
    const std::string name = DisplayString(display);
    const size_t colon = name.rfind(':');
    return name.substr(0, name.find('.', colon == std::string::npos ? 0 : colon));
}

Connection* Open(const std::optional<Place>& place) // else where DISPLAY says
{
    Connection connection;
    connection.display = XOpenDisplay(place ? place->server.c_str() : nullptr);
    if (!connection.display) {
        TellOnce(XDisplayName(place ? place->server.c_str() : nullptr), "no X server answers");
        return nullptr;
    }
    connection.screen = place ? place->screen : DefaultScreen(connection.display);
    connection.answers = new XAnswers(connection.display);
    int errorBase, eventBase;
    const char* cause = nullptr;
    if (!glXQueryExtension(connection.display, &errorBase, &eventBase))
        cause = "the X server has no GLX";
    else if (!ChooseConfiguration(connection, true) && !ChooseConfiguration(connection, false))
        cause = "GLX offers no visual with two buffers that is as deep as the screen";
    else if (!(connection.root = NewContext(connection)))
        cause = "the X server refuses a context of OpenGL 3.3 with the older functions";
    if (!cause) return new Connection(connection);

    TellOnce(DisplayString(connection.display), cause);
    XCloseDisplay(connection.display);
    delete connection.answers;
    return nullptr;
}

// The connection that serves a place, or null. As long as nothing was drawn, it follows the application there.
Connection* Serving(const std::optional<Place>& place)
{
    std::scoped_lock lock(s_opening);
    const auto isElsewhere = [&] {
        return place && (place->server != ServerOf(s_connection->display) || place->screen != s_connection->screen);
    };
    if (IsAlive() && !s_connection->isUsed && isElsewhere()) {
        const Connection before = *std::exchange(s_connection, nullptr);
        glXDestroyContext(before.display, before.root);
        XCloseDisplay(before.display);
        delete before.answers;
    }
    if (!s_connection) s_connection = Open(place);
    if (!IsAlive()) return nullptr;
    if (!isElsewhere()) return s_connection;
    TellOnce(place->server + '.' + std::to_string(place->screen),
             "the program has begun on another screen, which s_VizDisplay chooses");
    return nullptr;
}

// Of the default screen; null: that of the application's dialogs.
Connection* Serving(void* display)
{
    if (!display) display = s_VizDisplay;
    if (!display) return Serving(std::nullopt);
    auto* const known = static_cast<Display*>(display);
    {
        std::scoped_lock lock(s_opening);
        if (IsAlive() && ServerOf(known) == ServerOf(s_connection->display)) return s_connection;
    }
    return Serving(Place{ServerOf(known), DefaultScreen(known)});
}

bool TellsOfRenderer()
{
    return epoxy_has_glx_extension(s_connection->display, s_connection->screen, "GLX_MESA_query_renderer");
}

// Swaps wait for the screen. Mesa's wait together, but those of other drivers one after the other.
bool ChoosesWaits()
{
    return !TellsOfRenderer() &&
           epoxy_has_glx_extension(s_connection->display, s_connection->screen, "GLX_EXT_swap_control");
}

// How many of the screen's pictures a swap waits for. Users and remote desktops may have switched that off.
int GetInterval(GLXDrawable surface)
{
    unsigned int interval = 1;
    glXQueryDrawable(s_connection->display, surface, GLX_SWAP_INTERVAL_EXT, &interval);
    return int(interval);
}

// Windows that are drawn in turns wait once a round. A single one is left as its driver has it.
void ChooseWait(GLXDrawable surface)
{
    static std::mutex s_swapping;
    static std::set<GLXDrawable> s_round; // have swapped since one has waited, which is among them
    std::scoped_lock lock(s_swapping);
    const bool isOnceMore = !s_round.insert(surface).second;
    if (s_round.size() == 1) return;
    static const int usual = GetInterval(surface);
    glXSwapIntervalEXT(s_connection->display, surface, isOnceMore ? usual : 0);
    if (isOnceMore) s_round = {surface};
}
}

namespace ZelOpenGLDisplay {
bool IsUsable(void* display)
{
    if (!Serving(display)) return false;
    if (display) XSync(static_cast<Display*>(display), False); // its windows must exist before another one uses them
    return true;
}

bool ServeScreen(void* display, int screen)
{
    return display && Serving(Place{ServerOf(static_cast<Display*>(display)), screen});
}

void* CreateContext()
{
    if (!IsAlive()) return nullptr;
    s_connection->isUsed = true;
    return NewContext(*s_connection);
}

void DestroyContext(void* context)
{
    if (!IsAlive()) return;
    glXDestroyContext(s_connection->display, static_cast<GLXContext>(context));
    XSync(s_connection->display, False); // before the window goes, which another connection ends
}

// Drivers forget the buffers of a plain X window, and its last swaps, whenever its context is left.
unsigned long CreateSurface(unsigned long window)
{
    const int attributes[] = {GLX_PBUFFER_WIDTH, 1, GLX_PBUFFER_HEIGHT, 1, None};
    if (!IsAlive()) return 0;
    if (!window && DrawsWithOldServer(*s_connection)) // whose refusal does no harm
        return glXCreatePbuffer(s_connection->display, s_connection->configuration, attributes);
    const GLXDrawable surface = UnlessRefused(*s_connection, [&] {
        return window ? glXCreateWindow(s_connection->display, s_connection->configuration, window, nullptr)
                      : glXCreatePbuffer(s_connection->display, s_connection->configuration, attributes);
    });
    return surface || !HasWindow(window) ? surface : window; // which shows pictures all the same
}

void DestroySurface(unsigned long surface, bool isOfWindow)
{
    if (IsAlive()) (isOfWindow ? glXDestroyWindow : glXDestroyPbuffer)(s_connection->display, surface);
}

bool MakeCurrent(void* context, unsigned long surface)
{
    return IsAlive() && glXMakeCurrent(s_connection->display, surface, static_cast<GLXContext>(context));
}

void MakeNoneCurrent()
{
    if (IsAlive()) glXMakeCurrent(s_connection->display, None, nullptr);
}

void WatchWindow(unsigned long window)
{
    if (IsAlive()) s_connection->answers->Watch(window);
}

bool HasWindow(unsigned long window) { return IsAlive() && s_connection->answers->HasWindow(window); }

void Swap()
{
    if (!IsAlive()) return;
    const GLXDrawable surface = glXGetCurrentDrawable();
    if (ChoosesWaits()) ChooseWait(surface);
    glXSwapBuffers(s_connection->display, surface);
    XFlush(s_connection->display); // whoever reads the window through another connection waits for this one there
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
