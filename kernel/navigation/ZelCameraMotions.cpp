#include "kernel/navigation/ZelCameraMotions.h"

#include "kernel/core/ZelVectorTests.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <algorithm>

using namespace zel;

PointerRay ZelGetPointerRay(const ZelMathPoint2Df& pixel, const View3D& view, const zel::Screen& screen)
{
    PointerRay ray;
    view.ToModel(pixel, screen, ray.nearPoint, ray.farPoint);
    return ray;
}

ZelMathPointf PointerRay::GetPointAt(const View3D& view, float distance) const
{
    const ZelMathVectorf along = farPoint - nearPoint;
    const float depth = along * view.sight;
    if (!(depth > 0)) return view.eye + view.sight * distance;
    return nearPoint + along * ((distance - (nearPoint - view.eye) * view.sight) / depth);
}

void ZelTransform(View3D& view, const Zel4x4Matrix& matrix)
{
    view.Transform(matrix);
    view.Orthogonalize();
}

void ZelSetFocus(View3D& view, float focus)
{
    if (focus > ZelGetDefaultTolerance().small) view.focus = focus;
}

void ZelZoomByStep(View3D& view, float forwards, const Zel3DViewpoint& viewpoint)
{
    if (view.IsPerspective() || forwards == 0) return;
    constexpr float smallest = 0.01f;
    const float zoom = view.GetZoom() * std::max(1 + forwards / view.focus, smallest);
    view.SetZoom(std::clamp(zoom, viewpoint.GetMinimumZoomBound(), viewpoint.GetMaximumZoomBound()));
}

// How far the view may nod so that up never gets below the horizon: users look straight up or down, not over their
// heads. The angles go from up to the vertical.
static double LimitNod(double now, double nod)
{
    double then = now + nod;
    if (then < 0) then += Zel2PI;
    if (then > Zel2PI) then -= Zel2PI;
    if (then > ZelPIBY2 && then <= ZelPI) then = ZelPIBY2;
    if (then > ZelPI && then <= 3 * ZelPIBY2) then = 3 * ZelPIBY2;
    return then - now;
}

void ZelTurnAroundTarget(View3D& view, const ZelMathVectorf& angles, const ZelMathDirectionf& vertical)
{
    if (double(angles.Norm()) <= ZelGetDefaultTolerance().small) return;
    if (view.gravityMode == ZelNoGravity)
        return ZelTransform(view, Zel4x4Matrix(view.eyeToModel * angles, view.GetTarget()));
    const bool isUpsideDown = view.gravityMode != ZelGravityAtOnce && vertical * view.up <= 0;
    ZelNodAndTurn(view, angles.x, isUpsideDown ? -angles.y : angles.y, vertical);
}

void ZelNodAndTurn(View3D& view, float nod, float turn, const ZelMathDirectionf& vertical)
{
    if (view.gravityMode == ZelGravityAtOnce)
        nod = float(LimitNod(Value_angle(view.up, vertical, view.right), double(nod)));
    const ZelMathPointf target = view.GetTarget();
    ZelTransform(view, Zel4x4Matrix((view.sight ^ view.up) * nod, target) * Zel4x4Matrix(vertical * turn, target));
    view.SetVertical(vertical);
}
