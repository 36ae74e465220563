// From the camera to the window and back: clipping planes, frustum, pixels, the visible region.
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "platform/commands/ZelRecord.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>

// --- Zoom: narrows the view angle at constant focus ---

float Zel3DViewpoint::GetZoom() const
{
    const float half = m_camera.tangent * m_camera.focus;
    return half == 0 ? 1 : 1 / half;
}

void Zel3DViewpoint::SetZoom(const float& zoom)
{
    if (!std::isfinite(zoom)) return;
    const float scaled = std::clamp(zoom, m_minimumZoom, m_maximumZoom) * m_camera.focus;
    const float tangent = scaled == 0 ? 1 : 1 / scaled;
    m_camera.angle = float(std::atan(double(tangent)) * ZelRadianToDegree);
    if (tangent == m_camera.tangent) return;
    m_camera.tangent = tangent;
    Modify();
}

// --- Clipping planes ---

void Zel3DViewpoint::GetClippingValue(float* nearDistance, float* farDistance) const
{
    *nearDistance = m_camera.clippingNear;
    *farDistance = m_camera.clippingFar;
}

void Zel3DViewpoint::SetClippingValue(float nearDistance, float farDistance)
{
    m_camera.clippingNear = nearDistance;
    m_camera.clippingFar = farDistance;
}

float Zel3DViewpoint::GetNearPlane() const
{
    const int mode = m_camera.clippingMode;
    float distance = m_camera.nearDistance;
    if (mode == 1 || mode == 3) distance = m_camera.clippingNear;
    if (mode == 2) distance = std::min(distance, m_camera.clippingFar);
    // Only a parallel view with clipping values of its own may start behind the eye.
    return IsPerspective() || mode == 0 ? std::max(distance, m_camera.minimumNear) : distance;
}

float Zel3DViewpoint::GetFarPlane() const
{
    const int mode = m_camera.clippingMode;
    return std::max(mode == 2 || mode == 3 ? m_camera.clippingFar : m_camera.farDistance, GetNearPlane());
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

// The nearer the plane, the less is left of the depth buffer for the rest.
float ChooseMinimumNear(float size)
{
    if (size > 50000) return 1000;
    if (size > 5000) return 100;
    if (size > 500) return 10;
    return size > 50 ? 1 : 0.1f;
}
}

void Zel3DViewpoint::SetNearFar(float, float height, float density)
{
    Zel3DBoundingSphere sphere = GetBoundingSphere();
    Zel3DBagRep& dialog = *GetDialogBag();
    if (dialog.IsInvalid()) dialog.ComputeBoundingElement(IsShowSpace());
    sphere += dialog.GetBoundingElement();

    const float depth = (sphere.center - m_camera.eye) * m_camera.sight;
    const double unitsPerPixel = depth == 0 ? 1 : std::abs(depth) * double(m_camera.tangent) / (height / 2);
    float margin = float((sphere.radius + sphere.pixelSize * density * unitsPerPixel) * 1.05);
    if (margin == 0) margin = float(density * unitsPerPixel);
    m_camera.nearDistance = depth - margin;
    m_camera.farDistance = depth + margin;

    if (!IsPerspective())
        m_camera.minimumNear = depth - margin;
    else if (m_camera.clippingMode != 1 && m_camera.clippingMode != 3)
        m_camera.minimumNear = ChooseMinimumNear(UsesSceneSizeForNear() ? margin : m_camera.focus);
}

// --- Frustum ---

Zel3DViewpoint::Frustum Zel3DViewpoint::ComputeFrustum(float ratio) const
{
    if (m_camera.frustumMode != 0) return m_camera.frustum;
    Frustum f;
    f.nearDistance = GetNearPlane();
    f.farDistance = GetFarPlane();
    const float top = (IsPerspective() ? f.nearDistance : m_camera.focus) * m_camera.tangent;
    const ZelMathVectorf shift = IsPerspective() ? m_camera.obliqueShift : ZelMathVectorf();
    f.bottom = shift.y - top;
    f.top = shift.y + top;
    f.left = shift.x - top * ratio;
    f.right = shift.x + top * ratio;
    return f;
}

