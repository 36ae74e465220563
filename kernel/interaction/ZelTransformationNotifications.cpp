#include "kernel/interaction/ZelTransformationNotifications.h"

#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

void ZelTransformationNotification::SetRotation(const ZelMathLine& line, const double& angle)
{
    m_line = line;
    m_angle = angle;
}

int ZelTransformationNotification::IsRotation(ZelMathLine& line, double& angle) const
{
    line = m_line;
    angle = m_angle;
    return std::abs(m_angle) > ZelGetDefaultTolerance().small;
}
