#include "kernel/viewers/ZelViz3DViewer.h"

#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/interaction/ZelMouseDevice.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/ZelBasic3DViewpointEditor.h"
#include "kernel/navigation/ZelViewpointIndicator.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ViewerAxis.h"
#include "kernel/viewers/ViewerScalePlane.h"
#include "kernel/viewers/ViewerScaleText.h"
#include "kernel/viewers/ZelVRImmersionManager.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"

#include <algorithm>
#include <numbers>
#include <utility>

using namespace zel;

namespace {

// The client data of ViewpointChanged
enum Motion : intptr_t { Stopped = -1, Modified = 0, Started = 1, Destroyed = 2 };

Zel2DViewpointEditor* MakeDefault2DEditor(Zel2DViewpoint& viewpoint, bool picks)
{
    constexpr const char* name = "Default2DViewpointEditor";
    constexpr auto mode = Zel2DViewpointEditor::Everything;
    return picks ? new Zel2DPickViewpointEditor(name, viewpoint, mode)
                 : new Zel2DViewpointEditor(name, viewpoint, mode);
}

void* AsClientData(Motion motion) { return reinterpret_cast<void*>(motion); }

}

// --- Life ---

ZelViz3DViewer::ZelViz3DViewer(const ZelString& name, const int width, const int height, const unsigned long style)
    : ZelVizViewer(name, width, height, style),
      _navigationNotification(ZelRef<ZelNotification>::Take(new ZelNotification)),
      _immersionManager(ZelRef<ZelVRImmersionManager>::Take(new ZelVRImmersionManager(this))),
      _isScaleWanted(ZelGetDisplayCurrentScale())
{
    ZelVizViewer::SetMainViewpoint(GetMain3DViewpoint());
    FollowMotion(*GetMain3DViewpoint());
    FollowMotion(*GetMain2DViewpoint());
}

ZelViz3DViewer::~ZelViz3DViewer()
{
    const zel::Transaction transaction; // else its editors would wait for the user's next one
    _manipulation.Stop();
    _axis = nullptr;
    _scaleText = nullptr;
    _scalePlane = nullptr;
    _viewpointCallbacks.clear();
    if (_default3DViewpointEditor) DismissEditor(_default3DViewpointEditor);
    if (_default2DViewpointEditor) DismissEditor(_default2DViewpointEditor);
    ZelCommandDeletion(_default3DViewpointEditor);
    ZelCommandDeletion(_default2DViewpointEditor);
}

void ZelViz3DViewer::Create(_WidgetRec* widget)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelVizViewer::Create(widget);
    if (!_localTransformation) return;

    Zel3DViewpoint* viewpoint3D = GetMain3DViewpoint();
    _default3DViewpointEditor =
        new ZelBasic3DViewpointEditor("Default3DViewpointEditor", *viewpoint3D, ZelBasic3DViewpointEditor::TurnAround);
    _3DViewpointEditor = _default3DViewpointEditor;
    SetViewpointEditor(_3DViewpoint.Get(), _3DViewpointEditor);
    _default2DViewpointEditor = MakeDefault2DEditor(*GetMain2DViewpoint(), GetPickEditor());
    _2DViewpointEditor = _default2DViewpointEditor;
    SetViewpointEditor(_2DViewpoint.Get(), _2DViewpointEditor);

    SetViewpointEditor(GetMainViewpoint() == viewpoint3D ? _3DViewpointEditor : _2DViewpointEditor);
    SetNavigationStyle(GetNavigationStyle());
    SetReferenceAxis(IsReferenceAxis());
    SetCurrentScaleDisplay(_isScaleWanted);
}

void ZelViz3DViewer::SetDefault2DViewpointEditor(Zel2DViewpointEditor* editor)
{
    Zel2DViewpointEditor* before = std::exchange(_default2DViewpointEditor, editor);
    if (!before || before == editor) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    // The old one is in use until somebody takes it out.
    if (GetMouseDevice()->GetViewpointEditor() == before) GetMouseDevice()->SetViewpointEditor(nullptr);
    for (int i = 0; ViewpointEdition* edition = (*GetViewpointEditionList())[i]; ++i)
        if (edition->editor == before) edition->editor = editor;
    if (_2DViewpointEditor == before) {
        if (editor)
            SetViewpointEditor(editor);
        else
            ForgetEditor(before);
    }
    ZelCommandDeletion(before);
}

// --- Main viewpoint ---