void Zel3DViewpoint::GetFrustum(float width, float height, float, float aspect, float* left, float* right,
                                float* bottom, float* top, float* nearDistance, float* farDistance) const
{
    const Frustum f = ComputeFrustum(GetAspect(width, height, aspect));
    *left = f.left;
    *right = f.right;
    *bottom = f.bottom;
    *top = f.top;
    *nearDistance = f.nearDistance;
    *farDistance = f.farDistance;
}

void Zel3DViewpoint::SetFrustum(float left, float right, float bottom, float top, float nearDistance, float farDistance,
                                int)
{
    if (nearDistance == 0) return;
    m_camera.frustum = {left, right, bottom, top, nearDistance, farDistance};
    m_camera.tangent = float((double(top) - bottom) / (2 * double(nearDistance)));
    m_camera.angle = float(std::atan(double(m_camera.tangent)) * ZelRadianToDegree);
    m_camera.obliqueShift = {(left + right) / 2, (bottom + top) / 2, 0};
    m_camera.projectionDirection =
        m_camera.eyeToModel * ZelMathDirectionf((left + right) / 2, (bottom + top) / 2, -nearDistance);
    m_camera.oblique = 1;
    m_camera.frustumMode = 1;
}

void Zel3DViewpoint::ComputeProjectionMatrix(float width, float height, float aspect, Zel4x4Matrix& matrix) const
{
    const Frustum f = ComputeFrustum(GetAspect(width, height, aspect));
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

void Zel3DViewpoint::GetAbsoluteFrustum(ZelMathPointf* corners, float width, float height, float, float aspect) const
{
    const Frustum f = ComputeFrustum(GetAspect(width, height, aspect));
    // A perspective window grows with the distance, its shift along with it.
    const float nearDistance = GetNearPlane(), farDistance = GetFarPlane();
    const float growth[] = {1, IsPerspective() ? farDistance / nearDistance : 1};
    for (int i = 0; i < 2; ++i) {
        const float z = i == 0 ? -nearDistance : -farDistance, g = growth[i];
        ZelMathPointf* corner = corners + 4 * i;
        corner[0] = {f.left * g, f.bottom * g, z};
        corner[1] = {f.left * g, f.top * g, z};
        corner[2] = {f.right * g, f.top * g, z};
        corner[3] = {f.right * g, f.bottom * g, z};
    }
    for (int i = 0; i < 8; ++i) corners[i] = m_camera.eyeToModel * corners[i];
}

// --- Pixels ---

float Zel3DViewpoint::GetScaleFactor(float, float height, float, float aspect)
{
    return m_camera.tangent * m_stretchFactor * aspect / (height / 2) / m_zoom;
}

// A view stretched to a rectangle of the window is computed as if it filled the window's height.
void Zel3DViewpoint::PixelFromStretchRectangle(float& x, float& y, float width, float height) const
{
    const Rectangle& r = m_stretchRectangle;
    if (!(width > 0) || !(height > 0) || !r.IsSet()) return;
    const float top = height - r.y - r.height, scale = height / r.height;
    x = scale * (std::clamp(x, float(r.x), float(r.x + r.width)) - r.x) + (width - scale * r.width) / 2;
    y = scale * (std::clamp(y, top, top + r.height) - top);
}

void Zel3DViewpoint::ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint,
                                           float width, float height, float, float aspect)
{
    PixelFromStretchRectangle(x, y, width, height);
    const float nearDistance = GetNearPlane(), farDistance = GetFarPlane();
    const float ratio = GetAspect(width, height, aspect);
    const float right = ratio * (2 * x / width - 1), up = 1 - 2 * y / height; // in half heights from the middle

    const float focusHalf = m_camera.focus * m_camera.tangent / m_zoom;
    const float nearHalf = IsPerspective() ? nearDistance * m_camera.tangent / m_zoom : focusHalf;
    const float farHalf = IsPerspective() ? farDistance * m_camera.tangent / m_zoom : focusHalf;
    const ZelMathVectorf shift = IsPerspective() ? m_camera.obliqueShift : ZelMathVectorf();
    const float growth = farDistance / nearDistance; // of the shift, used in perspective only
    const ZelMathVectorf farShift = shift == ZelMathVectorf() ? shift : shift * growth;

    nearPoint = m_camera.eyeToModel * ZelMathPointf(nearHalf * right + shift.x, nearHalf * up + shift.y, -nearDistance);
    farPoint =
        m_camera.eyeToModel * ZelMathPointf(farHalf * right + farShift.x, farHalf * up + farShift.y, -farDistance);
}

