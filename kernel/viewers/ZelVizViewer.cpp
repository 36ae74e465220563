#include "kernel/viewers/ZelVizViewer.h"

#include "kernel/core/ZelViewMode.h"
#include "kernel/frames/ZelVisualizationScheduler.h"
#include "kernel/frames/ZelVizDuration.h"
#include "kernel/gpu/ZelDriverGateway.h"
#include "kernel/interaction/ZelFrameEvents.h"
#include "kernel/interaction/ZelInputEvents.h"
#include "kernel/interaction/ZelKeyboardDevice.h"
#include "kernel/interaction/ZelManipulator.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/interaction/ZelViewerEvent.h"
#include "kernel/mouse3d/ZelSpaceDevice.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/reps/Zel3DLightSourceRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ManipulatorElection.h"
#include "kernel/viewers/ViewerAnimations.h"
#include "kernel/viewers/ViewerBackground.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/framework/ZelShortMemory.h"

#include <string_view>
#include <utility>

using namespace zel;

namespace {

template<class T, class... Arguments> ZelRef<T> Make(Arguments&&... arguments)
{
    return ZelRef<T>::Take(new T(std::forward<Arguments>(arguments)...));
}

Zel2DViewpoint::Anchor GetAnchor(unsigned long style)
{
    using V = ZelVizViewer;
    using A = Zel2DViewpoint;
    const int across = style & V::AnchorLeft ? A::Left : style & V::AnchorRight ? A::Right : A::Center;
    const int upwards = style & V::AnchorTop ? A::Top : style & V::AnchorBottom ? A::Bottom : A::Middle;
    return Zel2DViewpoint::Anchor(across + upwards);
}

std::unique_ptr<ZelVizDuration> CopyTree(const ZelVizDuration& duration)
{
    auto copy = std::make_unique<ZelVizDuration>(duration);
    const list<ZelVizDuration> parts = duration.GetChildList();
    for (int i = 0; i < parts.Count(); ++i) copy->AddChild(CopyTree(*parts[i]).release());
    return copy;
}

bool Is2D(const ZelViewpoint* viewpoint) { return viewpoint && viewpoint->IsAKindOf(Zel2DViewpoint::MetaObject()); }
bool Is3D(const ZelViewpoint* viewpoint) { return viewpoint && viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject()); }

} // namespace

list<ZelVizViewer> ZelVizViewer::_viewerClass;
ZelVizViewer* ZelVizViewer::_currentViewer = nullptr;
ZelVizViewer* ZelVizViewer::_SelectedViewer = nullptr;

// --- Life ---

ZelVizViewer::ZelVizViewer(const ZelString& name, const int width, const int height, const unsigned long style)
    : ZelCommand(nullptr, name), _callbackManager(Make<ZelCallbackManager>()), _3DViewpoint(Make<Zel3DViewpoint>()),
      _2DViewpoint(Make<Zel2DViewpoint>()), _staticLOD(ZelGetStaticLOD()), _staticPixelCulling(ZelGetStaticCull()),
      _style(style), _animations(std::make_unique<ViewerAnimations>(*this))
{
    try {
        Build(width, height);
    } catch (...) {
        End(); // who knows this viewer already must not find a dead one
        throw;
    }
}

void ZelVizViewer::Build(int width, int height)
{
    _viewerClass.Append(this);
    GetSessionDynamicQuality(_dynamicLOD, _dynamicPixelCulling);
    MakeDevices();
    _window = ZelRef<ZelGraphicWindow>::Take(createGraphicWindow(width, height));

    _3DViewpoint->SetMainViewpoint(1);
    _2DViewpoint->BeginModification();
    _2DViewpoint->SetAnchor(GetAnchor(_style));
    _2DViewpoint->EndModification(0);

    const float density = _window && _window->GetPixelDensity() != 0 ? _window->GetPixelDensity() : 1;
    _overlayViewpoint = Make<Zel2DViewpoint>(ZelMathPoint2Df(width * 0.5f, height * 0.5f), 1 / density);
    if (_window && _window->GetPixelAspect() != 0) _overlayViewpoint->SetStretchFactor(1 / _window->GetPixelAspect());
    _overlayViewpoint->SetPriority(ZelVPTop);

    for (ZelViewpoint* viewpoint :
         {static_cast<ZelViewpoint*>(_3DViewpoint.Get()), static_cast<ZelViewpoint*>(_2DViewpoint.Get()),
          static_cast<ZelViewpoint*>(_overlayViewpoint.Get())}) {
        AddViewpoint(viewpoint, ZelForegroundPlacement);
        if (_window) viewpoint->AddRef(); // the window's
    }

    _election = std::make_unique<ManipulatorElection>(*this, *_2DViewpoint, *_3DViewpoint);

    SetLightSourceReps(new Zel3DLightSourceRep(ZelDirectionalLight, {}, {0, 0, 0}, {-1, 1, 1}, 180), nullptr);

    if (_window) {
        SetStaticQuality(_staticLOD, _staticPixelCulling);
        _window->SetViewMode(ZelViewOutlines, 0);
        _window->SetViewMode(0x40, ZelGetHiddenEdgeMode());
        SetAntiAliasingMode(ZelGetAntiAliasingMode() || ZelGetFullSceneAntiAliasingMode()); // one is enough
        _window->SetAntiAliasingMode(ZelGetAntiAliasingMode());
        _window->SetTransparencyMode(ZelGetTransparencyMode());
    }
    MakeBackground();
}