void ZelViz3DViewer::FollowMotion(ZelViewpoint& viewpoint)
{
    if (_viewpointCallbacks.contains(&viewpoint)) return; // who listens anew hears later than the application
    const auto follow = [&](const char* event, Motion motion) {
        return ZelSubscription(AddCallback(&viewpoint, event, &ZelViz3DViewer::ViewpointChanged, AsClientData(motion)));
    };
    _viewpointCallbacks[&viewpoint] = {follow(ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(), Started),
                                       follow(ZelViewpoint::VIEWPOINT_MODIFIED(), Modified),
                                       follow(ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(), Stopped),
                                       follow(ZelViewpoint::VIEWPOINT_DESTROYED(), Destroyed)};
}

void ZelViz3DViewer::SetMainViewpoint(ZelViewpoint* viewpoint)
{
    if (viewpoint == GetMainViewpoint()) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this); // and the viewpoint, whatever callbacks end
    const auto viewpointAlive = ZelRef<ZelViewpoint>::Share(viewpoint);
    if (viewpoint) {
        StopViewpointManipulation(); // it was chosen for the one before
        FollowMotion(*viewpoint);
        AbortAllAnimations(1);   // those of other windows go on
        SaveNewView(*viewpoint); // it may have moved while another one was in use, and listeners may move it now
    }
    ZelVizViewer::SetMainViewpoint(viewpoint);
    if (viewpoint && viewpoint->Is3D()) { // they follow the new one
        if (_axis) _axis = std::make_unique<ViewerAxis>(*this, _isAxisPickable), WaitForClicksOnAxis();
        if (_scalePlane) _scalePlane->Update(); // gives it the scale that the text tells
        if (_scaleText) _scaleText = std::make_unique<ViewerScaleText>(*this);
    }
    UpdateLighting();
    Draw();
}

void ZelViz3DViewer::UpdateLighting()
{
    const list<ViewpointEdition>& editions = *GetViewpointEditionList();
    for (int i = 0; const ViewpointEdition* edition = editions[i]; ++i) {
        if (edition->viewpoint != GetMainViewpoint() || !edition->editor) continue;
        const int dim = !edition->editor->IsAKindOf(Zel3DViewpointEditor::MetaObject());
        if (dim == _ambientOverridden) continue;
        _ambientOverridden = dim;
        if (_window) _window->DimScene(dim);
    }
}

void ZelViz3DViewer::RestoreLastMainViewpoint()
{
    SetMainViewpoint(_lastMainViewpoint ? _lastMainViewpoint : GetMain3DViewpoint());
}

void ZelViz3DViewer::MainViewpointChanged(ZelCommand*, ZelNotification*, void*)
{
    if (GetMainViewpoint() == GetMain3DViewpoint())
        SetMainViewpoint(GetMain2DViewpoint());
    else if (_lastMainViewpoint && _lastMainViewpoint->Is3D())
        RestoreLastMainViewpoint();
    else
        SetMainViewpoint(GetMain3DViewpoint());
}

void ZelViz3DViewer::StartMotion(const ZelViewpoint& viewpoint, bool is3D)
{
    if (_moving.empty()) {
        _window->SetQualityInMotion(ZelSupport::Quality{_dynamicLOD, _dynamicPixelCulling});
        if (ZelGetMinimumFPSMode()) _window->SetMotion(1);
    }
    _moving.insert(&viewpoint);
    (is3D ? _record3DHistory : _record2DHistory) = 0;
    _window->SetInMotion(is3D ? ZelSupport::HiddenLinesAreEdges : ZelSupport::DetailIsLeftOut, true);
}

void ZelViz3DViewer::StopMotion(const ZelViewpoint& viewpoint)
{
    if (!_moving.erase(&viewpoint) || !_moving.empty()) return;
    _window->SetQualityInMotion({});
    if (_window->IsInMotion()) _window->SetMotion(0); // whatever the user has chosen meanwhile
    _window->SetInMotion(ZelSupport::HiddenLinesAreEdges | ZelSupport::DetailIsLeftOut, false);
    _record3DHistory = _record2DHistory = 1;
    if (_mainViewpoint) SaveNewView(*_mainViewpoint); // it may have come to rest before the others
}

