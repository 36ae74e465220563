#include "kernel/navigation/HorizonLock.h"

using namespace zel;

void HorizonLock::Set(Zel3DViewpoint& viewpoint)
{
    viewpoint.Arrive();
    if (!m_on) m_gravityBefore = viewpoint.GetGravityDirection();
    m_on = true;
    m_up = viewpoint.GetUpDirection();
    m_origin = viewpoint.GetOrigin();
    viewpoint.SetGravityDirection(m_up);
}

void HorizonLock::Release(Zel3DViewpoint& viewpoint)
{
    if (!m_on) return;
    m_on = false;
    viewpoint.SetGravityDirection(m_gravityBefore);
}

void HorizonLock::Level(View3D& view) const
{
    if (!m_on) return;
    view.eye += m_up * ((m_origin - view.eye) * m_up);
    view.Orthogonalize();
}
