#include "kernel/supports/ZelIVrcInfo.h"

#include "platform/framework/ZelTie.h"

ZelRef<ZelIVrcInfo> ZelIVrcInfo::Find()
{
    void* found = nullptr;
    if (ZelInstantiateComponent("ZelVrcInfo", IID_ZelIVrcInfo, &found) != S_OK || !found) return {};
    auto info = ZelRef<ZelIVrcInfo>::Take(static_cast<ZelIVrcInfo*>(found));
    return info->IsReady(0) ? info : ZelRef<ZelIVrcInfo>();
}
