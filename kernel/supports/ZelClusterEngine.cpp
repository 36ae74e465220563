#include "kernel/supports/ZelClusterEngine.h"

#include "kernel/drawing2d/Zel2DShapeReps.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/reps/ZelRepPath.h"
#include "kernel/settings/ZelClusterSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/supports/ZelIVrcInfo.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelSubscription.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>

namespace {
constexpr int On = 1, Off = 2; // settings; 0 isn't set

std::optional<bool> GetSwitch(const char* variable)
{
    const char* const text = ZelGetEnv(variable);
    return text && *text ? std::optional(*text != '0') : std::nullopt;
}
}

static std::atomic<ZelClusterEngine*> s_engine = nullptr; // the driver's. Walks on other threads ask for it, too

ZelClusterEngine* ZelClusterEngine::GetClusterEngine()
{
    if (!s_engine) s_engine = DriverGetClusterEngine();
    return s_engine;
}

ZelClusterEngine::ZelClusterEngine()
    : m_hasInterface(IsOpenGLExtensionPresent("GL_Application_OpenGL_Interface") != 0),
      m_mouseMode(GetStartupMouseMode(1)), m_overlayMode(GetStartupOverlayMode(1))
{
    GetEnvSettings();
    GetEnvOverrides();
}

void ZelClusterEngine::GetEnvSettings()
{
    m_doesTracking = ZelGetEnv("ZelClusterForce_MorvaDoesTracking") != nullptr;
    m_doesStereo = ZelGetEnv("ZelClusterForce_MorvaDoesStereo") != nullptr;
    m_cullsByDefault = ZelGetEnv("ZelClusterForce_DisplayIsPlanar") == nullptr;
}

void ZelClusterEngine::GetEnvOverrides()
{
    m_firstWindow = GetSwitch("ZelClusterOverride_ActivateFirstWindow");
    m_active = GetSwitch("ZelClusterOverride_IsClusterActive");
    m_available = GetSwitch("ZelClusterOverride_IsClusterAvailable");
    const char* const count = ZelGetEnv("ZelClusterOverride_MinNumberOfChildrenToMakeABlock");
    m_childrenOfABlock = count ? std::atoi(count) : 50;
}

int ZelClusterEngine::IsClusterAvailable() const { return m_isEnabled && m_available.value_or(m_hasInterface); }

int ZelClusterEngine::IsClusterActive() const { return m_active.value_or(IsClusterAvailable() && m_isRunning); }

// --- How it draws ---

int ZelClusterEngine::ActivateFirstWindow(int overridden) const { return overridden && m_firstWindow.value_or(false); }

int ZelClusterEngine::DoMasterRendering(int user) const { return !user || ZelGetClusterMasterRendering() != Off; }

int ZelClusterEngine::GetStartupMouseMode(int user) const { return !user || ZelGetClusterStartupMouseMode() != Off; }

int ZelClusterEngine::GetStartupOverlayMode(int user) const
{
    return !user || ZelGetClusterStartupOverlayMode() != Off;
}

int ZelClusterEngine::DoFrustumCulling(int user) const
{
    const int setting = user ? ZelGetClusterFrustumCulling() : 0;
    return setting ? setting != Off : m_cullsByDefault;
}

int ZelClusterEngine::GetPixelCullingMode(int user) const
{
    const int setting = user ? int(ZelGetClusterPixelCulling()) : 0;
    return setting ? setting : m_cullsByDefault ? On : Off;
}

int ZelClusterEngine::GetLODMode(int user) const
{
    const int setting = user ? int(ZelGetClusterLODMode()) : 0;
    return setting ? setting : On;
}

// --- The mouse ---

struct ZelClusterEngine::Cursor {
    explicit Cursor(ZelGraphicWindow* window) : window(window) {}
    Cursor(const Cursor&) = delete;
    Cursor& operator=(const Cursor&) = delete;
    ~Cursor()
    {
        if (rep) rep->Destroy();
    }

    ZelGraphicWindow* const window; // tells when it ends
    const ZelRef<Zel2DViewpoint> overlay = ZelRef<Zel2DViewpoint>::Take(new Zel2DViewpoint(ZelMathPoint2Df(0, 0), 1));
    Zel2DPolygonRep* rep = nullptr;
    ZelSubscription actions;
};

ZelClusterEngine::~ZelClusterEngine()
{
    while (!m_cursors.empty()) SubscribeMouse(m_cursors.back()->window, 0);
    if (s_engine == this) s_engine = nullptr;
}

ZelClusterEngine::Cursor* ZelClusterEngine::FindCursor(const ZelSupport* window) const
{
    const auto found =
        std::ranges::find_if(m_cursors, [window](const auto& cursor) { return cursor->window == window; });
    return found != m_cursors.end() ? found->get() : nullptr;
}

