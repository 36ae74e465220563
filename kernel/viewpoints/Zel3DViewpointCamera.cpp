// The operations on the camera. What they compute stands in View3D.
#include "kernel/render/OpenSphere.h"
#include "kernel/render/ShownBounds.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/supports/ZelGraphicWindow.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "kernel/viewpoints/Zel3DViewport.h"
#include "kernel/viewpoints/ZelVisu3DViewpointAnimation.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>
#include <tuple>

using namespace zel;

namespace {
bool IsFinite(const ZelMathPointf& p) { return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z); }
}

void Zel3DViewpoint::Modify()
{
    m_view.frustumMode = View3D::Computed; // any change of the camera drops an explicit frustum
    if (IsPerspective()) {
        if (const ZelGraphicWindow* window = m_view.oblique && GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr)
            SetNearFar(window->GetWidth(), window->GetHeight(), window->GetPixelDensity());
        m_view.ComputeObliqueShift();
    }
    ZelViewpoint::Modify();
}

void Zel3DViewpoint::SetView(const View3D& view)
{
    if (!IsFinite(view.eye)) return;
    const auto alive = Arrive();
    m_view = view;
    Modify();
}

bool Zel3DViewpoint::IsLike(const Zel3DViewpoint& other) const
{
    const auto getAll = [](const Zel3DViewpoint& viewpoint) {
        const View3D& view = viewpoint.m_view;
        return std::tie(view.eye, view.sight, view.up, view.indirectAxis, view.type, view.focus, view.angle,
                        view.clippingMode, view.clippingNear, view.clippingFar, view.oblique, view.projectionDirection,
                        view.gravity, view.gravityMode, viewpoint.m_minimumZoom, viewpoint.m_maximumZoom);
    };
    return getAll(*this) == getAll(other);
}

// --- Frame ---

void Zel3DViewpoint::Set(const ZelMathPointf& eye, const ZelMathDirectionf& sight, const ZelMathDirectionf& up)
{
    if (!IsFinite(eye)) return;
    const auto alive = Arrive();
    const ZelMathPointf target = m_view.GetTarget();
    m_view.eye = eye;
    m_view.sight = sight;
    m_view.up = up;
    m_view.Orthogonalize();
    // Perspective begins where somebody puts the eye. Turns about the target and pans leave the target's depth.
    const float depth = (m_view.GetTarget() - target) * m_view.sight;
    if (std::abs(depth) > 1e-3f * m_view.focus) m_view.focusOfRuler = m_view.focusBeforeRuler = 0;
    Modify();
}

void Zel3DViewpoint::SetOrigin(const ZelMathPointf& eye)
{
    if (!IsFinite(eye)) return;
    const auto alive = Arrive();
    m_view.eye = eye;
    m_view.Orthogonalize();
    Modify();
}

void Zel3DViewpoint::SetSightDirection(const ZelMathDirectionf& sight)
{
    const auto alive = Arrive();
    if (m_view.oblique)
        SetProjectionDirectionAs(sight);
    else
        SetSightDirectionAs(sight);
}

void Zel3DViewpoint::SetSightDirectionAs(const ZelMathDirectionf& sight)
{
    const auto alive = Arrive();
    m_view.sight = sight;
    m_view.Orthogonalize();
    Modify();
}

void Zel3DViewpoint::SetUpDirection(const ZelMathDirectionf& up)
{
    const auto alive = Arrive();
    m_view.up = up;
    m_view.Orthogonalize();
    Modify();
}

void Zel3DViewpoint::SetIndirectAxisMode()
{
    const auto alive = Arrive();
    m_view.indirectAxis = true;
    m_view.Orthogonalize();
    Modify();
}

// --- Lens ---

void Zel3DViewpoint::SetFocus(const float& focus)
{
    if (!std::isfinite(focus)) return;
    const auto alive = Arrive();
    if (focus > ZelGetDefaultTolerance().small) m_view.focus = focus;
    Modify();
}

void Zel3DViewpoint::SetTarget(const ZelMathPointf& point)
{
    const auto alive = Arrive();
    if (IsFinite(point)) SetFocus((point - m_view.eye) * m_view.sight);
}

void Zel3DViewpoint::SetAngle(const float& angle)
{
    if (!std::isfinite(angle)) return;
    if (auto* const journey = static_cast<ZelVisu3DViewpointAnimation*>(GetJourney())) journey->SetAngle(angle);
    const float before = m_view.tangent;
    m_view.SetAngle(angle);
    if (m_view.tangent != before) Modify();
}

