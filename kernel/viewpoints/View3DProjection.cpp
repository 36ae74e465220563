// From the camera to the window and back: clipping planes, frustum, pixels, the visible region.
#include "kernel/core/Screen.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/viewpoints/View3D.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/commands/ZelRecord.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>

using namespace zel;

// --- Zoom: narrows the view angle at constant focus ---

float View3D::GetZoom() const
{
    const float half = tangent * focus;
    return half == 0 ? 1 : 1 / half;
}

void View3D::SetZoom(float zoom)
{
    const float scaled = zoom * focus;
    tangent = scaled == 0 ? 1 : 1 / scaled;
    angle = float(std::atan(double(tangent)) * ZelRadianToDegree);
}

// --- Clipping planes ---

float View3D::GetNearPlane() const
{
    if (frustumMode != Computed) return frustum.nearDistance;
    float distance = nearDistance;
    if (clippingMode == 1 || clippingMode == 3) distance = clippingNear;
    if (clippingMode == 2) distance = std::min(distance, clippingFar);
    // Only a parallel view with clipping values of its own may start behind the eye.
    return IsPerspective() || clippingMode == 0 ? std::max(distance, minimumNear) : distance;
}

float View3D::GetFarPlane() const
{
    if (frustumMode != Computed) return frustum.farDistance;
    return std::max(clippingMode == 2 || clippingMode == 3 ? clippingFar : farDistance, GetNearPlane());
}

namespace {
// Recordings below this level chose the smallest near distance by the size of the scene.
bool UsesSceneSizeForNear()
{
    static const bool uses = [] {
        const ZelRecord* record = ZelRecord::GetMain();
        if (!record || !record->IsReplay()) return false;
        int level = 0;
        record->GetSoftwareRecordLevel("UQDRecordLevel", &level);
        return level < 23;
    }();
    return uses;
}

// The nearer the plane, the less is left of the depth buffer for the rest. Small scenes get a share of their size.
float ChooseMinimumNear(float size, float farDistance, float fromOrigin, int depthBits)
{
    const float chosen = size > 1e7f    ? 1e-4f * size
                         : size > 50000 ? 1000
                         : size > 5000  ? 100
                         : size > 500   ? 10
                         : size > 50    ? 1
                                        : std::min(0.1f, std::max(0.02f * size, 2e-5f * farDistance));
    // Floats have digits for what stands a step away, wherever one looks in a landscape in metres. Closer than that,
    // large scenes are rounded, and so are places far from the origin; but there, what is a metre away stays.
    constexpr int floats = 32;
    if (depthBits >= floats && !UsesSceneSizeForNear())
        return std::min(chosen, std::max({0.1f, 1e-5f * farDistance, std::min(1e-5f * fromOrigin, 1.f)}));
    return depthBits < 24 && 10 * chosen < farDistance ? 10 * chosen : chosen;
}
}

void View3D::FitPlanes(const Zel3DBoundingSphere& shown, const zel::Screen& screen, int depthBits)
{
    if (!shown.IsFinite()) // nothing, or only endless lines
        return FitPlanes({GetTarget(), 10 * focus, 0}, screen, depthBits);
    const float depth = (shown.center - eye) * sight;
    const float scale = IsPerspective() ? std::abs(depth) : std::max(std::abs(depth), focus);
    const double unitsPerPixel = scale == 0 ? 1 : scale * double(tangent) / (screen.height / 2);
    float margin = float((shown.radius + shown.pixelSize * screen.density * unitsPerPixel) * 1.05);
    if (margin == 0) margin = float(screen.density * unitsPerPixel);
    if (!std::isfinite(depth - margin) || !std::isfinite(depth + margin)) return;
    nearDistance = depth - margin;
    farDistance = depth + margin;

    if (!IsPerspective())
        minimumNear = depth - margin;
    else if (clippingMode != 1 && clippingMode != 3)
        minimumNear =
            ChooseMinimumNear(UsesSceneSizeForNear() ? margin : focus, farDistance, eye.DistanceTo({}), depthBits);

    if (!(rulerScale > 0)) return;
    const float ruler = IsPerspective() ? rulerScale * screen.height / (2 * tangent * screen.density) : focus;
    const float room = 0.1f * std::abs(ruler);
    nearDistance = std::min(nearDistance, ruler - room);
    farDistance = std::max(farDistance, ruler + room);
    minimumNear = std::min(minimumNear, ruler - room);
}