void ZelViz3DViewer::ViewpointChanged(const char*, void* data, ZelNotification*, void* motion, ZelCallback)
{
    auto* viewpoint = static_cast<ZelViewpoint*>(data);
    const auto kind = Motion(reinterpret_cast<intptr_t>(motion));
    if (kind == Destroyed) _viewpointCallbacks.erase(viewpoint);
    if (!_window || kind == Destroyed) return;
    if (kind == Stopped) return StopMotion(*viewpoint); // whoever is the main one by now
    if (viewpoint != GetMainViewpoint() && _window->GetViewpoints().Locate(viewpoint) < 0) return; // it has left

    const auto alive = ZelRef<ZelVizViewer>::Share(this); // who hears of a new view may end it
    const bool isMain3D = viewpoint == GetMain3DViewpoint(), isMain2D = viewpoint == &GetMainDrawing();
    if (kind == Started) { // other drawings may stand beside the scene, which stays as it is
        if (viewpoint->Is3D() || viewpoint == GetMain2DViewpoint()) StartMotion(*viewpoint, viewpoint->Is3D());
    } else if ((isMain3D && _record3DHistory) || (isMain2D && _record2DHistory)) {
        SaveNewView(*viewpoint);
    }
    if (kind == Modified && isMain3D && _scalePlane) _scalePlane->Update();
}

void ZelViz3DViewer::ReframeOn(const Zel3DBoundingSphere& sphere)
{
    if (!_window) return;
    GetMain3DViewpoint()->Reframe(_window->GetWidth(), _window->GetHeight(), _window->GetPixelDensity(),
                                  _window->GetPixelAspect(), ClipSphere(sphere, *_window));
}

Zel3DBoundingSphere ZelViz3DViewer::GetGlobalBoundingSphere() const
{
    return GetMain3DViewpoint()->GetBoundingSphere();
}

// --- Navigation ---

void ZelViz3DViewer::SetNavigationStyle(const int style)
{
    const bool isNews = std::exchange(_navigationStyle, style) != style;
    if (!_default3DViewpointEditor) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const struct {
        ZelBasic3DViewpointEditor::Mode mode;
        const char* event;
    } styles[] = {{ZelBasic3DViewpointEditor::TurnAround, NAVIGATION_TURN_AROUND_ACTIVATED()},
                  {ZelBasic3DViewpointEditor::Walk, NAVIGATION_WALK_ACTIVATED()},
                  {ZelBasic3DViewpointEditor::Fly, NAVIGATION_FLY_ACTIVATED()}};
    if (style >= 0 && style < int(std::size(styles))) {
        _default3DViewpointEditor->SetMode(styles[style].mode);
        DispatchChange(styles[style].event, isNews, _navigationNotification.Get());
    }
    Draw();
}

void ZelViz3DViewer::ChangeFlySpeed(int step)
{
    if (!_default3DViewpointEditor) return;
    const float speed = _default3DViewpointEditor->GetSpeed();
    _default3DViewpointEditor->ChangeSpeed((step > 0 ? speed : speed * 0.5f) * std::numbers::sqrt2_v<float>);
}

void ZelViz3DViewer::SetGround(const ZelMathDirectionf& vertical, const ZelMathDirectionf& north)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const bool isNews = !(_north == north && GetMain3DViewpoint()->GetGravityDirection() == vertical);
    _north = north;
    GetMain3DViewpoint()->SetGravityDirection(vertical);
    GetMain3DViewpoint()->SetVertical(vertical); // last: the history takes both from here
    const auto notification = ZelRef<ZelNotification>::Take(new ZelNotification);
    DispatchChange(NAVIGATION_GROUND_CHANGE(), isNews, notification.Get());
}

ZelMathDirectionf ZelViz3DViewer::GetVertical() const
{
    const auto* editor = static_cast<Zel3DViewpointEditor*>(_3DViewpointEditor);
    if (editor && editor->IsHorizontalLocked()) return editor->GetLastGravity();
    return GetMain3DViewpoint()->GetGravityDirection();
}

// --- Motions from a menu ---

void ZelViz3DViewer::StartViewpointManipulation(const ViewpointManipulationType type)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    StopViewpointManipulation();
    constexpr const char* name = "ViewpointAction";
    ZelViewpointEditor* editor;
    if (ZelViewpoint* main = GetMainViewpoint(); main->Is3D()) {
        using Editor = ZelBasic3DViewpointEditor;
        static constexpr Editor::Mode modes[] = {Editor::Examine,  Editor::AxisRotation, Editor::ViewpointDefinition,
                                                 Editor::Pan,      Editor::Zoom,         Editor::Tilt,
                                                 Editor::ZoomArea, Editor::DirectFly,    Editor::DirectWalk};
        if (type < 0 || type >= int(std::size(modes))) return;
        auto* editor3D = new Editor(name, static_cast<Zel3DViewpoint&>(*main), modes[type]);
        if (_default3DViewpointEditor) editor3D->ChangeSpeed(_default3DViewpointEditor->GetSpeed());
        if (type == ZelTurnViewpointAboutAxis) editor3D->TakeRotateAxis(_default3DViewpointEditor);
        editor = editor3D;
    } else {
        using Editor = Zel2DViewpointEditor;
        if (type != ZelPanViewpoint && type != ZelZoomViewpoint && type != ZelZoomIntoArea) return;
        const auto mode = type == ZelPanViewpoint    ? Editor::Pan
                          : type == ZelZoomViewpoint ? Editor::Zoom
                                                     : Editor::Rectangle;
        editor = new Editor(name, static_cast<Zel2DViewpoint&>(*main), mode);
    }
    ZelViewpointIndicator* indicator = _manipulation.Start(editor);
    AddAnalyseNotificationCB(
        indicator, ZelManipulator::GetZelEndManipulate(),
        static_cast<void (ZelViz3DViewer::*)(ZelCommand*, ZelNotification*, void*)>(&ZelViz3DViewer::EndManipulate));
}