void Zel3DViewpoint::ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width,
                                           float height, float, float aspect)
{
    ZelMathPointf q = m_camera.modelToEye * point;
    const float half = height / 2, stretch = aspect * m_stretchFactor;
    float shiftX = 0, shiftY = 0;
    if (IsPerspective()) {
        if (q.z > -ZelGetDefaultTolerance().small) { // on or behind the eye's plane
            pixel = {0, 0};
            return;
        }
        const float nearHalf = GetNearPlane() * m_camera.tangent;
        if (m_camera.obliqueShift.x != 0) shiftX = m_camera.obliqueShift.x * half / (nearHalf * stretch);
        if (m_camera.obliqueShift.y != 0) shiftY = m_camera.obliqueShift.y * half / nearHalf;
    } else {
        q.z = -m_camera.focus;
    }

    const float scale = m_zoom * half / (q.z * m_camera.tangent);
    pixel = {width / 2 - q.x * scale / stretch - shiftX, half + q.y * scale + shiftY};

    const Rectangle& r = m_stretchRectangle;
    if (!(width > 0) || !(height > 0) || !r.IsSet()) return;
    const float back = r.height / height;
    pixel = {(pixel.x - (width - r.width / back) / 2) * back + r.x, pixel.y * back + (height - r.y - r.height)};
}

// --- Visible region ---

Zel3DViewport Zel3DViewpoint::GetViewportFromFrustum() const
{
    if (m_camera.frustumMode == 0) return Zel3DViewport();
    const Frustum& f = m_camera.frustum;
    const Zel4x4Matrix& toModel = m_camera.eyeToModel;
    const ZelMathPointf eye = toModel * ZelMathPointf();
    const ZelMathVectorf corners[] = {toModel * ZelMathVectorf(f.left, f.bottom, -f.nearDistance),
                                      toModel * ZelMathVectorf(f.left, f.top, -f.nearDistance),
                                      toModel * ZelMathVectorf(f.right, f.top, -f.nearDistance),
                                      toModel * ZelMathVectorf(f.right, f.bottom, -f.nearDistance)};
    const ZelMathDirectionf back = toModel * ZelMathDirectionf(0, 0, 1);
    const ZelMathDirectionf normals[] = {back,
                                         -back,
                                         ZelMathDirectionf(corners[1] ^ corners[0]),
                                         ZelMathDirectionf(corners[3] ^ corners[2]),
                                         ZelMathDirectionf(corners[0] ^ corners[3]),
                                         ZelMathDirectionf(corners[2] ^ corners[1])};
    const ZelMathPointf points[] = {eye - back * f.nearDistance, eye - back * f.farDistance, eye, eye, eye, eye};
    return Zel3DViewport(6, points, normals);
}

void Zel3DViewpoint::CreateViewport(float width, float height, float density, float aspect)
{
    const Rectangle& r = m_stretchRectangle;
    if (r.IsSet())
        CreateViewportFrom(r.x + r.width * 0.5f, height - r.y - r.height * 0.5f, r.width * 0.5f, r.height * 0.5f, width,
                           height, density, aspect);
    else
        CreateViewportFrom(width / 2, height / 2, width / 2, height / 2, width, height, density, aspect);
}

