#include "kernel/supports/ZelGraphicWindow.h"

#include "kernel/core/ZelMilliseconds.h"
#include "kernel/fonts/FontText.h"
#include "kernel/frames/ZelFrameData.h"
#include "kernel/frames/ZelFrameManager.h"
#include "kernel/frames/ZelPassContainer.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/frames/ZelVizTimerInteraction.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/gpu/ZelVisuContextManager.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/picking/ZelEPickingAlgo.h"
#include "kernel/render/ZelCullingRender.h"
#include "kernel/supports/FileConfig.h"
#include "kernel/supports/XgDrawingArea.h"
#include "kernel/supports/ZelCharacterFont.h"
#include "kernel/supports/ZelClusterEngine.h"
#include "kernel/supports/ZelGraphicWindowInput.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"
#include "platform/threads/ZelMutex.h"

#include <Xm/Xm.h>

#include <X11/Xlibint.h> // last, for its macros: tells when a display closes

#include <algorithm>
#include <cmath>
#include <vector>

using namespace zel;

#undef Expose

void* ZelGraphicWindow::_visual = nullptr;
unsigned long ZelGraphicWindow::_colormap = 0;
static Display* s_colormapDisplay = nullptr; // which it was made for
int ZelGraphicWindow::_nb_lock = 0;
int ZelGraphicWindow::_depth = 32;

namespace {

std::vector<ZelGraphicWindow*>& LiveWindows() // which end before the process does
{
    static auto* const windows = new std::vector<ZelGraphicWindow*>;
    return *windows;
}

constinit ZelMutex s_keptLock;
ZelGraphicWindow* s_kept = nullptr; // the first of those with their last reference

Dimension ToWidgetSize(float pixels) { return Dimension(std::clamp(pixels, 1.0f, 32767.0f)); } // as far as X goes

// --- Xt wants handlers of its own shape. When memory is short an event is lost, but not the program ---

template<auto interpret, class Data> void Handle(Widget widget, XtPointer window, Data data)
{
    ZelFailWhenMemoryIsShort(false, [&] { return interpret(widget, window, data), true; });
}

void OnMotion(Widget widget, XtPointer window, XEvent* event, Boolean*)
{
    Handle<&ZelGraphicWindow::InterpretMotionEvent>(widget, window, event);
}

void OnKey(Widget widget, XtPointer window, XEvent* event, Boolean*)
{
    Handle<&ZelGraphicWindow::InterpretKeyboardEvent>(widget, window, event);
}

constexpr XtCallbackProc OnInput = Handle<&ZelGraphicWindow::InterpretInputEvent, XtPointer>;
constexpr XtCallbackProc OnExpose = Handle<&ZelGraphicWindow::InterpretExposeEvent, XtPointer>;

} // namespace

// --- Events ---

