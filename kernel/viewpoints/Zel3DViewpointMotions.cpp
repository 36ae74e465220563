// Moving the camera as a whole.
#include "kernel/core/Zel3DBoundingSphere.h"
#include "kernel/core/ZelVectorTests.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cmath>

void Zel3DViewpoint::Reframe(float width, float height, float density, float aspect)
{
    Reframe(width, height, density, aspect, GetBoundingSphere());
}

void Zel3DViewpoint::Reframe(float width, float height, float, float, const Zel3DBoundingSphere& sphere)
{
    const ZelMathPointf& center = sphere.center;
    if (!std::isfinite(center.x + center.y + center.z + sphere.radius + sphere.pixelSize)) return;
    if (std::abs(m_camera.tangent) < ZelGetDefaultTolerance().small) { // a degenerate angle: start anew
        m_camera.angle = 15;
        m_camera.tangent = float(std::tan(15 * ZelDegreeToRadian));
    }

    const float narrow = width == 0 ? 1 : std::max(height / width, 1.0f); // a window taller than wide
    float radius = sphere.radius;
    if (radius == 0) radius = sphere.pixelSize;
    if (radius == 0) radius = 1;
    m_camera.focus = narrow * 1.05f * radius / m_camera.tangent;
    m_camera.eye = center - m_camera.sight * m_camera.focus;
    Orthogonalize();
    Modify();
}

Zel3DViewpoint& Zel3DViewpoint::operator*=(const Zel4x4Matrix& matrix)
{
    m_camera.sight = matrix * m_camera.sight;
    m_camera.up = matrix * m_camera.up;
    m_camera.right = matrix * m_camera.right;
    m_camera.eye = matrix * m_camera.eye;
    if (m_camera.oblique) m_camera.projectionDirection = matrix * m_camera.projectionDirection;
    m_camera.eyeToModel *= matrix;
    m_camera.eyeToModel.GetInvertedMatrix(m_camera.modelToEye);
    return *this;
}

void Zel3DViewpoint::Rotate(const ZelMathVectorf& rotation, const ZelMathPointf& center)
{
    const bool free = m_camera.gravityMode == ZelNoGravity;
    if (rotation.Norm() <= ZelGetDefaultTolerance().small) {
        if (!free) ApplyGravity();
        return;
    }
    if (free) {
        *this *= Zel4x4Matrix(m_camera.eyeToModel * rotation, center);
        Modify();
        return;
    }

    // The turn about the window's vertical goes about the world's, unless the view is too steep for that.
    const ZelMathDirectionf gravity = m_camera.gravity;
    const double flatness = std::cos(GetTrim(gravity));
    ZelMathVectorf vertical = rotation.y * m_camera.up;
    if (flatness * flatness > 0.25) vertical = (m_camera.up * gravity > 0 ? rotation.y : -rotation.y) * gravity;
    const ZelMathVectorf rest = m_camera.eyeToModel * ZelMathVectorf(rotation.x, 0, rotation.z);
    *this *= Zel4x4Matrix(rest, center);
    *this *= Zel4x4Matrix(vertical, center);
    ApplyGravity();
}

void Zel3DViewpoint::ApplyGravity()
{
    const ZelMathDirectionf gravity = m_camera.gravity;
    if (m_camera.gravityMode == ZelNoGravity || IsAlongSight(gravity)) return;
    const ZelMathDirectionf horizontal(m_camera.sight ^ gravity), level(horizontal ^ m_camera.sight);

    // The flatter the view, the more of its roll goes; steep views keep it.
    const double roll = GetTwist(gravity), flatness = std::cos(GetTrim(gravity));
    const double weight = flatness * flatness < 0.1 ? 0 : flatness * flatness;
    double newRoll = roll * (1 - weight);
    if (m_camera.gravityMode != ZelGravityAtOnce) {
        constexpr double step = ZelPI / 64;
        const double goal = std::abs(roll) <= ZelPIBY2 ? 0 : std::copysign(ZelPI, roll); // upside down stays so
        newRoll = roll + std::clamp(weight * (goal - roll), -step, step);
    }

    const ZelMathDirectionf projection = m_camera.modelToEye * m_camera.projectionDirection;
    m_camera.up = ZelMathDirectionf(float(std::cos(newRoll)) * level - float(std::sin(newRoll)) * horizontal);
    m_camera.right = ZelMathDirectionf(m_camera.sight ^ m_camera.up);
    RebuildMatrices();
    if (m_camera.oblique) m_camera.projectionDirection = m_camera.eyeToModel * projection;
    Modify();
}

void Zel3DViewpoint::SetVertical(const ZelMathDirectionf& vertical)
{
    if (Special_angle(vertical, m_camera.sight, 10 * ZelDegreeToRadian) != 1) {
        m_camera.up = m_camera.up * vertical > 0 ? vertical : -vertical;
        Orthogonalize();
    }
    Modify();
}

// --- Angles against a vertical ---

bool Zel3DViewpoint::IsAlongSight(const ZelMathDirectionf& vertical) const
{
    return Special_angle(vertical, m_camera.sight, 0.5 * ZelDegreeToRadian) == 1;
}

double Zel3DViewpoint::GetTrim(const ZelMathDirectionf& vertical) const
{
    const ZelMathDirectionf& sight = m_camera.sight;
    if (IsAlongSight(vertical)) return sight * vertical > 0 ? ZelPIBY2 : -ZelPIBY2;
    return ZelPIBY2 - Value_angle(sight, vertical, ZelMathDirectionf(sight ^ vertical));
}

double Zel3DViewpoint::GetTwist(const ZelMathDirectionf& vertical) const
{
    const ZelMathDirectionf& sight = m_camera.sight;
    const double angle = Value_angle(m_camera.right, ZelMathDirectionf(sight ^ vertical), sight);
    return angle > ZelPI ? angle - Zel2PI : angle;
}

double Zel3DViewpoint::GetCape(const ZelMathDirectionf& vertical, const ZelMathDirectionf& reference) const
{
    const ZelMathDirectionf& sight = m_camera.sight;
    if (IsAlongSight(vertical)) {
        const double angle = Value_angle(reference, m_camera.up, vertical);
        return sight * vertical > 0 ? ZelPI - angle : -angle;
    }
    return ZelPIBY2 - Value_angle(reference, ZelMathDirectionf(vertical ^ sight), vertical);
}