void Zel3DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                                        float height, float density, float aspect)
{
    auto* viewport = static_cast<Zel3DViewport*>(GetViewport());
    if (!viewport) return;
    if (m_camera.frustumMode == 2) {
        *viewport = GetViewportFromFrustum();
        return;
    }
    if (m_camera.frustumMode == 0) {
        SetNearFar(width, height, density);
        if (IsPerspective()) ComputeObliqueShift();
    }

    // The points under the middle of the rectangle and of its left, right, lower and upper edge.
    const float pixels[][2] = {{centerX, centerY},
                               {centerX - halfWidth, centerY},
                               {centerX + halfWidth, centerY},
                               {centerX, centerY + halfHeight},
                               {centerX, centerY - halfHeight}};
    ZelMathPointf nearPoints[5], farPoints[5];
    for (int i = 0; i < 5; ++i)
        ComputeModelFromPixel(pixels[i][0], pixels[i][1], nearPoints[i], farPoints[i], width, height, density, aspect);

    const Zel4x4Matrix& toModel = m_camera.eyeToModel;
    const ZelMathDirectionf back = toModel * ZelMathDirectionf(0, 0, 1);
    const ZelMathVectorf up = toModel * ZelMathVectorf(0, 1, 0), right = toModel * ZelMathVectorf(1, 0, 0);
    ZelMathDirectionf normals[] = {back,
                                   -back,
                                   ZelMathDirectionf(-right),
                                   ZelMathDirectionf(right),
                                   ZelMathDirectionf(-up),
                                   ZelMathDirectionf(up)};
    ZelMathPointf points[] = {nearPoints[0], farPoints[0], nearPoints[1], nearPoints[2], nearPoints[3], nearPoints[4]};

    if (IsPerspective()) {
        // Side planes run through the eye and their edge. A mirrored frame turns the cross products round.
        const float hand = m_camera.indirectAxis ? -1.0f : 1.0f;
        ZelMathVectorf rays[5];
        for (int i = 1; i < 5; ++i) rays[i] = hand * (nearPoints[i] - m_camera.eye);
        normals[2] = ZelMathDirectionf(up ^ rays[1]);
        normals[3] = ZelMathDirectionf(rays[2] ^ up);
        normals[4] = ZelMathDirectionf(rays[3] ^ right);
        normals[5] = ZelMathDirectionf(right ^ rays[4]);
        for (int i = 2; i < 6; ++i) points[i] = m_camera.eye;
    }
    *viewport = Zel3DViewport(6, points, normals);
}

void Zel3DViewpoint::Stretch(int x1, int y1, int x2, int y2)
{
    const ZelGraphicWindow* window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    const auto across = float(x2 - x1), upwards = float(y2 - y1);
    if (!window || across == 0 || upwards == 0) return;
    const float width = window->GetWidth(), height = window->GetHeight();

    // The eye moves forward so that the target stays where it is, then sideways to the middle of the rectangle.
    ZelMathPointf nearPoint, farPoint;
    ComputeModelFromPixel((x1 + x2) / 2.0f, (y1 + y2) / 2.0f, nearPoint, farPoint, width, height,
                          window->GetPixelDensity(), window->GetPixelAspect());
    const float focus = GetFocus();
    const ZelMathVectorf sideways = (nearPoint - (GetOrigin() + GetSightDirection() * GetNearPlane())) *
                                    (IsPerspective() ? focus / GetNearPlane() : 1); // at the depth of the target
    SetFocus(focus / std::abs(height / upwards));
    SetOrigin(GetOrigin() + GetSightDirection() * (focus - GetFocus()) + sideways);
    m_stretchFactor *= std::abs(height * across / (width * upwards));
}
