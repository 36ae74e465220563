#include "kernel/viewers/ZelVRImmersionManager.h"

#include "kernel/supports/ZelIVrcInfo.h"

float ZelVRImmersionManager::GetLastSetImmersionIPD()
{
    if (m_distance != Unknown) return m_distance;
    double distance = 0;
    if (const ZelRef<ZelIVrcInfo> display = ZelIVrcInfo::Find()) display->GetImmersionIPD(&distance);
    return m_distance = float(distance);
}
