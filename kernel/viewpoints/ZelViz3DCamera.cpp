#include "kernel/viewpoints/ZelViz3DCamera.h"

#include <cmath>

ZelViz3DCamera::ZelViz3DCamera(ZelUnicodeString name) : ZelVizCamera(name, ZelCameraAsViewpoint) {}

ZelViz3DCamera::ZelViz3DCamera(ZelUnicodeString name, ZelMathPoint origin, ZelMathDirection direction,
                               ZelMathDirection zenith)
    : ZelVizCamera(name, ZelCameraAsViewpoint), m_origin(origin), m_direction(direction),
      m_zenith(VerifyDirection(direction, zenith))
{
}

void ZelViz3DCamera::SetType(ZelCameraType type)
{
    const ZelCameraType before = GetType();
    if (type != before && type == ZelCameraPerspective)
        m_viewAngle = std::atan(1 / (m_targetDistance * m_zoom)) * ZelRadianToDegree;
    if (type != before && type == ZelCameraParallel)
        m_zoom = 1 / (m_targetDistance * std::tan(m_viewAngle * ZelDegreeToRadian));
    m_type = type;
}

ZelMathDirection ZelViz3DCamera::VerifyDirection(ZelMathDirection direction, ZelMathDirection zenith)
{
    for (const ZelMathVector& choice : {ZelMathVector(zenith), ZelMathVector(1, 0, 0)})
        if (const ZelMathVector across = direction ^ choice; across.Norm() > 1e-9)
            return ZelMathDirection(across ^ direction);
    return {0, 0, 1}; // it looks along the x axis
}

void ZelViz3DCamera::SetDirection(ZelMathDirection direction)
{
    m_direction = direction;
    m_zenith = VerifyDirection(direction, m_zenith);
}

void ZelViz3DCamera::SetZenith(ZelMathDirection zenith)
{
    m_zenith = zenith;
    m_direction = VerifyDirection(zenith, m_direction);
}

void ZelViz3DCamera::SetTarget(ZelMathPoint target)
{
    m_targetDistance = m_origin.DistanceTo(target);
    SetDirection(ZelMathDirection(target - m_origin));
}
