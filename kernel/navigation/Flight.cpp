#include "kernel/navigation/Flight.h"

#include "kernel/core/ZelMilliseconds.h"
#include "kernel/navigation/Zel3DFlyRep.h"
#include "kernel/settings/ZelVisualizationSettings.h"
#include "kernel/viewers/ZelVizViewer.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"
#include "platform/commands/ZelRecord.h"

#include <algorithm>

using namespace zel;

Flight::Flight(ZelVizViewer& viewer, Zel3DViewpoint& viewpoint, bool withDisplay)
    : m_viewer(viewer), m_viewpoint(viewpoint)
{
    Prepare();
    if (withDisplay) ShowDisplay();
}

void Flight::Prepare()
{
    m_sensitivity = float(ZelGetFlySensitivity()) / 10000;
    m_lastStep = 0;
    if (m_guard) m_guard->Release(m_glider);
    m_guard = {};
    m_glider.UpdateFromViewpoint(m_viewpoint);
    KeepPlace();
    m_glider._gravityOn = m_glider._onGround = 0;
    m_glider._fallVelocity = {};
    const bool walks = ZelGetFollowGroundMode() != 0, collides = ZelGetFlyCollisionMode() != 0;
    if (walks) Walk();
    if (walks || collides) // who walks needs the ground at least
        m_guard = std::make_unique<FlightGuard>(m_viewer, m_viewpoint,
                                                FlightGuard::Settings{collides, walks, ZelGetFollowGroundAltitude(),
                                                                      collides && ZelGetFlyCollisionType() != 0,
                                                                      ZelGetFlyCollisionShereRadius()});
}

void Flight::ShowDisplay()
{
    if (!m_display) m_display.reset(new Zel3DFlyRep(&m_viewer));
}

Flight::~Flight() = default;

void Flight::Walk()
{
    const ZelMathVectorf up = m_viewpoint.GetGravityDirection();
    m_glider._gravityOn = 1;
    m_glider._gravityStep = -up;
    m_glider._fallVelocity = up * (m_viewpoint.GetBoundingSphere().radius / 10000); // a small hop to begin with
}

// --- Steering: gentle near the middle ---

void Flight::Turn(const ZelMathVector2Df& offset)
{
    const float x = 1.5f * offset.x, y = 1.5f * offset.y;
    m_glider.Turn(-x * x * x * m_sensitivity);
    m_glider.Pull(-y * y * y * m_sensitivity);
    m_glider.Bank(0);
}

void Flight::Bank(const ZelMathVector2Df& offset)
{
    const float x = 1.5f * offset.x;
    m_glider.Bank(-x * x * x * m_sensitivity);
}

// --- Steps ---

void Flight::Step()
{
    if (!IsInPlace()) m_glider.UpdateFromViewpoint(m_viewpoint);
    // In a session that is captured or replayed, each step takes the same time.
    const int now = ZelRecord::IsRecording() ? 0 : GetTimeInMilliseconds();
    const auto elapsed = unsigned(m_lastStep ? now - m_lastStep : 0);
    m_lastStep = now;

    if (m_guard) m_guard->BendNextStep(m_glider, elapsed, m_display.get());
    m_glider.UpdatePosition(elapsed);
    m_glider.UpdateSpeed(elapsed);
    if (m_viewpoint.GetGravityMode() != ZelNoGravity) KeepHorizon();
    KeepPlace();
    m_glider.UpdateViewpoint(m_viewpoint); // whose listeners may end the flight
}

void Flight::KeepPlace() { m_place = {m_glider._eyePosition, m_glider._sight, m_glider._up}; }

// Whether the view is where the last step has left it. Who flies may ask for another one, and goes on from there.
bool Flight::IsInPlace() const
{
    const View3D& view = m_viewpoint.GetView();
    const auto isSame = [](const ZelMathVectorf& a, const ZelMathVectorf& b) { return (a - b).Norm() < 1e-3f; };
    return view.eye == m_place.eye && isSame(view.sight, m_place.sight) && isSame(view.up, m_place.up);
}

// Takes the roll away; who flies upside down goes on so.
void Flight::KeepHorizon()
{
    const ZelMathDirectionf &up = m_viewpoint.GetGravityDirection(), &sight = m_glider._sight;
    const float steepness = sight * up;
    if (steepness > 0.999f) {
        m_glider._left = ZelMathDirectionf(m_glider._up ^ up);
    } else if (steepness < -0.999f) {
        m_glider._left = ZelMathDirectionf(m_glider._up ^ -up);
    } else {
        m_glider._left = ZelMathDirectionf(m_glider._up * up > 0 ? up ^ sight : sight ^ up);
        m_glider._up = ZelMathDirectionf(sight ^ m_glider._left);
    }
}

void Flight::UpdateDisplay(const ZelMathPoint2Df& center, bool marksScene)
{
    if (!m_display) return;
    m_display->ShowOver(m_viewpoint);
    if (marksScene)
        m_display->UpdateLostInSpaceDirection(&m_viewpoint);
    else
        m_display->DestroyLostInSpaceGP();
    m_display->SetCenter(center);
    m_display->SetVelocity(m_glider.GetVelocity());
    m_display->SetTurnSpeed(m_glider._turnSpeed);
    m_display->SetPullSpeed(m_glider._pullSpeed);
    m_display->SetBankSpeed(m_glider._bankSpeed);
    m_display->SetModified(1);
}
