#include "kernel/gpu/ZelVisuContextFactory.h"

#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContextTrace.h"

#include <utility>

#include <X11/Xlib.h>
#include <X11/Xutil.h>

void* s_VizDisplay = nullptr;
short ZelVisuContextFactory::_s_pBufferPossible = 0;

ZelVisuContextFactory::ZelVisuContextFactory()
{
    ZelVisuContextTrace().Print("ZelVisuContextFactory : Display of Dialog is %p\n", s_VizDisplay);
    if (!s_VizDisplay) OpenLocalDisplay();
}

ZelVisuContextFactory::~ZelVisuContextFactory()
{
    DestroyInfoDevice();
    if (m_configurationRecord) XFree(m_configurationRecord);
    if (m_visualRecord) XFree(m_visualRecord);
    CloseLocalDisplay();
}

ZelVisuContext* ZelVisuContextFactory::CreateContext(ZelVisuContext* share, void* display, unsigned long drawable)
{
    return NewContext(share, display, drawable);
}

ZelVisuContext* ZelVisuContextFactory::CreateOffScreenContext(ZelVisuContext* share, void* display, short kind,
                                                              int width, int height, short flag)
{
    return NewOffScreenContext(share, display, kind, width, height, flag);
}

// --- Displays ---

void* ZelVisuContextFactory::GetDisplay() const { return s_VizDisplay ? s_VizDisplay : m_localDisplay; }

void* ZelVisuContextFactory::OpenLocalDisplay()
{
    ZelTrace& trace = ZelVisuContextTrace();
    if (m_localDisplay) {
        trace.Print("ZelVisuContextFactory : use existing temporary display %p\n", m_localDisplay);
        return m_localDisplay;
    }
    m_localDisplay = XOpenDisplay(nullptr);
    if (!m_localDisplay) m_localDisplay = XOpenDisplay(":0.0");
    if (m_localDisplay)
        trace.Print("ZelVisuContextFactory : 'found a temporary display %p\n", m_localDisplay);
    else
        trace.Print("ZelVisuContextFactory : 'can't open a temporary display\n");
    return m_localDisplay;
}

void ZelVisuContextFactory::CloseLocalDisplay()
{
    if (!m_localDisplay) return;
    XCloseDisplay(static_cast<Display*>(m_localDisplay));
    ZelVisuContextTrace().Print("ZelVisuContextFactory : closing the temporary display %p\n", m_localDisplay);
    m_localDisplay = nullptr;
}

// --- The hidden window ---

int ZelVisuContextFactory::CreateInfoDevice()
{
    auto* const display = static_cast<Display*>(GetDisplay());
    auto* const visual = display ? static_cast<XVisualInfo*>(findVisual(display)) : nullptr;
    if (!visual) return 1;
    DestroyInfoDevice(); // one at a time

    const Window root = RootWindow(display, visual->screen);
    XSetWindowAttributes attributes{};
    attributes.event_mask = ExposureMask | ButtonPressMask | ButtonReleaseMask;
    attributes.colormap = m_infoColormap = XCreateColormap(display, root, visual->visual, AllocNone);
    m_infoWindow = XCreateWindow(display, root, 0, 0, 100, 100, 1, visual->depth, InputOutput, visual->visual,
                                 CWBackPixel | CWBorderPixel | CWEventMask | CWColormap, &attributes);
    XFree(visual);
    ZelVisuContextTrace().Print("ZelVisuContextFactory : HandleToWindow Created\n");
    return 1;
}

void ZelVisuContextFactory::DestroyInfoDevice()
{
    ZelVisuContextTrace().Print("Destroying INFO device %lx\n", m_infoWindow);
    auto* const display = static_cast<Display*>(GetDisplay());
    if (!m_infoWindow || !display) return;
    ZelVisuContextTrace().Print("ZelVisuContextFactory : HandleToWindow Destroyed\n");
    XDestroyWindow(display, std::exchange(m_infoWindow, 0));
    XFreeColormap(display, std::exchange(m_infoColormap, 0));
}

ZelVisuContext* ZelVisuContextFactory::CreateInfoContext()
{
    CreateInfoDevice();
    ZelVisuContext* const context = CreateContext(nullptr, GetDisplay(), m_infoWindow);
    ZelVisuContextTrace().Print("Creating INFO context %p\n", static_cast<void*>(context));
    return context;
}