void ZelClusterEngine::ForgetWindow(const ZelGraphicWindow* window)
{
    if (ZelClusterEngine* const engine = s_engine) engine->ForgetCursor(window);
}

void ZelClusterEngine::ForgetCursor(const ZelGraphicWindow* window)
{
    std::erase_if(m_cursors, [window](const auto& cursor) { return cursor->window == window; });
}

void ZelClusterEngine::SetAsGLClusterWindow(ZelSupport* support, int on)
{
    if (!on || m_mouseMode) SubscribeMouse(support, on);
}

void ZelClusterEngine::SetMouseMode(int mode)
{
    if (std::exchange(m_mouseMode, mode) != mode) SubscribeMouse(GetGLClusterWindow(), mode);
}

void ZelClusterEngine::SubscribeMouse(ZelSupport* support, int on)
{
    if (!support || !support->IsAKindOf(ZelGraphicWindow::MetaObject())) return;
    auto* const window = static_cast<ZelGraphicWindow*>(support);
    Cursor* const known = FindCursor(window);
    if (!on == !known) return;

    if (known) {
        EraseCursor(*known);
        Zel2DViewpoint* const overlay = known->overlay.Get();
        if (ZelVizViewer* const viewer = overlay->GetVizViewer()) {
            viewer->RemoveViewpoint(overlay);
            overlay->Release();
        }
        return ForgetCursor(window);
    }
    Cursor& cursor = *m_cursors.emplace_back(std::make_unique<Cursor>(window));
    cursor.actions = AddCallback(window, ZelGraphicWindow::DEVICE_ACTION(), &ZelClusterEngine::OnMouseCB, window);
    const ZelViewpoint* const first = window->GetViewpoints()[0];
    if (ZelVizViewer* const viewer = first ? first->GetVizViewer() : nullptr) {
        cursor.overlay->AddRef();
        viewer->AddViewpoint(cursor.overlay.Get(), ZelForegroundPlacement);
    }
}

static ZelRef<ZelRepPath> MakeFurtivePath(Zel2DViewpoint& viewpoint, Zel2DRep& rep)
{
    auto path = ZelRef<ZelRepPath>::Take(new ZelRepPath(&viewpoint));
    path->SetFurtive(1);
    path->AddRep(&rep, 0);
    return path;
}

void ZelClusterEngine::EraseCursor(Cursor& cursor)
{
    if (!cursor.rep) return;
    cursor.window->UnDrawRepPath(*MakeFurtivePath(*cursor.overlay, *cursor.rep));
    std::exchange(cursor.rep, nullptr)->Destroy();
}

void ZelClusterEngine::DrawMouseFurtive(Zel2DViewpoint* viewpoint, ZelGraphicWindow* window)
{
    const Cursor* const cursor = FindCursor(window);
    if (viewpoint && cursor && cursor->rep) window->DrawRepPath(*MakeFurtivePath(*viewpoint, *cursor->rep), 0);
}

void ZelClusterEngine::OnMouseCB(const char*, void*, ZelNotification*, void* data, long)
{
    auto* const window = static_cast<ZelGraphicWindow*>(data);
    Cursor* const cursor = FindCursor(window);
    if (!cursor) return;
    EraseCursor(*cursor);

    int px = 0, py = 0;
    window->GetMousePosition(&px, &py);
    float x = 0, y = 0;
    cursor->overlay->ComputeModelFromPixel(float(px), float(py), x, y, window->GetWidth(), window->GetHeight(),
                                           window->GetPixelDensity(), window->GetPixelAspect());
    float arrow[][2] = {{0, 0},
                        {0, -4},
                        {0.919f, -3.081f},
                        {1.929f, -5.518f}, // millimetres
                        {2.538f, -5.265f},
                        {1.528f, -2.828f},
                        {2.828f, -2.828f}};
    for (auto& point : arrow) {
        point[0] += x;
        point[1] += y;
    }
    cursor->rep = new Zel2DPolygonRep(arrow[0], int(std::size(arrow)), 1);
    cursor->rep->SetColor(ZelColorWhite);
    cursor->rep->SetThickness(1);
    cursor->rep->SetPickMode(0);
    cursor->overlay->AddFurtiveRep(cursor->rep);
    DrawMouseFurtive(cursor->overlay.Get(), window);
}

// --- Stereo ---

void ZelClusterEngine::SetClusterStereoMode(int mode, float value)
{
    constexpr int stereo = 2;
    const ZelRef<ZelIVrcInfo> display = ZelIVrcInfo::Find();
    if (!display || display->RequestStereo(stereo) < 0) return;
    m_stereoMode = mode;
    m_stereoValue = value;
}

void ZelClusterEngine::GetClusterStereoMode(int* mode, float* value) const
{
    if (mode) *mode = m_stereoMode;
    if (value) *value = m_stereoValue;
}