void ZelVizViewer::MakeBackground()
{
    unsigned int red, green, blue;
    ZelGetBackgroundRGB(&red, &green, &blue);
    SetSaveBackgroundColor(float(red) / 255, float(green) / 255, float(blue) / 255);
    _background = std::make_unique<ViewerBackground>(*this);
    const ZelRecord* record = ZelRecord::GetMain();
    if (ZelGetEnv("ZEL_Vis_Dev_R201") && record && !record->IsCapture() && !record->IsReplay())
        _background->SetStyle(ViewerBackground::LightBand);
    SetGraduatedBackground(ZelGetColorBackgroundMode());
}

void ZelVizViewer::MakeDevices()
{
    _keyboardEvent = Make<ZelKeyboardEvent>();
    _keyboardViewerEvent = Make<ZelViewerEvent>(_keyboardEvent.Get(), nullptr);
    _keyboardDevice = Make<ZelKeyboardDevice>(this, _keyboardViewerEvent.Get());
    _mouseEvent = Make<ZelMouseEvent>();
    _mouseViewerEvent = Make<ZelViewerEvent>(_mouseEvent.Get(), nullptr);
    _mouseDevice = Make<ZelMouseDevice>(this, _mouseViewerEvent.Get(), _keyboardDevice.Get());
    _spaceEvent = Make<ZelIncrementEvent>();
    _spaceViewerEvent = Make<ZelViewerEvent>(_spaceEvent.Get(), nullptr);
    _spaceDevice = Make<ZelSpaceDevice>(this, _spaceViewerEvent.Get());
}

std::array<ZelDevice*, 3> ZelVizViewer::GetDevices() const
{
    return {_keyboardDevice.Get(), _mouseDevice.Get(), _spaceDevice.Get()};
}

void ZelVizViewer::Create(_WidgetRec* widget)
{
    if (!_window) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    _updateCallback =
        AddCallback(_window.Get(), ZelGraphicWindow::GRAPHICWINDOW_UPDATE(), &ZelVizViewer::InterpretUpdate);
    _deviceActionCallback =
        AddCallback(_window.Get(), ZelGraphicWindow::DEVICE_ACTION(), &ZelVizViewer::InterpretDeviceEvent);
    _keyboardCallback = AddCallback(_window.Get(), ZelGraphicWindow::KEYBD_EVENT(), &ZelVizViewer::InterpretKeybdEvent);
    _window->Create(widget);
    _window->InitViewpoints();
    for (ZelDevice* device : GetDevices()) _window->AddDevice(device);
    SetViewpointEditor(nullptr);
}

ZelVizViewer::~ZelVizViewer() { End(); }

