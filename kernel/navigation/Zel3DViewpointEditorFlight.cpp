// Flight and walk: continuous motion, one step for each frame. Flight does the flying.
#include "kernel/navigation/Flight.h"
#include "kernel/navigation/Zel3DViewpointEditor.h"
#include "kernel/picking/ZelPickPath.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelViz3DViewer.h"

#include <cmath>

using namespace zel;

// --- With the mouse ---

void Zel3DViewpointEditor::StartFly(ZelMouseEvent& event)
{
    if (!InitFly(1)) return;
    m_flight->GetGlider().SetVelocity(ChooseVelocity(event));
    StartFly();
}

// So fast that what lies under the pointer is reached in a while, unless the user has chosen a speed.
float Zel3DViewpointEditor::ChooseVelocity(const ZelMouseEvent& event)
{
    if (ZelGetFlySpeedMode()) return float(ZelGetFlySpeed()) + 0.009f;
    ZelMathPointf point;
    if (_viewer->PickPoint(*_viewpoint3D, event._position.x, event._position.y, point))
        m_flightDistance = _viewpoint3D->GetOrigin().DistanceTo(point);
    if (!(m_flightDistance > 0)) m_flightDistance = _viewpoint3D->GetFocus();
    InitializeThrust();
    return m_flightDistance / 400 * _speed;
}

void Zel3DViewpointEditor::InitializeThrust()
{
    if (_speed == 0) _speed = 1;
}

void Zel3DViewpointEditor::DriveFly(ZelMouseEvent& event)
{
    ComputeDirection(event, _horizon.IsOn());
    if (m_flight && _viewer) _viewer->Draw();
}

void Zel3DViewpointEditor::ComputeDirection(ZelMouseEvent& event, const int lockVertical)
{
    int x = 0, y = 0;
    GetRotationCenterPixelCoordinates(x, y);
    if (!m_flight || x <= 0 || y <= 0) return;
    const ZelMathVector2Df offset((event._position.x - float(x)) / float(x), (event._position.y - float(y)) / float(y));
    if (event._modifiers & ZelShiftHeld)
        m_flight->Bank(offset);
    else
        m_flight->Turn(offset);
    if (lockVertical) m_flight->GetGlider().Pull(0);
}

void Zel3DViewpointEditor::StopFly(ZelMouseEvent&)
{
    EndFly();
    CleanFly();
}

void Zel3DViewpointEditor::KeyFly(ZelKeyboardEvent& key)
{
    ZelMathVectorf direction;
    if (key.IsArrow(direction) && direction.z != 0) ChangeThrust(direction.z > 0 ? 1 : -1, 0);
}

void Zel3DViewpointEditor::ChangeThrust(int direction, unsigned long)
{
    if (!m_flight) return;
    m_flight->GetGlider().MultiplySpeed(direction > 0 ? 1.4f : 0.7f);
    SetMessage(m_flight->GetGlider().GetVelocity());
}

// --- For all devices ---

ZelFlyGlider* Zel3DViewpointEditor::InitFly(int withDisplay)
{
    LetArrive();
    if (!_viewer) return nullptr;
    if (!m_flight)
        m_flight = std::make_unique<Flight>(*_viewer, *_viewpoint3D, withDisplay != 0);
    else if (!m_isFlying) // the view may be elsewhere by now
        m_flight->Prepare();
    if (withDisplay) m_flight->ShowDisplay();
    return &m_flight->GetGlider();
}

void Zel3DViewpointEditor::StartFly()
{
    if (!m_flight || m_isFlying) return;
    m_isFlying = true;
    const auto alive = ZelRef<ZelCommand>::Share(this);
    _viewpoint3D->StartAnimation(this);
    if (!m_isFlying || !_viewer) return;
    m_flightSteps = AddCallback(_viewer, ZelVizViewer::VIEWER_UPDATE(), &Zel3DViewpointEditor::ComputeNextStep);
    _viewer->Draw();
}

void Zel3DViewpointEditor::EndFly()
{
    m_flightSteps = 0;
    if (m_flight) m_flight->Pause();
    if (std::exchange(m_isFlying, false)) _viewpoint3D->StopAnimation(this);
}

void Zel3DViewpointEditor::CleanFly() { m_flight.reset(); }

void Zel3DViewpointEditor::ComputeNextStep(const char*, void*, ZelNotification*, void*, ZelCallback)
{
    const auto alive = ZelRef<ZelCommand>::Share(this);
    LetArrive(); // somebody may have sent the view elsewhere
    if (!m_flight) return;
    m_flight->Step(); // asks for the next frame
    UpdateFlyRep();
}

void Zel3DViewpointEditor::UpdateFlyRep()
{
    if (!m_flight) return;
    int x = 0, y = 0;
    GetRotationCenterPixelCoordinates(x, y);
    m_flight->UpdateDisplay({float(x), float(y)}, lostinspace != 0);
}

void Zel3DViewpointEditor::LeaveViewer()
{
    EndFly();
    CleanFly();
    UnlockHorizontal();
}

ZelPickPath* Zel3DViewpointEditor::CollisionPick(ZelMathVectorf direction, float length, ZelMathPointf origin,
                                                 float& distance)
{
    distance = 0;
    if (!_viewer) return nullptr;
    auto found = FlightGuard::FindSurface(*_viewer, origin, ZelMathDirectionf(direction), 0.01f, 1000 * length);
    if (found) distance = origin.DistanceTo(found->GetGlobalIntersection());
    return found.Detach();
}