void ZelViz3DViewer::StopViewpointManipulation()
{
    if (!_manipulation.GetEditor()) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    _manipulation.Stop();
    GetMouseDevice()->LookAgain(); // whoever is under the pointer shows his cursor again
}

// Nobody else may get hold of the motion's own indicator, which ends with it.
ZelIndicator* ZelViz3DViewer::SetIndicator(ZelIndicator* indicator, const ZelViewerPlacement placement)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    if (placement == ZelForegroundPlacement) StopViewpointManipulation();
    return ZelVizViewer::SetIndicator(indicator, placement);
}

void ZelViz3DViewer::UnreferenceManipulator(ZelManipulator* manipulator)
{
    _manipulation.Forget(manipulator);
    ZelVizViewer::UnreferenceManipulator(manipulator);
}

void ZelViz3DViewer::EndManipulate(ZelCommand*, ZelNotification*, void*)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    StopViewpointManipulation();
    if (_default3DViewpointEditor && _default3DViewpointEditor->GetMode() == ZelBasic3DViewpointEditor::Walk)
        _default3DViewpointEditor->LockHorizontal();
    Dispatch(NAVIGATION_VIEWPOINT_ACTION_ENDED(), _navigationNotification.Get());
}

// --- Overlays ---

void ZelViz3DViewer::SetReferenceAxis(int on)
{
    _isAxisWanted = on;
    if (!on) {
        _axis = nullptr;
    } else if (!_axis && _window) {
        _axis = std::make_unique<ViewerAxis>(*this, _isAxisPickable);
        WaitForClicksOnAxis();
    }
}

void ZelViz3DViewer::WaitForClicksOnAxis()
{
    AddAnalyseNotificationCB(_axis->GetManipulator(), ZelManipulator::GetZelActivate(),
                             &ZelViz3DViewer::MainViewpointChanged);
}

void ZelViz3DViewer::SetAxisPickable(int on)
{
    _isAxisPickable = on;
    if (_axis) _axis->SetPickable(on);
}

void ZelViz3DViewer::SetCurrentScaleDisplay(int on)
{
    _isScaleWanted = on;
    if (!on)
        _scaleText = nullptr;
    else if (!_scaleText)
        _scaleText = std::make_unique<ViewerScaleText>(*this);
}

void ZelViz3DViewer::RefreshCurrentScaleTextRep()
{
    if (_scaleText) _scaleText->Update();
}

void ZelViz3DViewer::ActivateScalePlane(const int on, const float scale, const float width, const float height,
                                        const int inScene, const float widthStep, const float heightStep)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this); // the ruler may end a flight
    _scalePlane = nullptr;
    if (on) {
        const ViewerScalePlane::Size size{scale, width, height, widthStep, heightStep};
        _scalePlane = std::make_unique<ViewerScalePlane>(*this, size, inScene);
        RefreshCurrentScaleTextRep();
    }
    Draw();
}

// --- Handed on to the window ---

void ZelViz3DViewer::AddClippingPlane(const int count, const float* points, const float* normals, const int mode)
{
    if (_window) _window->AddClippingPlane(count, points, normals, mode);
}

void ZelViz3DViewer::RemoveClippingPlane()
{
    if (_window) _window->RemoveClippingPlane();
}

void ZelViz3DViewer::AddCullingBox(const int count, const float* points, const float* normals)
{
    if (_window) _window->SetBoxPointAndNormal(count, points, normals);
}

int ZelViz3DViewer::IsFogOn() const { return _window ? _window->GetFogMode() : 0; }

void ZelViz3DViewer::SetFogMode(const int mode)
{
    if (_window) _window->SetFogMode(mode);
}