void Zel3DViewpoint::SetZoom(const float& zoom)
{
    if (!std::isfinite(zoom)) return;
    const auto alive = Arrive();
    const float before = m_view.tangent;
    m_view.SetZoom(std::clamp(zoom, m_minimumZoom, m_maximumZoom));
    if (m_view.tangent != before) Modify();
}

void Zel3DViewpoint::SetProjectionType(ZelProjectionType type)
{
    if (auto* const journey = static_cast<ZelVisu3DViewpointAnimation*>(GetJourney())) journey->SetType(type);
    if (type == m_view.type) return;
    m_view.SetType(type);
    Modify();
}

// --- Oblique views ---

void Zel3DViewpoint::SetProjectionDirection(const ZelMathDirectionf& sight)
{
    const auto alive = Arrive();
    m_view.projectionDirection = m_view.sight;
    m_view.oblique = true;
    m_view.sight = sight;
    m_view.Orthogonalize();
    Modify();
}

void Zel3DViewpoint::SetProjectionDirectionAs(const ZelMathDirectionf& direction)
{
    const auto alive = Arrive();
    m_view.projectionDirection = direction;
    m_view.oblique = true;
    Modify();
}

void Zel3DViewpoint::ResetProjectionDirection()
{
    const auto alive = Arrive();
    m_view.projectionDirection = m_view.sight;
    m_view.obliqueShift = {};
    m_view.oblique = false;
    Modify();
}

void GetVizAssymTarget(const Zel3DViewpoint& viewpoint, ZelMathPointf& target)
{
    if (!viewpoint.IsProjectionDirection()) {
        target = viewpoint.GetTarget();
        return;
    }
    const ZelMathDirectionf& direction = viewpoint.GetProjectionDirection();
    const float slope = direction * viewpoint.GetSightDirection();
    if (slope != 0) target = viewpoint.GetOrigin() + direction * (viewpoint.GetFocus() / slope);
}

// --- Motions ---

void Zel3DViewpoint::Reframe(float width, float height, float density, float aspect)
{
    const auto alive = Arrive();
    const ZelGraphicWindow* const window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    const ZelSupport none(int(width), int(height), reinterpret_cast<void*>(-1));
    Reframe(width, height, density, aspect, ComputeShownSphere(*this, window ? *window : none));
}

void Zel3DViewpoint::Reframe(float width, float height, float density, float aspect, const Zel3DBoundingSphere& sphere)
{
    const ZelMathPointf& center = sphere.center;
    if (!std::isfinite(center.x + center.y + center.z + sphere.radius + sphere.pixelSize)) return;
    const auto alive = Arrive();
    m_view.Reframe(GetScreen({width, height, density, aspect, {}}), sphere);
    Modify();
}

Zel3DViewpoint& Zel3DViewpoint::operator*=(const Zel4x4Matrix& matrix)
{
    m_view.Transform(matrix);
    return *this;
}

void Zel3DViewpoint::Rotate(const ZelMathVectorf& rotation, const ZelMathPointf& center)
{
    const auto alive = Arrive();
    if (rotation.Norm() <= ZelGetDefaultTolerance().small) return ApplyGravity();
    m_view.Rotate(rotation, center);
    Modify();
}

void Zel3DViewpoint::ApplyGravity()
{
    const auto alive = Arrive();
    if (m_view.ApplyGravity()) Modify();
}

void Zel3DViewpoint::SetVertical(const ZelMathDirectionf& vertical)
{
    const auto alive = Arrive();
    m_view.SetVertical(vertical);
    Modify();
}

// --- Projection ---

void Zel3DViewpoint::GetClippingValue(float* nearDistance, float* farDistance) const
{
    *nearDistance = m_view.clippingNear;
    *farDistance = m_view.clippingFar;
}

void Zel3DViewpoint::SetClippingValue(float nearDistance, float farDistance)
{
    m_view.clippingNear = nearDistance;
    m_view.clippingFar = farDistance;
}

