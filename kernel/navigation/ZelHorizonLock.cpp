#include "kernel/navigation/ZelHorizonLock.h"

void ZelHorizonLock::Set(Zel3DViewpoint& viewpoint)
{
    if (!m_on) m_gravityBefore = viewpoint.GetGravityDirection();
    m_on = true;
    m_up = viewpoint.GetUpDirection();
    m_origin = viewpoint.GetOrigin();
    viewpoint.SetGravityDirection(m_up);
}

void ZelHorizonLock::Release(Zel3DViewpoint& viewpoint)
{
    if (!m_on) return;
    m_on = false;
    viewpoint.SetGravityDirection(m_gravityBefore);
}

void ZelHorizonLock::Level(ZelView3D& view) const
{
    if (!m_on) return;
    view.eye += m_up * ((m_origin - view.eye) * m_up);
    view.Orthogonalize();
}