void ZelVizViewer::End()
{
    for (ZelSubscription* callback : {&_updateCallback, &_deviceActionCallback, &_keyboardCallback})
        *callback = 0; // what comes from here on is none of ours
    if (_mouseDevice)  // whoever is pointed at may not hear of it when memory is short
        ZelFailWhenMemoryIsShort(false, [&] { return _mouseDevice->LetGo(), true; });
    _background = nullptr;
    if (_window)
        for (ZelDevice* device : GetDevices()) _window->RemoveDevice(device);
    AbortAllAnimations(1);
    Dispatch(VIEWER_DESTROYED());
    ZelManipulator::ForgetViewer(*this);
    for (ZelDevice* device : GetDevices())
        if (device) device->DereferenceViewer();
    LeaveLightToOthers();
    SetLightSourceReps(nullptr, nullptr);
    if (_election) _election->EndIndicators();

    // With the viewpoints that the application has left here: they may live on, but nobody answers them any more.
    while (const int count = _viewpointEditionList.Count()) {
        ZelViewpoint* viewpoint = _viewpointEditionList[count - 1]->viewpoint;
        const bool windowHasIt = _window && _window->GetViewpoints().Locate(viewpoint) >= 0;
        RemoveViewpoint(viewpoint);
        if (windowHasIt) viewpoint->Release();
    }
    _viewerClass.Remove(this);
    if (_currentViewer == this) SetCurrentViewer(nullptr);
    if (_SelectedViewer == this) _SelectedViewer = nullptr;
    *_link = nullptr;
}

void ZelVizViewer::SetCurrentViewer(ZelVizViewer* viewer)
{
    if (viewer == _currentViewer) return;
    const ZelVizViewer* const before = std::exchange(_currentViewer, viewer);
    const list<ZelVizViewer> viewers = _viewerClass; // each call may end some of them
    for (int i = 0; i < viewers.Count(); ++i) {
        // Without a current one, any may have been in use.
        if (_viewerClass.Locate(viewers[i]) < 0 || (before ? viewers[i] != before : viewers[i] == viewer)) continue;
        const auto alive = ZelRef<ZelVizViewer>::Share(viewers[i]);
        for (ZelDevice* device : alive->GetDevices()) device->OnCurrentViewerChange();
    }
}

void ZelVizViewer::Dispatch(const char* event, ZelNotification* notification)
{
    _callbackManager->DispatchCallbacks(event, notification);
}

void ZelVizViewer::DispatchChange(const char* event, bool isNews, ZelNotification* notification)
{
    struct Running {
        const ZelVizViewer* viewer;
        std::string_view event;
        const Running* outer;
    };
    static const Running* last = nullptr;
    for (const Running* other = last; other && !isNews; other = other->outer)
        if (other->viewer == this && other->event == event) return;
    const Running running{this, event, last};
    last = &running;
    const struct End {
        ~End() { last = last->outer; }
    } end;
    Dispatch(event, notification);
}

// --- Window ---

void ZelVizViewer::Resize(const float width, const float height)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    _overlayViewpoint->BeginModification(); // who listens to either one finds both as they will be
    _overlayViewpoint->SetOrigin({width * 0.5f, height * 0.5f});
    _overlayViewpoint->EndModification(0);
    if (_window) _window->ResizeWindow(width, height);
    _overlayViewpoint->Modify(); // asks for a frame
}

void ZelVizViewer::GetGraphicSize(float* width, float* height) const
{
    if (!_window) return;
    *width = _window->GetWidth();
    *height = _window->GetHeight();
}

float ZelVizViewer::GetMMInSupportUnit() const { return _window ? _window->GetPixelDensity() : 1; }

void ZelVizViewer::ComputeModelFromDeviceEvent(ZelMathPointf& point, ZelMathPointf& farPoint, ZelViewpoint& viewpoint,
                                               ZelDeviceEvent& event) const
{
    if (!event.IsAKindOf(ZelMouseEvent::MetaObject())) return;
    const ZelMathPoint2Df& position = static_cast<ZelMouseEvent&>(event)._position;
    GetViewpointCoordinatesFromPixel(point, farPoint, viewpoint, position.x, position.y);
}

void ZelVizViewer::GetViewpointCoordinatesFromPixel(ZelMathPointf& point, ZelMathPointf& farPoint,
                                                    const ZelViewpoint& viewpoint, const float x, const float y) const
{
    if (!_window) return;
    const_cast<ZelViewpoint&>(viewpoint).ComputeModelFromPixel(x, y, point, farPoint, _window->GetWidth(),
                                                               _window->GetHeight(), _window->GetPixelDensity(),
                                                               _window->GetPixelAspect());
}

// --- Viewpoints ---

ZelViewpoint* ZelVizViewer::GetMainViewpoint() const
{
    static auto* const none = new Zel3DViewpoint;
    return _mainViewpoint ? _mainViewpoint : none;
}

Zel3DViewpoint* ZelVizViewer::GetMain3DViewpoint() const
{
    return Is3D(_mainViewpoint) ? static_cast<Zel3DViewpoint*>(_mainViewpoint) : _3DViewpoint.Get();
}

