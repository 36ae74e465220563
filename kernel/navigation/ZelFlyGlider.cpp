#include "kernel/navigation/ZelFlyGlider.h"

#include "kernel/navigation/ZelCameraMotions.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <algorithm>
#include <cmath>

using namespace zel;

namespace {

float GetUnits(unsigned int milliseconds) { return std::max(float(milliseconds) / 30, 1.0f); }

// Both directions by an angle, the first one towards the second.
void Rotate(ZelMathDirectionf& first, ZelMathDirectionf& second, float angle)
{
    const float c = std::cos(angle), s = std::sin(angle);
    const ZelMathVectorf before = first;
    first = ZelMathDirectionf(c * before + s * second);
    second = ZelMathDirectionf(c * second - s * before);
}

} // namespace

ZelFlyGlider::ZelFlyGlider(const ZelFlyGlider& other)
    : _eyePosition(other._eyePosition), _sight(other._sight), _up(other._up), _left(other._left), _drift(other._drift),
      _gravityOn(other._gravityOn), _onGround(other._onGround), _fallVelocity(other._fallVelocity),
      _gravityStep(other._gravityStep), _spinVector(other._spinVector), _spinCenter(other._spinCenter),
      _turnSpeed(other._turnSpeed), _pullSpeed(other._pullSpeed), _bankSpeed(other._bankSpeed),
      _velocity(other._velocity), _acceleration(other._acceleration), _wayFactor(other._wayFactor)
{
}

void ZelFlyGlider::SetAbsoluteMode(int mode)
{
    _referenceSight = _sight;
    _referenceUp = _up;
    _referenceLeft = _left;
    _turnAngle = _pullAngle = _bankAngle = 0;
    _absoluteMode = mode;
}

// --- One step ---

ZelMathVectorf ZelFlyGlider::GetNextFall(unsigned int milliseconds) const
{
    if (_gravityOn != 1 || _onGround) return _fallVelocity;
    return _fallVelocity + _gravityStep * GetUnits(milliseconds);
}

ZelMathPointf ZelFlyGlider::Move(unsigned int milliseconds, const ZelMathVectorf& fallVelocity) const
{
    const float units = GetUnits(milliseconds);
    const float turning = 100 * _turnSpeed, pulling = 100 * _pullSpeed;
    const float slowed = _velocity * std::exp(-turning * turning - pulling * pulling); // who turns flies slower
    ZelMathVectorf motion = _sight * (slowed * units * _wayFactor);
    if (_gravityOn == 1) {
        const ZelMathDirectionf down(_gravityStep);
        motion = motion - (down * motion) * down + fallVelocity;
    }
    return _eyePosition + motion + _drift * units;
}

ZelMathPointf ZelFlyGlider::GetNextPosition(unsigned int milliseconds) const
{
    return Move(milliseconds, GetNextFall(milliseconds));
}

void ZelFlyGlider::UpdatePosition(unsigned int milliseconds)
{
    _fallVelocity = GetNextFall(milliseconds);
    _eyePosition = Move(milliseconds, _fallVelocity);
}

void ZelFlyGlider::UpdateSpeed(unsigned int milliseconds)
{
    const float units = GetUnits(milliseconds) * _wayFactor;
    _velocity += _acceleration * units;
    if (_absoluteMode) {
        _sight = _referenceSight;
        _up = _referenceUp;
        _left = _referenceLeft;
    } else {
        _turnAngle = _pullAngle = _bankAngle = 0;
    }
    _turnAngle += _turnSpeed * units;
    _pullAngle += _pullSpeed * units;
    _bankAngle += _bankSpeed * units;
    Rotate(_sight, _left, _turnAngle);
    Rotate(_sight, _up, _pullAngle);
    Rotate(_up, _left, _bankAngle);
    Spin(units);
}

void ZelFlyGlider::Spin(float units)
{
    const float speed = _spinVector.Norm();
    if (!(speed > 1e-5f)) return;
    const ZelMathLine line{ZelMathPoint(_spinCenter), ZelMathDirection(ZelMathVector(_spinVector))};
    const ZelMathTransformation turn(line, double(speed * units));
    const ZelMathAxis frame = turn * ZelMathAxis(ZelMathPoint(_eyePosition), _sight, _left, _up);
    ZelMathVector sight, left, up;
    frame.GetDirections(sight, left, up);
    _eyePosition = ZelMathPointf(frame.GetOrigin());
    _sight = ZelMathDirectionf(ZelMathVectorf(sight));
    _left = ZelMathDirectionf(ZelMathVectorf(left));
    _up = ZelMathDirectionf(ZelMathVectorf(up));
}

// --- Viewpoints ---

void ZelFlyGlider::UpdateFromViewpoint(const Zel3DViewpoint& viewpoint)
{
    _eyePosition = viewpoint.GetOrigin();
    _sight = viewpoint.GetSightDirection();
    _up = viewpoint.GetUpDirection();
    _left = ZelMathDirectionf(_up ^ _sight);
}

// Whether something was lost: then it stands still where the viewpoint is, which hasn't got it yet.
bool ZelFlyGlider::Recover(const Zel3DViewpoint& viewpoint)
{
    const bool hasPlace = std::isfinite(_eyePosition.x + _eyePosition.y + _eyePosition.z);
    const auto isAcross = [](const ZelMathDirectionf& a, const ZelMathDirectionf& b) { return std::abs(a * b) < 0.1f; };
    const bool hasFrame = isAcross(_sight, _up) && isAcross(_sight, _left) && isAcross(_up, _left);
    if (hasPlace && hasFrame) return false;
    ZelVizViewer* const viewer = viewpoint.GetVizViewer();
    if (!hasPlace && viewer) viewer->Reframe();
    UpdateFromViewpoint(viewpoint);
    if (!hasPlace && !viewer) _eyePosition = {};
    _velocity = 0.03f;
    _acceleration = _turnSpeed = _pullSpeed = _bankSpeed = 0;
    _wayFactor = 1;
    _drift = _fallVelocity = {};
    return true;
}

void ZelFlyGlider::UpdateViewpoint(Zel3DViewpoint& viewpoint)
{
    if (Recover(viewpoint)) return;
    View3D view = viewpoint.GetView();
    const ZelMathDirectionf projection = view.modelToEye * view.projectionDirection;
    ZelZoomByStep(view, (_eyePosition - view.eye) * view.sight, viewpoint);
    view.eye = _eyePosition;
    view.sight = _sight;
    view.up = _up;
    view.Orthogonalize();
    view.projectionDirection = view.eyeToModel * projection; // an oblique view turns as a whole
    viewpoint.SetView(view);
}
