#include "kernel/navigation/HorizonLock.h"

using namespace zel;

void HorizonLock::Set(Zel3DViewpoint& viewpoint)
{
    viewpoint.Arrive();
    m_gravityBefore = GetGravity(viewpoint);
    m_on = true;
    m_up = viewpoint.GetGravityMode() == ZelNoGravity ? viewpoint.GetUpDirection() : m_gravityBefore;
    m_origin = viewpoint.GetOrigin();
    viewpoint.SetGravityDirection(m_up);
}

ZelMathDirectionf HorizonLock::GetGravity(const Zel3DViewpoint& viewpoint) const
{
    const ZelMathDirectionf& now = viewpoint.GetGravityDirection();
    return m_on && now == m_up ? m_gravityBefore : now;
}

void HorizonLock::Release(Zel3DViewpoint& viewpoint)
{
    if (m_on) viewpoint.SetGravityDirection(GetGravity(viewpoint));
    m_on = false;
}

void HorizonLock::Level(View3D& view) const
{
    if (!m_on) return;
    view.eye += m_up * ((m_origin - view.eye) * m_up);
    view.Orthogonalize();
}