Zel2DViewpoint& ZelVizViewer::GetMainDrawing() const
{
    return Is2D(_mainViewpoint) ? static_cast<Zel2DViewpoint&>(*_mainViewpoint) : *_2DViewpoint;
}

void ZelVizViewer::SetMainViewpoint(ZelViewpoint* viewpoint)
{
    if (!viewpoint) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    AbortAllAnimations(1);
    if (viewpoint != _mainViewpoint) {
        _lastMainViewpoint = _mainViewpoint;
        _lastMainDestroyed = std::move(_mainDestroyed);
        _mainViewpoint = viewpoint;
        _mainDestroyed = AddCallback(viewpoint, ZelViewpoint::VIEWPOINT_DESTROYED(), &ZelVizViewer::ViewpointDestroyed);
    }

    for (int i = 0; const ViewpointEdition* edition = _viewpointEditionList[i]; ++i)
        if (edition->viewpoint == viewpoint) SetViewpointEditor(edition->editor);
    if (_mainViewpoint != viewpoint) return; // an editor has chosen another one

    if (!(_style & KeepBackgroundIndicator)) _election->ServeBackgroundOf(*viewpoint);
    _mouseDevice->LookAgain();
    if (_mainViewpoint != viewpoint) return; // so has whoever is under the pointer now
    Dispatch(VIEWER_MAINVIEWPOINT_CHANGED());
}

void ZelVizViewer::RestoreLastMainViewpoint()
{
    if (_lastMainViewpoint) SetMainViewpoint(_lastMainViewpoint);
}

void ZelVizViewer::AddViewpoint(ZelViewpoint* viewpoint, const ZelViewerPlacement placement)
{
    if (!viewpoint) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const auto viewpointAlive = ZelRef<ZelViewpoint>::Share(viewpoint);
    ZelViewpointEditor* editor = viewpoint == _3DViewpoint.Get()   ? _3DViewpointEditor
                                 : viewpoint == _2DViewpoint.Get() ? _2DViewpointEditor
                                                                   : nullptr;
    const auto follow = [&](const char* event, ZelCallbackMethod<ZelVizViewer> method) {
        return ZelSubscription(AddCallback(viewpoint, event, method));
    };
    std::unique_ptr<ViewpointEdition> edition(new ViewpointEdition{
        viewpoint, editor, follow(ZelViewpoint::VIEWPOINT_MODIFIED(), &ZelVizViewer::ViewpointModified),
        follow(ZelViewpoint::VIEWPOINT_DESTROYED(), &ZelVizViewer::ViewpointDestroyed)});
    _viewpointEditionList.Append(edition.get());
    ViewpointEdition* const added = edition.release(); // from here on RemoveViewpoint finds it
    viewpoint->SetViewer(this);
    // Who has heard that its flight stops may have taken it away again.
    if (_viewpointEditionList.Locate(added) < 0) return RemoveViewpoint(viewpoint);
    if (_window) _window->AddViewpoint(viewpoint, placement);

    const bool own = viewpoint == _3DViewpoint.Get() || viewpoint == _2DViewpoint.Get();
    if (!own && !viewpoint->GetIndicator()) viewpoint->AttachDefaultIndicator();
}

bool ZelVizViewer::Shows(const ZelViewpoint& viewpoint) const
{
    if (viewpoint.GetVizViewer() == this) return true; // copies name it, too
    for (int i = 0; const ViewpointEdition* edition = _viewpointEditionList[i]; ++i)
        if (edition->viewpoint == &viewpoint) return true;
    return false;
}

// Several viewers may show a viewpoint, but it knows only the last one that took it.
ZelVizViewer* ZelVizViewer::FindOtherViewer(const ZelViewpoint& viewpoint) const
{
    for (int i = _viewerClass.Count(); --i >= 0;)
        if (_viewerClass[i] != this && _viewerClass[i]->Shows(viewpoint)) return _viewerClass[i];
    return nullptr;
}

void ZelVizViewer::DrawAll(const ZelViewpoint& viewpoint)
{
    for (int i = 0; ZelVizViewer* viewer = _viewerClass[i]; ++i)
        if (viewer->Shows(viewpoint)) viewer->Draw();
}

