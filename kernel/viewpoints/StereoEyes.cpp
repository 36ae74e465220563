#include "kernel/viewpoints/StereoEyes.h"

#include "kernel/core/Screen.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {
View3D GetOwnView(Zel3DViewpoint& viewpoint, const Zel3DViewpoint& eye, const Screen& window)
{
    const View3D middle = viewpoint.GetView();
    viewpoint.PutBack(eye.GetView());
    if (eye.GetView().frustumMode == View3D::Computed) // the eye itself shows nothing that its planes could fit
        viewpoint.SetNearFar(window.width, window.height, window.density);
    View3D view = viewpoint.GetView();
    view.ComputeObliqueShift();
    viewpoint.PutBack(middle);
    return view;
}

// The picture is a window at the focus, which the eye looks through from beside.
void MoveAside(View3D& view, Frustum& frustum, float aside)
{
    const float shift = aside * frustum.nearDistance / view.focus;
    frustum.left -= shift;
    frustum.right -= shift;
    view.eye += view.right * aside;
    view.Orthogonalize();
}

// Parallel views have no place to look from, but a direction. Seen from a little to the side, the picture is narrower
// than the plane at the focus.
void LookFromBeside(View3D& view, Frustum& frustum, float aside)
{
    const float angle = std::atan(aside / view.focus), slant = std::abs(std::sin(angle));
    const ZelMathPointf target = view.GetTarget();
    const ZelMathVectorf sight = view.sight * std::cos(angle) - view.right * std::sin(angle);
    view.eye = target - sight * view.focus;
    view.sight = ZelMathDirectionf(sight);
    view.Orthogonalize();

    frustum.left *= std::cos(angle);
    frustum.right *= std::cos(angle);
    const float across = std::max(std::abs(frustum.left), std::abs(frustum.right));
    const float along =
        std::max(std::abs(frustum.nearDistance - view.focus), std::abs(frustum.farDistance - view.focus));
    frustum.nearDistance -= (across + along * slant) * slant;
    frustum.farDistance += (across + along * slant) * slant;
}
}

View3D zel::GetViewOfEye(Zel3DViewpoint& viewpoint, Eye eye, float distance, const Screen& window)
{
    Zel3DViewpoint *left = nullptr, *right = nullptr;
    viewpoint.GetStereoViewpoint(&left, &right);
    if (const Zel3DViewpoint* const own = eye == LeftEye ? left : right) return GetOwnView(viewpoint, *own, window);

    View3D view = viewpoint.GetView();
    const float aside = float(eye) * distance * view.focus / 30;
    if (aside == 0 || !std::isfinite(aside)) return view;
    Frustum frustum = view.GetFrustum(viewpoint.GetScreen(window));
    if (view.IsPerspective())
        MoveAside(view, frustum, aside);
    else
        LookFromBeside(view, frustum, aside);
    view.frustum = frustum;
    view.frustumMode = View3D::Explicit;
    return view;
}

void zel::TakeInBothEyes(Zel3DViewpoint& viewpoint, float distance, const Screen& window)
{
    auto* const region = static_cast<Zel3DViewport*>(viewpoint.GetViewport());
    if (!region) return;
    for (const Eye eye : {LeftEye, RightEye}) {
        ZelMathPointf corners[8];
        GetViewOfEye(viewpoint, eye, distance, window).GetCorners(viewpoint.GetScreen(window), corners);
        for (int plane = 0; plane < region->GetPlaneCount(); ++plane) {
            float outside = 0;
            for (const ZelMathPointf& corner : corners)
                outside = std::max(outside, region->DistanceTo(plane, corner.Data()));
            region->SetPlane(plane, region->GetNormal(plane), region->GetConstant(plane) - outside);
        }
    }
}