void Zel3DViewpoint::SetNearFar(float width, float height, float density)
{
    Zel3DBoundingSphere sphere = GetBoundingSphere();
    Zel3DBagRep& dialog = *GetDialogBag();
    if (dialog.IsInvalid()) dialog.ComputeBoundingElement(IsShowSpace());
    sphere += dialog.GetBoundingElement();
    if (!IsShowSpace()) { // those bounds hold the shown parts, too
        const ZelGraphicWindow* const window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
        sphere = ComputeHiddenSphere(*this, window ? *window : ZelSupport::GetPlain());
    }
    const zel::Screen screen = GetScreen({width, height, density, 1, {}});
    sphere += ComputeOpenSphere(*this, screen); // which must not be cut away, either
    m_view.FitPlanes(sphere, screen, ZelGraphicWindow::_depth);
    if (IsPerspective() && m_view.frustumMode == View3D::Computed) m_view.ComputeObliqueShift(); // on the near plane
}

void Zel3DViewpoint::GetFrustum(float width, float height, float density, float aspect, float* left, float* right,
                                float* bottom, float* top, float* nearDistance, float* farDistance) const
{
    const Frustum f = m_view.GetFrustum(GetScreen({width, height, density, aspect, {}}));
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
    m_view.SetFrustum({left, right, bottom, top, nearDistance, farDistance});
}

void Zel3DViewpoint::ComputeProjectionMatrix(float width, float height, float aspect, Zel4x4Matrix& matrix) const
{
    m_view.GetProjection(GetScreen({width, height, 1, aspect, {}}), matrix);
}

void Zel3DViewpoint::GetAbsoluteFrustum(ZelMathPointf* corners, float width, float height, float density,
                                        float aspect) const
{
    m_view.GetCorners(GetScreen({width, height, density, aspect, {}}), corners);
}

float Zel3DViewpoint::GetScaleFactor(float width, float height, float density, float aspect)
{
    const zel::Screen screen = GetScreen({width, height, density, aspect, {}});
    return m_view.tangent * screen.aspect / (screen.height / 2);
}

void Zel3DViewpoint::ComputeModelFromPixel(float x, float y, ZelMathPointf& nearPoint, ZelMathPointf& farPoint,
                                           float width, float height, float density, float aspect)
{
    m_view.ToModel({x, y}, GetScreen({width, height, density, aspect, {}}), nearPoint, farPoint);
}

void Zel3DViewpoint::ComputePixelFromModel(const ZelMathPointf& point, ZelMathPoint2Df& pixel, float width,
                                           float height, float density, float aspect)
{
    pixel = m_view.ToPixel(point, GetScreen({width, height, density, aspect, {}}));
}

// --- Visible region ---

Zel3DViewport Zel3DViewpoint::GetViewportFromFrustum() const { return m_view.GetFrustumRegion(); }

void Zel3DViewpoint::CreateViewport(float width, float height, float density, float aspect)
{
    const zel::Screen own = GetScreen({width, height, density, aspect, {}});
    const ZelMathPoint2Df middle = own.GetMiddle();
    CreateViewportFrom(middle.x, middle.y, own.width / 2, own.height / 2, width, height, density, aspect);
}

void Zel3DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight, float width,
                                        float height, float density, float aspect)
{
    auto* viewport = static_cast<Zel3DViewport*>(GetViewport());
    if (!viewport) return;
    if (m_view.frustumMode == View3D::ExplicitWithRegion) {
        *viewport = m_view.GetFrustumRegion();
        return;
    }
    if (m_view.frustumMode == View3D::Computed) SetNearFar(width, height, density);
    *viewport =
        m_view.GetRegion({centerX, centerY}, halfWidth, halfHeight, GetScreen({width, height, density, aspect, {}}));
}

void Zel3DViewpoint::Stretch(int x1, int y1, int x2, int y2)
{
    const ZelGraphicWindow* window = GetVizViewer() ? GetVizViewer()->GetSupport() : nullptr;
    const auto across = float(x2 - x1), upwards = float(y2 - y1);
    if (!window || across == 0 || upwards == 0) return;
    const auto alive = Arrive();
    const zel::Screen screen = GetScreen(window->GetScreen());

    // What the middle of the rectangle shows at the depth of the target comes to the middle of the picture.
    const ZelMathPointf target = m_view.ToModel({(x1 + x2) / 2.0f, (y1 + y2) / 2.0f}, screen, GetFocus());
    SetFocus(GetFocus() * std::abs(upwards / screen.height));
    SetOrigin(GetOrigin() + (target - m_view.ToModel(screen.GetMiddle(), screen, GetFocus())));
    m_stretchFactor *= std::abs(screen.height * across / (screen.width * upwards));
}
