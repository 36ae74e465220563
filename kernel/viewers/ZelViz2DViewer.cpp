#include "kernel/viewers/ZelViz2DViewer.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/navigation/Zel2DViewpointEditor.h"
#include "kernel/navigation/ZelBasic3DViewpointEditor.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel2DViewport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelCleaner.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>

using namespace zel;

namespace {
// The client data of ViewpointChanged
enum Motion : intptr_t { Stopped = -1, Modified = 0, Started = 1, Destroyed = 2 };
}

// --- Life ---

ZelViz2DViewer::ZelViz2DViewer(const ZelString& name, const int width, const int height, const unsigned long style)
    : ZelVizViewer(name, width, height, style)
{
    ZelVizViewer::SetMainViewpoint(GetMain2DViewpoint());
    FollowMotion(*GetMain2DViewpoint());
}

void ZelViz2DViewer::FollowMotion(ZelViewpoint& viewpoint)
{
    if (_viewpointCallbacks.contains(&viewpoint)) return; // who listens anew hears later than the application
    const auto follow = [&](const char* event, Motion motion) {
        return ZelSubscription(
            AddCallback(&viewpoint, event, &ZelViz2DViewer::ViewpointChanged, reinterpret_cast<void*>(motion)));
    };
    _viewpointCallbacks[&viewpoint] = {follow(ZelViewpoint::VIEWPOINT_ANIMATION_STARTED(), Started),
                                       follow(ZelViewpoint::VIEWPOINT_MODIFIED(), Modified),
                                       follow(ZelViewpoint::VIEWPOINT_ANIMATION_STOPED(), Stopped),
                                       follow(ZelViewpoint::VIEWPOINT_DESTROYED(), Destroyed)};
}

ZelViz2DViewer::~ZelViz2DViewer()
{
    const zel::Transaction transaction; // else its editors would wait for the user's next one
    _viewpointCallbacks.clear();
    _planeCallbacks = {};
    if (_defaultViewpointEditor) DismissEditor(_defaultViewpointEditor);
    if (_default3DViewpointEditor) DismissEditor(_default3DViewpointEditor);
    ZelCommandDeletion(_defaultViewpointEditor);
    ZelCommandDeletion(_default3DViewpointEditor);
}

void ZelViz2DViewer::Create(_WidgetRec* widget)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    ZelVizViewer::Create(widget);
    if (!_localTransformation) return;
    _defaultViewpointEditor =
        new Zel2DViewpointEditor("Default2DViewpointEditor", *GetMain2DViewpoint(), Zel2DViewpointEditor::Everything);
    _default3DViewpointEditor =
        new ZelBasic3DViewpointEditor("Default3DViewpointEditor", *_3DViewpoint, ZelBasic3DViewpointEditor::TurnAround);
    SetViewpointEditor(_3DViewpoint.Get(), _default3DViewpointEditor);
    SetViewpointEditor(GetMain2DViewpoint(), _defaultViewpointEditor);
    SetMainViewpoint(GetMain2DViewpoint()); // which puts the editor to work
}

void ZelViz2DViewer::SetMainViewpoint(ZelViewpoint* viewpoint)
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this); // and the viewpoint, whatever callbacks end
    const auto viewpointAlive = ZelRef<ZelViewpoint>::Share(viewpoint);
    if (viewpoint && viewpoint != _mainViewpoint && !viewpoint->Is3D()) {
        FollowMotion(*viewpoint);
        AbortAllAnimations(1);   // those of other windows go on
        SaveNewView(*viewpoint); // it may have moved while another one was in use, and listeners may move it now
    }
    ZelVizViewer::SetMainViewpoint(viewpoint);
}

void ZelViz2DViewer::RestoreLastMainViewpoint()
{
    SetMainViewpoint(_lastMainViewpoint ? _lastMainViewpoint : GetMain2DViewpoint());
}

void ZelViz2DViewer::ViewpointChanged(const char*, void* data, ZelNotification*, void* motion, ZelCallback)
{
    auto* viewpoint = static_cast<ZelViewpoint*>(data);
    const auto kind = Motion(reinterpret_cast<intptr_t>(motion));
    if (kind == Destroyed) _viewpointCallbacks.erase(viewpoint);
    if (!_window || kind == Destroyed) return;
    const bool isMain = viewpoint == &GetMainDrawing(); // when it stops, another one may be it
    if (kind == Modified) {
        if (isMain && _record2DHistory) SaveNewView(*viewpoint);
        return;
    }
    if (kind == Started ? !isMain || !_moving.insert(viewpoint).second : !_moving.erase(viewpoint)) return;
    if (_moving.empty())
        _window->SetQualityInMotion({});
    else
        _window->SetQualityInMotion(ZelSupport::Quality{_dynamicLOD, _dynamicPixelCulling});
    _record2DHistory = _moving.empty();
    if (_record2DHistory) SaveNewView(GetMainDrawing()); // it may have come to rest before the others
}

// --- What is shown ---

void ZelViz2DViewer::ReframeOn(const float xmin, const float xmax, const float ymin, const float ymax)
{
    if (!_window) return;
    const zel::Screen s = _window->GetScreen();
    GetMain2DViewpoint()->ReframeOn(xmin, xmax, ymin, ymax, s.width, s.height, s.density, s.aspect);
}