#define WINDOW_EVENT(Name)                                                                                             \
    namespace {                                                                                                        \
    class ZelGraphicWindow##Name##Evt : public ZelNotification {                                                       \
        ZEL_CLASS(ZelGraphicWindow##Name##Evt, ZelNotification)                                                        \
    };                                                                                                                 \
    }                                                                                                                  \
    const char* ZelGraphicWindow::Name() { return ZelGraphicWindow##Name##Evt::ClassName(); }

WINDOW_EVENT(DEVICE_ACTION)
WINDOW_EVENT(KEYBD_EVENT)
WINDOW_EVENT(GRAPHICWINDOW_RESIZE)
WINDOW_EVENT(GRAPHICWINDOW_UPDATE)
WINDOW_EVENT(GRAPHICWINDOW_SWAP)
WINDOW_EVENT(GRAPHICWINDOW_EXPOSE)

// What an event leads to may end the window: callers that go on after it hold a reference themselves.
void ZelGraphicWindow::Send(const char* event, ZelNotification* notification)
{
    const auto alive = ZelRef<ZelGraphicWindow>::Share(this);
    const Transaction transaction;
    DispatchCallbacks(event, notification);
}

template<class Event>
void ZelGraphicWindow::SendTimes(const char* name, Event& event, ZelPass* pass, ZelFrameData* frame)
{
    event._durations.clear();
    event._time = unsigned(GetTimeInMilliseconds());
    auto duration = std::make_unique<ZelVizDuration>(nullptr);
    if (pass) pass->ComputeDurationTree(*duration, frame);
    duration->SetName("Visualization Time");
    event._durations.push_back(std::move(duration));
    const auto alive = ZelRef<ZelGraphicWindow>::Share(this);
    DispatchCallbacks(name, &event);
}

void ZelGraphicWindow::GenerateUpdateEvent(int requested)
{
    if (!GetPassContainer()) return;
    GetUpdateEvent()->_updateSign = GetUpdateEvent()->_updateSign2 = requested ? 1 : -1;
    GetUpdateEvent()->_cullingTimes = GetMultiThreadCullingMode() ? GetCullingTimes() : std::vector<float>();
    SendTimes(GRAPHICWINDOW_UPDATE(), *GetUpdateEvent(), GetPassContainer(), nullptr);
}

void ZelGraphicWindow::GenerateSwapEvent()
{
    if (!GetPassContainer()) return;
    ZelFrameData* frame = m_lastFrameData.Get();
    SendTimes(GRAPHICWINDOW_SWAP(), *GetSwapEvent(), frame ? frame->GetAlgorithm() : nullptr, frame);
}

// --- Life ---

void ZelGraphicWindow::ReplaceCharacterFont(ZelCharacterFont* font)
{
    if (ZelCharacterFont* old = FindCharacterFont()) old->Destroy();
    SetCharacterFont(font);
    WatchDisplay(font->GetDisplay());
}

void ZelGraphicWindow::Enter()
{
    if (!GetCharacterFont()) ReplaceCharacterFont(new ZelCharacterFont(nullptr));
    m_pickOptions.SetPickingAlgo(new ZelEPickingAlgo(this));
    ZelVisualizationScheduler* const scheduler = ZelVisualizationScheduler::GetInstance();
    LiveWindows().push_back(this); // nothing fails behind it: a window that can't be made stays unknown
    scheduler->AddRef();
}

ZelGraphicWindow::ZelGraphicWindow(const int width, const int height)
    : ZelSupport(width, height, nullptr), m_input(new Input(*this)), m_frameRate("FrameRate")
{
    Enter();
}

ZelGraphicWindow::ZelGraphicWindow(const ZelSupport& source) : ZelSupport(source), m_frameRate("FrameRate") { Enter(); }

ZelGraphicWindow::~ZelGraphicWindow()
{
    m_deprecated = 1;
    ZelVisualizationScheduler::GetInstance()->GetFrameManager()->UnregisterGW(this);
    CancelAllDelayedCall();
    ZelClusterEngine::ForgetWindow(this);
    ForgetWidget();
    std::erase(LiveWindows(), this);
    ForgetDisplay(nullptr);
    for (ZelGraphicWindow* window : LiveWindows())
        if (window->m_virtualWindow == this) window->m_virtualWindow = nullptr;
    while (m_slaves.Count()) m_slaves.RemoveAt(0)->Release();
    while (m_animations.Count()) EndAnimation(m_animations[0]);
    ZelVisualizationScheduler::GetInstance()->Release();
}

uint32_t ZelGraphicWindow::Release()
{
    if (_nb_lock && m_references == 1) {
        const std::scoped_lock lock(s_keptLock);
        m_nextKept = std::exchange(s_kept, this);
        return 0;
    }
    return ZelSupport::Release();
}

int ZelGraphicWindow::DestroyLockedGraphicWindow()
{
    ZelGraphicWindow* next;
    {
        const std::scoped_lock lock(s_keptLock);
        next = std::exchange(s_kept, nullptr);
    }
    int count = 0;
    for (; next; ++count) std::exchange(next, next->m_nextKept)->ZelSupport::Release();
    return count;
}

// --- Drawing area ---

void ZelGraphicWindow::Create(void* parentWidget)
{
    if (parentWidget && !m_widget) CreateDrawingArea(static_cast<Widget>(parentWidget));
    UpdateAlgo();
    UncachePassContainer();
}

void ZelGraphicWindow::CreateDrawingArea(_WidgetRec* parent)
{
    Display* display = XtDisplayOfObject(parent);
    SetDisplay(display);
    ComputeVideoSize(display);
    WatchDisplay(display);
    if (!GetCharacterFont() || !GetCharacterFont()->GetDisplay()) ReplaceCharacterFont(new ZelCharacterFont(display));
    XInternAtom(display, "Zel_Broadcast", False);

    if (!serveScreen(display, XScreenNumberOfScreen(XtScreenOfObject(parent)))) return;
    if (!_visual) _visual = findVisual(display);
    if (!_visual) return; // nothing could be drawn: X has no window for us
    auto* visual = static_cast<XVisualInfo*>(_visual);
    if (!_colormap) s_colormapDisplay = display;
    createColormap(display, &visual, _colormap);

    Arg arguments[7];
    XtSetArg(arguments[0], XmNmarginWidth, 0);
    XtSetArg(arguments[1], XmNmarginHeight, 0);
    XtSetArg(arguments[2], XmNwidth, ToWidgetSize(GetWidth()));
    XtSetArg(arguments[3], XmNheight, ToWidgetSize(GetHeight()));
    XtSetArg(arguments[4], const_cast<char*>(XgNvisual), visual->visual);
    XtSetArg(arguments[5], XmNcolormap, _colormap);
    XtSetArg(arguments[6], XmNresizePolicy, XmRESIZE_NONE); // else it shrinks around what applications put on it
    m_widget = XgCreateDrawingArea(parent, const_cast<char*>("TesniArea"), arguments, XtNumber(arguments));
    if (!m_widget) return;
    m_appContext = XtWidgetToApplicationContext(m_widget);
    ZelVisualizationScheduler::GetInstance()->SetAppContext(m_appContext);

    // Motif keeps the first button with Control for itself, but it selects.
    static const XtTranslations selection = XtParseTranslationTable("Ctrl<Btn1Down>: DrawingAreaInput()");
    XtOverrideTranslations(m_widget, selection);
    XtAddCallback(m_widget, XmNdestroyCallback, InterpretDestroyEvent, this);
    XtAddCallback(m_widget, XmNexposeCallback, OnExpose, this);
    XtAddCallback(m_widget, XmNinputCallback, OnInput, this);
    XtAddEventHandler(m_widget, PointerMotionMask | EnterWindowMask | LeaveWindowMask, False, OnMotion, this);
    XtAddEventHandler(m_widget, KeyPressMask | KeyReleaseMask, False, OnKey, this);
    XtManageChild(m_widget);
    if (m_input) m_input->FindSpaceDriver(display);
}

void ZelGraphicWindow::ForgetWidget(bool isDisplayClosing)
{
    if (!m_widget) return;
    LeaveWindow();
    if (m_input) {
        m_input->CancelTimers();
        m_input->ForgetSpaceDriver();
    }
    const Display* const display = XtDisplay(m_widget);
    if (!isDisplayClosing) {
        XtRemoveEventHandler(m_widget, PointerMotionMask | EnterWindowMask | LeaveWindowMask, False, OnMotion, this);
        XtRemoveEventHandler(m_widget, KeyPressMask | KeyReleaseMask, False, OnKey, this);
        XtRemoveCallback(m_widget, XmNinputCallback, OnInput, this);
        XtRemoveCallback(m_widget, XmNexposeCallback, OnExpose, this);
        XtRemoveCallback(m_widget, XmNdestroyCallback, InterpretDestroyEvent, this);
    }
    m_widget = nullptr;
    m_window = 0;
    ForgetDisplay(isDisplayClosing ? nullptr : display);
}

// Once its last drawing area has gone a display may close, with what belongs to it.
void ZelGraphicWindow::ForgetDisplay(const void* display)
{
    if (std::ranges::any_of(LiveWindows(), &ZelGraphicWindow::m_widget)) return;
    ZelVisualizationScheduler::GetInstance()->GetFrameManager()->ReleaseEventLoopCB();
    const ZelCharacterFont* font = GetCharacterFont();
    if (display && font && font->GetDisplay() == display) ReplaceCharacterFont(new ZelCharacterFont(nullptr));
    if (_colormap && display && display == s_colormapDisplay) XFreeColormap(s_colormapDisplay, _colormap);
    if (_visual) XFree(_visual);
    _visual = nullptr;
    _colormap = 0;
    s_colormapDisplay = nullptr;
}

// Applications may close a display, or end the whole toolkit, before the windows there. Xt doesn't know it any more
// then, so nothing is asked of the widgets.
void ZelGraphicWindow::LeaveClosingDisplay(_XDisplay* display)
{
    ZelFrameManager& frames = *ZelVisualizationScheduler::GetInstance()->GetFrameManager();
    frames.LeaveClosingDisplay(display);
    for (ZelGraphicWindow* const window : LiveWindows())
        if (window->m_widget && XtDisplay(window->m_widget) == display) window->ForgetWidget(true);
    for (const ZelGraphicWindow* const window : LiveWindows())
        if (window->m_widget) frames.SetAppContext(window->m_appContext);
    const ZelCharacterFont* const font = FindCharacterFont();
    if (font && font->GetDisplay() == display) ReplaceCharacterFont(new ZelCharacterFont);
}

void ZelGraphicWindow::WatchDisplay(_XDisplay* display)
{
    static auto* const watched = new std::vector<Display*>;
    if (!display || std::ranges::find(*watched, display) != watched->end()) return;
    const XExtCodes* const codes = XAddExtension(display);
    if (!codes) return;
    watched->push_back(display);
    XESetCloseDisplay(display, codes->extension, [](Display* closing, XExtCodes*) {
        std::erase(*watched, closing);
        LeaveClosingDisplay(closing);
        return 0;
    });
}

// Xt copies a widget's callbacks before it calls them: an earlier one may have ended the window that a later one is
// for.
ZelGraphicWindow* ZelGraphicWindow::FindLive(_WidgetRec* widget, void* window)
{
    const auto found = std::ranges::find(LiveWindows(), window);
    return found != LiveWindows().end() && (!widget || widget == (*found)->m_widget) ? *found : nullptr;
}

void ZelGraphicWindow::InterpretDestroyEvent(_WidgetRec* widget, void* window, void*)
{
    if (ZelGraphicWindow* self = FindLive(widget, window)) self->ForgetWidget();
}

void ZelGraphicWindow::InterpretExposeEvent(_WidgetRec* widget, void* window, void* callData)
{
    ZelGraphicWindow* self = FindLive(widget, window);
    const auto* data = static_cast<XmDrawingAreaCallbackStruct*>(callData);
    if (!widget || !self || !data || !data->event) return;
    if (data->event->xexpose.count != 0) return; // the last of a series will do

    if (!self->m_window) self->m_window = XtWindow(widget);
    ZelGraphicWindow* master = self->m_virtualWindow;
    ZelGraphicWindow* target = master && master->m_window ? master : self;
    const auto alive = ZelRef<ZelGraphicWindow>::Share(target);
    if (target->m_window) target->Expose();
}

void ZelGraphicWindow::ResizeWindow(const float width, const float height)
{
    if (std::isnan(width) || std::isnan(height) || (width == GetWidth() && height == GetHeight())) return;
    const auto alive = ZelRef<ZelGraphicWindow>::Share(this);
    SetSize(width, height);
    if (m_widget) XtVaSetValues(m_widget, XmNwidth, ToWidgetSize(width), XmNheight, ToWidgetSize(height), nullptr);
    ResizeWindow();
    if (!m_input) return;
    m_input->resize->_time = unsigned(GetTimeInMilliseconds());
    Send(GRAPHICWINDOW_RESIZE(), m_input->resize.Get());
}

// --- Frames ---

void ZelGraphicWindow::Swap()
{
    if (!m_frameRateTimer) {
        m_frameRateTimer = std::make_unique<ZelVizTimerInteraction>();
    } else {
        unsigned long cpu, elapsed;
        m_frameRateTimer->StopInteraction(cpu, elapsed);
        m_frameRate.cpu = unsigned(cpu);
        m_frameRate.elapsed = unsigned(elapsed);
    }
    m_frameRateTimer->StartInteraction("frameRate");
}

void ZelGraphicWindow::SetLastFrameData(ZelFrameData* data) { m_lastFrameData = ZelRef<ZelFrameData>::Share(data); }

void ZelGraphicWindow::SetStereoMode(const int mode, const float value)
{
    ZelClusterEngine* cluster = ZelClusterEngine::GetClusterEngine();
    const bool possible =
        mode && !(cluster && cluster->IsGLClusterWindow(this)) && _visual && IsVisualStereo(GetDisplay(), _visual);
    ZelSupport::SetStereoMode(possible ? mode : 0, possible || !mode ? value : 0);
    for (int i = 0; i < m_slaves.Count(); ++i) m_slaves[i]->SetStereoMode(GetStereoMode(), GetStereoValue());
}

ZelCullingRender* ZelGraphicWindow::CreateCullingRender()
{
    ZelCullingRender* render = ZelSupport::CreateCullingRender();
    render->SetContentLevel(-1);
    return render;
}

short ZelGraphicWindow::SetContext()
{
    ZelVisuContext* context = GetVisuContext();
    if (!context) return 0;
    ZelVisualizationScheduler::GetContextManager()->SetCurrentContext(context);
    return 1;
}

void ZelGraphicWindow::UnsetContext()
{
    if (ZelVisuContext* context = GetVisuContext())
        ZelVisualizationScheduler::GetContextManager()->UnsetCurrentContext(context);
}

// --- Display walls ---

void ZelGraphicWindow::AddSlaveWindow(ZelGraphicWindow* slave)
{
    if (!slave || slave == this || m_virtualWindow || m_slaves.Locate(slave) >= 0) return;
    m_slaves.Append(slave);
    slave->AddRef();
    slave->SetVirtualWindow(this);
}

void ZelGraphicWindow::RemoveSlaveWindow(ZelGraphicWindow* slave)
{
    if (!slave || m_virtualWindow || m_slaves.Remove(slave) < 0) return;
    slave->SetVirtualWindow(nullptr);
    slave->Release();
}

// The master's pixel of the place that a slave shows at one of its own.
static void TakeToMaster(const ZelGraphicWindow& slave, const ZelGraphicWindow& master, int& x, int& y)
{
    const Zel3DViewpoint *const part = slave.GetMain3DViewpoint(), *const whole = master.GetMain3DViewpoint();
    if (!part || !whole) return;
    const ZelMathPointf place = part->GetView().ToModel({float(x) + 0.5f, float(y) + 0.5f},
                                                        part->GetScreen(slave.GetScreen()), whole->GetFocus());
    const ZelMathPoint2Df pixel = whole->GetView().ToPixel(place, whole->GetScreen(master.GetScreen()));
    x = int(std::floor(pixel.x));
    y = int(std::floor(pixel.y));
}

int ZelGraphicWindow::XSlaveManagement(ZelGraphicWindow*& window, int& x, int& y)
{
    if (!window) return 0;
    if (!window->m_virtualWindow) return 1;
    if (!window->m_wallMode || x == 0 || y == 0) return 0;
    TakeToMaster(*window, *window->m_virtualWindow, x, y);
    window = window->m_virtualWindow;
    return 1;
}

static float ReadOffset(const char* variable)
{
    const char* const text = ZelGetEnv(variable);
    const auto offset = text ? float(FontText::ToNumber(text)) : 0.5f;
    return std::isfinite(offset) ? offset : 0.5f;
}

void ZelGraphicWindow::EnableAuxiliaryWindow(const int on)
{
    const char* const path = ZelGetEnv("ZelMPConfig");
    if (!on || !path) return;

    m_auxiliaryWidth = ToWidgetSize(GetWidth());
    m_auxiliaryHeight = ToWidgetSize(GetHeight());
    FileConfig file(path);
    file.setFirstPipe();
    while (PipeConfig* pipe = file.getNextPipe()) {
        pipe->setFirstWindow();
        while (const WindowConfig* window = pipe->getNextWindow()) {
            if (!window->reference || window->width <= 0 || window->height <= 0) continue;
            m_auxiliaryWidth = window->width;
            m_auxiliaryHeight = window->height;
        }
    }
    m_multiPipeOffsetX = ReadOffset("ZelMPOffsetX");
    m_multiPipeOffsetY = ReadOffset("ZelMPOffsetY");
}

int GetSlaveOGLBehaviour(ZelGraphicWindow* window)
{
    return !window || window->GetVirtualWindow() || window->GetNbSlaveWindow() == 0;
}