void ZelVizViewer::DispatchAll(const ZelViewpoint& viewpoint, const char* event)
{
    const list<ZelVizViewer> viewers = _viewerClass; // listeners may end some of them
    for (int i = 0; i < viewers.Count(); ++i)
        if (_viewerClass.Locate(viewers[i]) >= 0 && viewers[i]->Shows(viewpoint)) viewers[i]->Dispatch(event);
}

void ZelVizViewer::ForgetViewpoint(const ZelViewpoint& viewpoint)
{
    for (int i = 0; ZelVizViewer* viewer = _viewerClass[i]; ++i) {
        if (viewer->_mouseDevice) viewer->_mouseDevice->ForgetViewpoint(viewpoint);
        if (viewer->_election) viewer->_election->ForgetViewpoint(viewpoint);
    }
}

void ZelVizViewer::RemoveViewpoint(ZelViewpoint* viewpoint)
{
    if (!viewpoint) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this); // and the viewpoint, whatever callbacks end
    const auto viewpointAlive = ZelRef<ZelViewpoint>::Share(viewpoint);
    if (viewpoint == _mainViewpoint) AbortAllAnimations(1);
    if (viewpoint == _mainViewpoint) { // they may have chosen another one
        _mainViewpoint = nullptr;
        _mainDestroyed = 0;
    }
    if (viewpoint->GetVizViewer() == this) viewpoint->SetViewer(FindOtherViewer(*viewpoint));
    if (_window) _window->RemoveViewpoint(viewpoint); // asks for a frame without it

    for (int i = _viewpointEditionList.Count(); --i >= 0;) {
        if (_viewpointEditionList[i]->viewpoint != viewpoint) continue;
        const std::unique_ptr<ViewpointEdition> edition(_viewpointEditionList.RemoveAt(i));
        if (!edition->editor) continue;
        if (edition->editor == _2DViewpointEditor && viewpoint != _2DViewpoint.Get()) _2DViewpointEditor = nullptr;
        if (edition->editor == _3DViewpointEditor && viewpoint != GetMain3DViewpoint()) _3DViewpointEditor = nullptr;
    }
}

void ZelVizViewer::ViewpointDestroyed(const char*, void* data, ZelNotification*, void*, ZelCallback)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    auto* viewpoint = static_cast<ZelViewpoint*>(data);
    if (viewpoint == _lastMainViewpoint) _lastMainViewpoint = nullptr;
    RemoveViewpoint(viewpoint);
    Draw(); // what ends tells of no change any more
}

// --- Frames ---

void ZelVizViewer::Draw()
{
    if (_window && !_drawRequestLocked) ZelVisualizationScheduler::GetInstance()->DrawRequest(_window.Get());
}

void ZelVizViewer::LockDrawRequest(int lock)
{
    _drawRequestLocked = lock != 0;
    if (!lock || !_window) return;
    const list<ZelViewpoint>& viewpoints = _window->GetViewpoints();
    for (int i = 0; i < viewpoints.Count(); ++i) viewpoints[i]->SetDisplayListPool(nullptr);
}

void ZelVizViewer::GenerateUpdateEvent()
{
    if (_window) _window->GenerateUpdateEvent(0);
}

void ZelVizViewer::SetLastUpdateDuration(const ZelVizDuration* duration)
{
    if (!duration) return;
    _lastUpdateDuration = CopyTree(*duration);
    _lastUpdateDurationMs = float(duration->elapsed);
    if (_window) _window->GetUpdateEvent()->_frameTime = GetLastUpdateDuration();
}

void ZelVizViewer::InterpretUpdate(const char*, void*, ZelNotification* notification, void*, ZelCallback)
{
    if (!notification) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const auto& update = static_cast<ZelUpdateEvent&>(*notification);
    if (!update._durations.empty()) SetLastUpdateDuration(update._durations.front().get());
    if (!update._cullingTimes.empty()) _cullingPerformances = update._cullingTimes;

    const auto event = Make<ZelViewerEvent>(nullptr, nullptr);
    event->_time = update._time;
    event->SetVizViewer(this);
    Dispatch(VIEWER_UPDATE(), event.Get());
    _mouseDevice->FollowFrame(); // last: listeners may have asked for the next one
}

// --- Input ---

void ZelVizViewer::InterpretDeviceEvent(const char*, void*, ZelNotification* event, void*, ZelCallback)
{
    ZelDevice* device = event ? ZelGetDevice(*event) : nullptr;
    if (!device) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (device != _spaceDevice.Get() && event->IsAKindOf(ZelPressEvent::MetaObject())) SetCurrentViewer(this);
    device->InterpretDeviceEvent(event, this);
}

