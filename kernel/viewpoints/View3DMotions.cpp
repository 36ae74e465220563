// Moving the camera as a whole.
#include "kernel/core/Screen.h"
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelVectorTests.h"
#include "kernel/viewpoints/View3D.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>

using namespace zel;

void View3D::SetAngle(float degrees)
{
    angle = degrees;
    tangent = float(std::tan(degrees * ZelDegreeToRadian));
}

void View3D::SetType(ZelProjectionType newType)
{
    if (newType == type) return;
    LeaveRuler();
    const auto getMiddle = [this] { // of the picture, at the focus. Only perspective follows a projection direction
        const float along = sight * projectionDirection;
        return eye + (oblique && IsPerspective() && along > 0 ? projectionDirection * (focus / along) : sight * focus);
    };
    const ZelMathPointf middle = getMiddle();
    type = newType;
    clippingMode = 0;
    if (IsPerspective()) nearDistance = minimumNear = 1;
    if (!oblique) return;
    eye += middle - getMiddle();
    Orthogonalize();
}

void View3D::LeaveRuler()
{
    const bool hasZoomed = std::abs(focus - focusOfRuler) > 1e-3f * focusOfRuler; // more than cameras round
    if (!hasZoomed && focusBeforeRuler > focus) {
        eye += sight * (focus - focusBeforeRuler);
        focus = focusBeforeRuler;
        Orthogonalize();
    }
    focusOfRuler = focusBeforeRuler = 0;
}

void View3D::Reframe(const zel::Screen& screen, const Zel3DBoundingSphere& sphere)
{
    constexpr float widest = 57;                                                        // at 89 degrees
    if (!(tangent >= ZelGetDefaultTolerance().small && tangent < widest)) SetAngle(15); // it shows nothing: start anew
    const float narrow = screen.width == 0 ? 1 : std::max(screen.height / screen.width, 1.0f); // taller than wide
    float radius = sphere.radius;
    if (radius == 0) radius = sphere.pixelSize;
    if (radius == 0) radius = 1;
    focus = narrow * 1.05f * radius / tangent;

    // An oblique view runs along its projection direction: what it shows moves aside with the distance.
    ZelMathVectorf toCenter = sight;
    if (const float along = sight * projectionDirection; oblique && IsPerspective() && along > 0)
        toCenter = projectionDirection * (1 / along);

    // Wide views see the sphere from so near that it reaches beyond its middle section.
    const ZelMathVectorf shift = toCenter - sight;
    const auto fit = [&](float half, float aside) { // half the picture, and its middle, at the distance 1
        focus = std::max(focus, radius * (IsPerspective() ? std::hypot(1.0f, half + std::abs(aside)) : 1) / half);
    };
    fit(std::abs(tangent), shift * up);
    if (const float ratio = screen.GetRatio(); std::isfinite(ratio) && ratio > 0)
        fit(std::abs(tangent) * ratio, shift * right);
    eye = sphere.center - toCenter * focus;
    focusOfRuler = focusBeforeRuler = 0;
    Orthogonalize();
}

void View3D::Transform(const Zel4x4Matrix& matrix)
{
    sight = matrix * sight;
    up = matrix * up;
    right = matrix * right;
    eye = matrix * eye;
    if (oblique) projectionDirection = matrix * projectionDirection;
    eyeToModel *= matrix;
    eyeToModel.GetInvertedMatrix(modelToEye);
}

void View3D::Rotate(const ZelMathVectorf& turn, const ZelMathPointf& center)
{
    const ZelMathVectorf rotation = indirectAxis ? -turn : turn; // mirrors reverse what turns
    if (gravityMode == ZelNoGravity) {
        Transform(Zel4x4Matrix(eyeToModel * rotation, center));
        return;
    }

    // The turn about the window's vertical goes about the world's, unless the view is too steep for that.
    const double flatness = std::cos(GetTrim(gravity));
    ZelMathVectorf vertical = rotation.y * up;
    if (flatness * flatness > 0.25) vertical = (up * gravity > 0 ? rotation.y : -rotation.y) * gravity;
    const ZelMathVectorf rest = eyeToModel * ZelMathVectorf(rotation.x, 0, rotation.z);
    Transform(Zel4x4Matrix(rest, center));
    Transform(Zel4x4Matrix(vertical, center));
    ApplyGravity();
}

bool View3D::ApplyGravity()
{
    if (gravityMode == ZelNoGravity || IsAlongSight(gravity)) return false;
    const ZelMathDirectionf horizontal(sight ^ gravity), level(horizontal ^ sight);

    // The flatter the view, the more of its roll goes; steep views keep it.
    const double roll = GetTwist(gravity), flatness = std::cos(GetTrim(gravity));
    const double weight = flatness * flatness < 0.1 ? 0 : flatness * flatness;
    double newRoll = roll * (1 - weight);
    if (gravityMode != ZelGravityAtOnce) {
        constexpr double step = ZelPI / 64;
        const double goal = std::abs(roll) <= ZelPIBY2 ? 0 : std::copysign(ZelPI, roll); // upside down stays so
        newRoll = roll + std::clamp(weight * (goal - roll), -step, step);
    }

    const ZelMathDirectionf projection = modelToEye * projectionDirection;
    up = ZelMathDirectionf(float(std::cos(newRoll)) * level - float(std::sin(newRoll)) * horizontal);
    right = ZelMathDirectionf(sight ^ up);
    RebuildMatrices();
    if (oblique) projectionDirection = eyeToModel * projection;
    return true;
}

void View3D::SetVertical(const ZelMathDirectionf& vertical)
{
    if (Special_angle(vertical, sight, 10 * ZelDegreeToRadian) == 1) return;
    up = up * vertical > 0 ? vertical : -vertical;
    Orthogonalize();
}

// --- Angles against a vertical ---

bool View3D::IsAlongSight(const ZelMathDirectionf& vertical) const
{
    return Special_angle(vertical, sight, 0.5 * ZelDegreeToRadian) == 1;
}

double View3D::GetTrim(const ZelMathDirectionf& vertical) const
{
    if (IsAlongSight(vertical)) return sight * vertical > 0 ? ZelPIBY2 : -ZelPIBY2;
    return ZelPIBY2 - Value_angle(sight, vertical, ZelMathDirectionf(sight ^ vertical));
}

double View3D::GetTwist(const ZelMathDirectionf& vertical) const
{
    const double twist = Value_angle(indirectAxis ? -right : right, ZelMathDirectionf(sight ^ vertical), sight);
    return twist > ZelPI ? twist - Zel2PI : twist;
}

double View3D::GetCape(const ZelMathDirectionf& vertical, const ZelMathDirectionf& reference) const
{
    if (IsAlongSight(vertical)) {
        const double heading = Value_angle(reference, up, vertical);
        return sight * vertical > 0 ? ZelPI - heading : -heading;
    }
    return ZelPIBY2 - Value_angle(reference, ZelMathDirectionf(vertical ^ sight), vertical);
}
