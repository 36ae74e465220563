#include "kernel/settings/ZelInteroperabilitySettings.h"

#include "platform/settings/ZelSettingRepository.h"

#include <atomic>

static int ReadFlag()
{
    int flag = 0;
    ZelSettingRepository::GetRepository("Interoperability")->ReadSetting("DisplayYxText3D", &flag, 1);
    return flag;
}

static std::atomic<int>& Flag()
{
    static std::atomic<int> flag = ReadFlag();
    return flag;
}

int ZelGet3DTextTesselationFlag()
{
    const int flag = Flag();
    return flag == 0 || flag == -1 ? flag : 1;
}

void ZelSet3DTextTesselationFlag(int flag)
{
    ZelSettingRepository* repository = ZelSettingRepository::GetRepository("Interoperability");
    Flag() = repository->WriteSetting("DisplayYxText3D", &flag, 1) == -1 ? -1 : flag;
}

void ZelInitializeInteroperabilityRepository() { Flag() = ReadFlag(); }