void ZelVizViewer::InterpretKeybdEvent(const char*, void*, ZelNotification* key, void*, ZelCallback)
{
    if (!key) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    SetCurrentViewer(this);
    if (ZelViewpointEditor* editor = _keyboardDevice->GetViewpointEditor()) editor->HandleKeyboardEvent(key, this);
}

// --- Indicators and editors ---

ZelIndicator* ZelVizViewer::SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement)
{
    return placement == ZelForegroundPlacement ? _election->SetForegroundIndicator(indicator)
                                               : _election->SetBackgroundIndicator(indicator);
}

ZelIndicator* ZelVizViewer::GetBackgroundIndicator() const { return _election->GetBackgroundIndicator(); }
ZelIndicator* ZelVizViewer::GetForegroundIndicator() const { return _election->GetForegroundIndicator(); }
ZelIndicator* ZelVizViewer::GetDefaultBackgroundIndicator() const
{
    return _election->GetDefaultIndicator(Is2D(GetMainViewpoint()));
}

ZelViewpointEditor* ZelVizViewer::SetViewpointEditor(ZelViewpointEditor* editor)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelViewpointEditor* before = nullptr;
    const std::pair former(_2DViewpointEditor, _3DViewpointEditor);
    if (!editor) {
        _2DViewpointEditor = _3DViewpointEditor = nullptr;
    } else {
        if (editor->IsAKindOf(Zel2DViewpointEditor::MetaObject()))
            before = std::exchange(_2DViewpointEditor, editor);
        else if (editor->IsAKindOf(Zel3DViewpointEditor::MetaObject()))
            before = std::exchange(_3DViewpointEditor, editor);
        for (int i = 0; ViewpointEdition* edition = _viewpointEditionList[i]; ++i) {
            if (edition->viewpoint != editor->GetViewpoint()) continue;
            edition->editor = editor;
            break;
        }
    }

    const auto event = Make<ZelViewerEvent>(nullptr, nullptr);
    event->SetVizViewer(this);
    const auto link = before ? before->GetLink() : nullptr; // who hears of the end of a drag may end editors, too
    if (before && before != editor && _mouseDevice->GetViewpointEditor() == before)
        _mouseDevice->SetViewpointEditor(nullptr); // ends its drag
    if (link && *link) before->EndActivate(event.Get());
    if (_mainViewpoint) {
        const auto current =
            ZelRef<ZelViewpointEditor>::Share(Is2D(_mainViewpoint) ? _2DViewpointEditor : _3DViewpointEditor);
        for (ZelDevice* device : GetDevices()) device->SetViewpointEditor(current.Get());
        if (current) current->Activate(event.Get());
    }
    DispatchChange(VIEWER_VIEWPOINTEDITOR_SET(), former != std::pair(_2DViewpointEditor, _3DViewpointEditor));
    return link ? *link : nullptr;
}

void ZelVizViewer::SetViewpointEditor(ZelViewpoint* viewpoint, ZelViewpointEditor* editor)
{
    for (int i = 0; ViewpointEdition* edition = _viewpointEditionList[i]; ++i)
        if (edition->viewpoint == viewpoint) edition->editor = editor;
    if (editor) editor->SetVizViewer(this); // it tells the viewer when it ends
}

void ZelVizViewer::ForgetEditor(const ZelViewpointEditor* editor)
{
    for (int i = 0; ViewpointEdition* edition = _viewpointEditionList[i]; ++i)
        if (edition->editor == editor) edition->editor = nullptr;
    for (ZelDevice* device : GetDevices()) device->ForgetEditor(editor);
    if (_2DViewpointEditor == editor) _2DViewpointEditor = nullptr;
    if (_3DViewpointEditor == editor) _3DViewpointEditor = nullptr;
}

void ZelVizViewer::DismissEditor(ZelViewpointEditor* editor)
{
    if (_mouseDevice->GetViewpointEditor() == editor) _mouseDevice->SetViewpointEditor(nullptr);
    ForgetEditor(editor);
}

void ZelVizViewer::SetZelViewer(ZelViewer* viewer)
{
    _zelViewer = viewer;
    for (ZelDevice* device : GetDevices()) device->GetCurrentEvent()->SetViewer(viewer);
}