// --- Frustum ---

// The part of the plane at a distance that the picture shows: its middle, and half its sides.
View3D::Window View3D::GetWindow(float distance, float ratio) const
{
    if (frustumMode != Computed) {
        const Frustum& f = frustum;
        const float growth = IsPerspective() ? distance / f.nearDistance : 1;
        return {(f.left + f.right) / 2 * growth, (f.bottom + f.top) / 2 * growth, (f.right - f.left) / 2 * growth,
                (f.top - f.bottom) / 2 * growth};
    }
    const float half = (IsPerspective() ? distance : focus) * tangent;
    if (!IsPerspective() || obliqueShift == ZelMathVectorf()) return {0, 0, half * ratio, half};
    const float growth = distance / GetNearPlane();
    const float aside = half * obliqueSide * (obliqueRatio - ratio);
    return {obliqueShift.x * growth + aside, obliqueShift.y * growth, half * ratio, half};
}

Frustum View3D::GetFrustum(const zel::Screen& screen) const
{
    if (frustumMode != Computed) return frustum;
    const float distance = GetNearPlane();
    const Window w = GetWindow(distance, screen.GetRatio());
    return {w.x - w.halfWidth, w.x + w.halfWidth, w.y - w.halfHeight, w.y + w.halfHeight, distance, GetFarPlane()};
}

void View3D::SetFrustum(const Frustum& bounds)
{
    if (bounds.nearDistance == 0) return;
    frustum = bounds;
    const double distance = IsPerspective() ? bounds.nearDistance : focus; // where the picture has that height
    tangent = float((double(bounds.top) - bounds.bottom) / (2 * distance));
    angle = float(std::atan(double(tangent)) * ZelRadianToDegree);
    obliqueShift = {(bounds.left + bounds.right) / 2, (bounds.bottom + bounds.top) / 2, 0};
    projectionDirection = eyeToModel * ZelMathDirectionf(obliqueShift.x, obliqueShift.y, -bounds.nearDistance);
    oblique = true;
    frustumMode = Explicit;
}

void View3D::GetProjection(const zel::Screen& screen, Zel4x4Matrix& matrix) const
{
    const Frustum f = GetFrustum(screen);
    const float w = f.right - f.left, h = f.top - f.bottom, depth = f.farDistance - f.nearDistance;
    if (w == 0 || h == 0 || depth == 0) return;

    float(&m)[4][4] = matrix.m;
    for (auto& row : m) std::fill(row, row + 4, 0.0f);
    if (IsPerspective()) {
        m[0][0] = 2 * f.nearDistance / w;
        m[1][1] = 2 * f.nearDistance / h;
        m[2][0] = (f.right + f.left) / w;
        m[2][1] = (f.top + f.bottom) / h;
        m[2][2] = -(f.farDistance + f.nearDistance) / depth;
        m[2][3] = -1;
        m[3][2] = -2 * f.farDistance * f.nearDistance / depth;
    } else {
        m[0][0] = 2 / w;
        m[1][1] = 2 / h;
        m[2][2] = -2 / depth;
        m[3][0] = -(f.right + f.left) / w;
        m[3][1] = -(f.top + f.bottom) / h;
        m[3][2] = -(f.farDistance + f.nearDistance) / depth;
        m[3][3] = 1;
    }
}

void View3D::GetCorners(const zel::Screen& screen, ZelMathPointf* corners) const
{
    for (const float distance : {GetNearPlane(), GetFarPlane()}) {
        const Window w = GetWindow(distance, screen.GetRatio());
        const float left = w.x - w.halfWidth, right = w.x + w.halfWidth;
        const float bottom = w.y - w.halfHeight, top = w.y + w.halfHeight;
        for (const ZelMathPoint2Df& corner : {ZelMathPoint2Df(left, bottom), ZelMathPoint2Df(left, top),
                                              ZelMathPoint2Df(right, top), ZelMathPoint2Df(right, bottom)})
            *corners++ = eyeToModel * ZelMathPointf(corner.x, corner.y, -distance);
    }
}

