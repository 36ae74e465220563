#include "kernel/viewers/ZelVizCameraToolkit.h"

#include "kernel/core/Zel2DBoundingBox.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelViz2DViewer.h"
#include "kernel/viewers/ZelViz3DViewer.h"
#include "kernel/viewpoints/Zel2DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"
#include "kernel/viewpoints/ZelViz2DCamera.h"
#include "kernel/viewpoints/ZelViz3DCamera.h"
#include "platform/framework/ZelColl.h"

#include <algorithm>

namespace {

Zel2DViewpoint* As2D(ZelViewpoint* viewpoint)
{
    const bool is = viewpoint && viewpoint->IsAKindOf(Zel2DViewpoint::MetaObject());
    return is ? static_cast<Zel2DViewpoint*>(viewpoint) : nullptr;
}

Zel3DViewpoint* As3D(ZelViewpoint* viewpoint)
{
    const bool is = viewpoint && viewpoint->IsAKindOf(Zel3DViewpoint::MetaObject());
    return is ? static_cast<Zel3DViewpoint*>(viewpoint) : nullptr;
}

ZelViz2DCamera* As2D(ZelVizCamera* camera)
{
    return camera->IsAKindOf(ZelViz2DCamera::MetaObject()) ? static_cast<ZelViz2DCamera*>(camera) : nullptr;
}

ZelViz3DCamera* As3D(ZelVizCamera* camera)
{
    const int type = camera->GetType();
    const bool hasType = type == ZelCameraPerspective || type == ZelCameraParallel || type == ZelCameraAsViewpoint;
    return hasType && camera->IsAKindOf(ZelViz3DCamera::MetaObject()) ? static_cast<ZelViz3DCamera*>(camera) : nullptr;
}

zel::Screen GetScreen(const ZelVizViewer& viewer)
{
    return viewer.GetSupport() ? viewer.GetSupport()->GetScreen() : zel::Screen{1, 1, 1, 1, {}};
}

void Reframe(Zel3DViewpoint& target, Zel3DViewpoint& main, const ZelVizViewer& viewer)
{
    const zel::Screen window = GetScreen(viewer);
    const ZelGraphicWindow* const support = viewer.GetSupport();
    target.Reframe(window.width, window.height, window.density, window.aspect,
                   support ? ClipSphere(ComputeShownSphere(main, *support), *support) : main.GetBoundingSphere());
}

void Apply(Zel2DViewpoint& viewpoint, ZelViz2DCamera& camera)
{
    viewpoint.BeginModification();
    viewpoint.SetOrigin(ZelMathPoint2Df(camera.GetOrigin()));
    viewpoint.SetZoom(float(camera.GetScale()));
    viewpoint.EndModification(1);
}

void Apply(Zel3DViewpoint& viewpoint, ZelViz3DCamera& camera)
{
    int type = camera.GetType();
    if (type == ZelCameraAsViewpoint) type = viewpoint.IsPerspective() ? ZelCameraPerspective : ZelCameraParallel;

    viewpoint.BeginModification();
    viewpoint.ResetProjectionDirection();
    viewpoint.Set(ZelMathPointf(camera.GetOrigin()), ZelMathDirectionf(camera.GetDirection()),
                  ZelMathDirectionf(camera.GetZenith()));
    const auto distance = float(camera.GetOrigin().DistanceTo(camera.GetTarget()));
    viewpoint.SetFocus(distance > 0 ? distance : 1);
    viewpoint.SetProjectionType(type == ZelCameraPerspective ? ZelPerspective : ZelParallel);
    if (type == ZelCameraParallel && camera.GetZoom() > 0)
        viewpoint.SetZoom(float(camera.GetZoom()));
    else
        viewpoint.SetAngle(float(std::clamp(camera.GetViewAngle(), 1.0, 85.0)));
    viewpoint.EndModification(1);
}

// The part of the drawing that the camera frames. Its maximum counts from its own minimum.
void ReframeOnPart(Zel2DViewpoint& viewpoint, const Zel2DBoundingBox& drawing, ZelViz2DCamera& camera,
                   const zel::Screen& window)
{
    if (!drawing.IsFinite()) return;
    float xFrom, xTo, yFrom, yTo;
    camera.Get2DBoundingBox(xFrom, xTo, yFrom, yTo);
    const float xMin = drawing.xmin + (drawing.xmax - drawing.xmin) * xFrom;
    const float xMax = xMin + (drawing.xmax - xMin) * xTo;
    const float yMin = drawing.ymin + (drawing.ymax - drawing.ymin) * yFrom;
    const float yMax = yMin + (drawing.ymax - yMin) * yTo;
    viewpoint.ReframeOn(xMin, xMax, yMin, yMax, window.width, window.height, window.density, window.aspect);
}

void ApplyToViewer(ZelVizViewer& viewer, Zel2DViewpoint& main, ZelViz2DCamera& camera, bool animated)
{
    const auto copy = ZelRef<Zel2DViewpoint>::Take(animated ? main.CloneAtGoal() : nullptr);
    Zel2DViewpoint& target = animated ? *copy : main;
    target.BeginModification();
    Apply(target, camera);
    if (camera.GetReframe() == 1) ReframeOnPart(target, main.GetBoundingBox(), camera, GetScreen(viewer));
    target.EndModification(1);
    if (animated) viewer.AnimateViewpoint(*copy);
}

void ApplyToViewer(ZelVizViewer& viewer, Zel3DViewpoint& main, ZelViz3DCamera& camera, bool animated)
{
    if (!animated) {
        main.BeginModification();
        Apply(main, camera);
        if (camera.GetReframe() == 1) viewer.Reframe();
        main.EndModification(1);
        return;
    }
    const auto copy = ZelRef<Zel3DViewpoint>::Take(main.CloneAtGoal());
    Apply(*copy, camera);
    if (camera.GetReframe() == 1) Reframe(*copy, main, viewer);
    ZelVisu3DViewpointAnimation::SetAnimationMode(ZelVisu3DViewpointAnimation::NonLinear);
    viewer.AnimateViewpoint(*copy);
    ZelVisu3DViewpointAnimation::SetAnimationMode(ZelVisu3DViewpointAnimation::Linear);
}

// The view turns about what it looks at, and stays as near.
HRESULT TurnTo(ZelVizViewer& viewer, ZelViz3DCamera& standard)
{
    ZelVizCamera* captured = nullptr;
    if (ZelVizCreateCameraFromViewer(&viewer, captured) != S_OK) return E_FAIL;
    const auto view = ZelRef<ZelVizCamera>::Take(captured);
    if (!As3D(captured)) return E_FAIL;
    ZelViz3DCamera& turned = *As3D(captured);
    const ZelMathPoint target = turned.GetTarget();
    const double distance = turned.GetOrigin().DistanceTo(target);
    turned.SetZenith(standard.GetZenith());
    turned.SetOrigin(target - distance * standard.GetDirection());
    turned.SetDirection(standard.GetDirection());
    turned.SetType(ZelCameraAsViewpoint);
    return ZelVizApplyCameraToViewer(&viewer, &turned);
}

} // namespace