void ZelViz2DViewer::ReframeAllViewpoints()
{
    if (!_window) return;
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const zel::Screen s = _window->GetScreen();
    Zel2DViewpoint& main = *GetMain2DViewpoint();
    main.BeginModification();
    main.Reframe(s.width, s.height, s.density, s.aspect);

    float xmin, xmax, ymin, ymax;
    GetViewport(xmin, xmax, ymin, ymax);
    Zel2DBoundingBox shown(xmin, xmax, ymin, ymax);
    const auto isBetween = [](float low, float value, float high) { return low < value && value < high; };
    for (int i = 0; const ViewpointEdition* edition = _viewpointEditionList[i]; ++i) {
        if (!edition->viewpoint->IsAKindOf(Zel2DViewpoint::MetaObject())) continue;
        if (edition->viewpoint == GetOverlayViewpoint()) continue; // it counts in pixels
        const Zel2DBoundingBox other = static_cast<Zel2DViewpoint*>(edition->viewpoint)->GetBoundingBox();
        if (!other.IsFinite()) continue;
        if (isBetween(shown.xmin, other.xmin, shown.xmax) || isBetween(shown.xmin, other.xmax, shown.xmax) ||
            isBetween(shown.ymin, other.ymin, shown.ymax) || isBetween(shown.ymin, other.ymax, shown.ymax))
            shown += other;
    }
    ReframeOn(shown.xmin, shown.xmax, shown.ymin, shown.ymax);
    main.EndModification(1);
}

void ZelViz2DViewer::GetViewport(float& xmin, float& xmax, float& ymin, float& ymax) const
{
    if (!_window) return;
    const zel::Screen s = _window->GetScreen();
    GetMain2DViewpoint()->CreateViewport(s.width, s.height, s.density, s.aspect);
    static_cast<Zel2DViewport*>(GetMain2DViewpoint()->GetViewport())->GetParameter(&xmin, &xmax, &ymin, &ymax);
}

Zel2DBoundingBox ZelViz2DViewer::GetGlobal2DBoundingBox() { return GetMain2DViewpoint()->GetBoundingBox(); }

ZelMathPoint2Df ZelViz2DViewer::GetPixelCoordinates(const ZelMathPoint2Df& point) const
{
    ZelMathPoint2Df pixel = point;
    if (!_window) return pixel;
    const zel::Screen s = _window->GetScreen();
    GetMain2DViewpoint()->ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, s.width, s.height, s.density,
                                                s.aspect);
    return pixel;
}

ZelMathPoint2Df ZelViz2DViewer::GetModelCoordinates(const ZelMathPoint2Df& pixel) const
{
    ZelMathPoint2Df point = pixel;
    if (!_window) return point;
    const zel::Screen s = _window->GetScreen();
    GetMain2DViewpoint()->ComputeModelFromPixel(pixel.x, pixel.y, point.x, point.y, s.width, s.height, s.density,
                                                s.aspect);
    return point;
}

// --- The 3D view of the drawing's plane ---

void ZelViz2DViewer::SetPlane(const ZelMathPlane& plane)
{
    _plane = std::make_unique<ZelMathPlane>(plane);
    const auto follow = [this](ZelBaseUnknown* publisher, const char* event) {
        return ZelSubscription(AddCallback(publisher, event, &ZelViz2DViewer::Update3DMainViewpoint));
    };
    _planeCallbacks = {follow(GetMain2DViewpoint(), ZelViewpoint::VIEWPOINT_MODIFIED())};
    if (_window) _planeCallbacks[1] = follow(_window.Get(), ZelGraphicWindow::GRAPHICWINDOW_RESIZE());
    LookAtPlane();
}

void ZelViz2DViewer::LookAtPlane()
{
    const auto alive = ZelRef<ZelVizViewer>::Share(this);
    const Zel2DViewpoint& drawing = *GetMain2DViewpoint();
    ZelMathPoint2Df middle = drawing.GetOrigin();
    float zoom = drawing.GetZoom(); // half the window's height shows 1 / zoom
    if (_window) {
        const zel::Screen s = _window->GetScreen(), own = drawing.GetScreen(s);
        middle = GetModelCoordinates(own.GetMiddle());
        zoom = 2 / (own.height * GetMain2DViewpoint()->GetScaleFactor(s.width, s.height, s.density, s.aspect));
    }

    Zel3DViewpoint& view = *GetMain3DViewpoint();
    const auto viewAlive = ZelRef<ZelViewpoint>::Share(&view);
    ZelMathDirection right, up;
    _plane->GetDirections(right, up);
    const Zel3x3Matrix& turn = drawing.GetMatrix(); // of the drawing against the window
    const ZelMathVector2Df upwards = turn * ZelMathPoint2Df(0, 1) - turn * ZelMathPoint2Df(0, 0);
    const double distance = view.GetBoundingSphere().radius;
    const ZelMathPoint eye =
        _plane->GetOrigin() + distance * _plane->GetNormal() + double(middle.x) * right + double(middle.y) * up;
    view.BeginModification();
    view.SetProjectionType(ZelParallel);
    view.Set(ZelMathPointf(eye), ZelMathDirectionf(-_plane->GetNormal()),
             ZelMathDirectionf(ZelMathDirection(double(upwards.x) * right + double(upwards.y) * up)));
    view.SetFocus(float(distance));
    view.SetZoom(zoom);
    view.EndModification(1);
}