// --- Pixels ---

ZelMathPointf View3D::ToModel(const ZelMathPoint2Df& pixel, const zel::Screen& screen, float distance) const
{
    const ZelMathVector2Df p = screen.Clamp(pixel) - screen.corner;
    const float across = 2 * p.x / screen.width - 1, upwards = 1 - 2 * p.y / screen.height;
    const Window w = GetWindow(distance, screen.GetRatio());
    return eyeToModel * ZelMathPointf(w.halfWidth * across + w.x, w.halfHeight * upwards + w.y, -distance);
}

void View3D::ToModel(const ZelMathPoint2Df& pixel, const zel::Screen& screen, ZelMathPointf& nearPoint,
                     ZelMathPointf& farPoint) const
{
    nearPoint = ToModel(pixel, screen, GetNearPlane());
    farPoint = ToModel(pixel, screen, GetFarPlane());
}

ZelMathPoint2Df View3D::ToPixel(const ZelMathPointf& point, const zel::Screen& screen) const
{
    const ZelMathPointf q = modelToEye * point;
    if (IsPerspective() && q.z > -ZelGetDefaultTolerance().small) return {0, 0}; // on or behind the eye's plane
    const Window w = GetWindow(-q.z, screen.GetRatio());
    return {screen.corner.x + screen.width / 2 * (1 + (q.x - w.x) / w.halfWidth),
            screen.corner.y + screen.height / 2 * (1 - (q.y - w.y) / w.halfHeight)};
}

// --- Visible region ---

Zel3DViewport View3D::GetFrustumRegion() const
{
    return frustumMode == Computed ? Zel3DViewport() : GetRegion({0.5f, 0.5f}, 0.5f, 0.5f, {1, 1, 1, 1, {}});
}

Zel3DViewport View3D::GetRegion(const ZelMathPoint2Df& center, float halfWidth, float halfHeight,
                                const zel::Screen& screen) const
{
    // The points under the middle of the rectangle and of its left, right, lower and upper edge.
    const ZelMathPoint2Df pixels[] = {center,
                                      {center.x - halfWidth, center.y},
                                      {center.x + halfWidth, center.y},
                                      {center.x, center.y + halfHeight},
                                      {center.x, center.y - halfHeight}};
    ZelMathPointf nearPoints[5], farPoints[5];
    for (int i = 0; i < 5; ++i) ToModel(pixels[i], screen, nearPoints[i], farPoints[i]);

    const ZelMathDirectionf back = eyeToModel * ZelMathDirectionf(0, 0, 1);
    const ZelMathVectorf upwards = eyeToModel * ZelMathVectorf(0, 1, 0), across = eyeToModel * ZelMathVectorf(1, 0, 0);
    ZelMathDirectionf normals[] = {back,
                                   -back,
                                   ZelMathDirectionf(-across),
                                   ZelMathDirectionf(across),
                                   ZelMathDirectionf(-upwards),
                                   ZelMathDirectionf(upwards)};
    ZelMathPointf points[] = {nearPoints[0], farPoints[0], nearPoints[1], nearPoints[2], nearPoints[3], nearPoints[4]};

    if (IsPerspective()) {
        // Side planes run through the eye and their edge. A mirrored frame turns the cross products round.
        const float hand = indirectAxis ? -1.0f : 1.0f;
        ZelMathVectorf rays[5];
        for (int i = 1; i < 5; ++i) rays[i] = hand * (farPoints[i] - eye); // near ones may lie too close to tell
        normals[2] = ZelMathDirectionf(upwards ^ rays[1]);
        normals[3] = ZelMathDirectionf(rays[2] ^ upwards);
        normals[4] = ZelMathDirectionf(rays[3] ^ across);
        normals[5] = ZelMathDirectionf(across ^ rays[4]);
        for (int i = 2; i < 6; ++i) points[i] = eye;
    } else if (GetNearPlane() < 0) {
        // Far behind the eye, where large scenes begin, rounding moves them by more than small parts measure.
        for (int i = 2; i < 6; ++i) points[i] = ToModel(pixels[i - 1], screen, 0);
    }
    return Zel3DViewport(6, points, normals);
}