// --- Capture ---

HRESULT ZelVizCreateCameraFromViewpoint(ZelViewpoint* viewpoint, ZelVizCamera*& camera)
{
    camera = nullptr;
    if (const Zel2DViewpoint* drawing = As2D(viewpoint)) {
        camera = new ZelViz2DCamera("camera", ZelMathPoint2D(drawing->GetOrigin()), drawing->GetZoom());
    } else if (const Zel3DViewpoint* view = As3D(viewpoint)) {
        auto* const captured =
            new ZelViz3DCamera("camera", ZelMathPoint(view->GetOrigin()), ZelMathDirection(view->GetSightDirection()),
                               ZelMathDirection(view->GetUpDirection()));
        captured->SetTarget(ZelMathPoint(view->GetTarget()));
        captured->SetType(view->IsPerspective() ? ZelCameraPerspective : ZelCameraParallel);
        captured->SetViewAngle(view->GetAngle());
        captured->SetZoom(view->GetZoom());
        camera = captured;
    }
    return camera ? S_OK : E_FAIL;
}

HRESULT ZelVizCreateCameraFromViewer(ZelVizViewer* viewer, ZelVizCamera*& camera)
{
    camera = nullptr;
    if (!viewer) return E_FAIL;
    const bool is2D = viewer->IsAKindOf(ZelViz2DViewer::MetaObject());
    if (!is2D && !viewer->IsAKindOf(ZelViz3DViewer::MetaObject())) return E_FAIL;
    const ZelViewpoint* const main = is2D ? &viewer->GetMainDrawing() : viewer->GetMainViewpoint();
    return ZelVizCreateCameraFromViewpoint(ZelRef<ZelViewpoint>::Take(main->CloneAtGoal()).Get(), camera);
}

// --- Application ---

HRESULT ZelVizApplyCameraToViewpoint(ZelViewpoint* viewpoint, ZelVizCamera* camera, unsigned char reframe)
{
    if (!viewpoint || !camera) return E_FAIL;
    const auto alive = ZelRef<ZelViewpoint>::Share(viewpoint); // it may arrive from a flight, which listeners hear of
    if (Zel2DViewpoint* const drawing = As2D(viewpoint); drawing && As2D(camera)) {
        Apply(*drawing, *As2D(camera));
        return S_OK;
    }
    Zel3DViewpoint* const view = As3D(viewpoint);
    if (!view || !As3D(camera)) return E_FAIL;
    view->BeginModification();
    Apply(*view, *As3D(camera));
    const ZelVizViewer* const viewer = reframe && camera->GetReframe() == 1 ? view->GetVizViewer() : nullptr;
    if (viewer) Reframe(*view, *view, *viewer);
    view->EndModification(1);
    return S_OK;
}

HRESULT ZelVizApplyCameraToViewer(ZelVizViewer* viewer, ZelVizCamera* camera)
{
    if (!viewer || !camera) return E_FAIL;
    const auto alive = ZelRef<ZelVizViewer>::Share(viewer);
    const auto main = ZelRef<ZelViewpoint>::Share(viewer->GetMainViewpoint());
    const bool animated = ZelGetViewpointAnimationMode() && !viewer->IsReplay() && !viewer->IsCapture();
    if (As2D(main.Get()) && As2D(camera))
        ApplyToViewer(*viewer, *As2D(main.Get()), *As2D(camera), animated);
    else if (As3D(main.Get()) && As3D(camera))
        ApplyToViewer(*viewer, *As3D(main.Get()), *As3D(camera), animated);
    else
        return E_FAIL;
    return S_OK;
}

HRESULT ZelVizApplyStandardCamera(ZelVizViewer* viewer, ZelUnicodeString& name)
{
    ZelRawCollPV list;
    HRESULT result = ZelVizCreateStandardCameraList(viewer, list);
    ZelVizCamera* chosen = nullptr;
    for (int i = 1; i <= list.Size() && !chosen; ++i)
        if (static_cast<ZelVizCamera*>(list[i])->GetName() == name) chosen = static_cast<ZelVizCamera*>(list[i]);
    if (result == S_OK && chosen)
        result = As3D(chosen) ? TurnTo(*viewer, *As3D(chosen)) : ZelVizApplyCameraToViewer(viewer, chosen);
    for (int i = 1; i <= list.Size(); ++i) static_cast<ZelVizCamera*>(list[i])->Release();
    return result;
}
