/*
 * Reads and writes single integers under the keys of the "WQSFormat" repository and derives the
 * adhesion and light scene questions from them. Saving is a call of its own beside the writes. The
 * activation flag stays outside the repository, in an atomic that lasts as long as the process.
 */
#include "kernel/settings/ZelWQSSettings.h"

#include "kernel/streaming/ZelWQSTestContainer.h"
#include "platform/framework/ZelEnvironment.h"
#include "platform/settings/ZelSettingRepository.h"

#include <algorithm>
#include <atomic>

static ZelSettingRepository& Repository()
{
    static ZelSettingRepository* const repository = ZelSettingRepository::GetRepository("WQSFormat");
    return *repository;
}

int ZelGetWQSRepositoryValue(const char* key, int absent)
{
    // Starts as the caller's default, so that is the result when the read succeeds without putting
    // a value here.
    auto value = unsigned(absent);
    if (!key || Repository().ReadSetting(key, &value, 1) == -1) return -1;
    return int(value);
}

HRESULT ZelSetWQSRepositoryValue(const char* key, int value)
{
    const unsigned int stored = unsigned(value);
    return key && Repository().WriteSetting(key, &stored, 1) != -1 ? S_OK : E_FAIL;
}

int ZelSaveWQSRepository() { return Repository().SaveRepository(); }

const char* ZelGetWQSAdhesionName(int index)
{
    return index >= 0 && index < ZelVizWQSAdhesionCount ? ZelVizWQSAdhesions[index] : nullptr;
}

int ZelGetWQSAdhesionCurrentlyRequested()
{
    // Only 1 counts; the -1 of a failed read doesn't.
    const auto isRequested = [](const char* name) { return ZelGetWQSRepositoryValue(name) == 1; };
    const auto requested = std::count_if(std::begin(ZelVizWQSAdhesions), std::end(ZelVizWQSAdhesions), isRequested);
    // The test container adds one, so the sum can be 6 with five names.
    return int(requested) + (ZelGetWQS_TSTForVisuContainer() ? 1 : 0);
}

static std::atomic<int> ZelVizWQSAdhesionActivated{1};
void ZelSetWQSAdhesionActivated(int on) { ZelVizWQSAdhesionActivated = on; }
int ZelGetWQSAdhesionActivated() { return ZelVizWQSAdhesionActivated; }

void ZelSetLightSceneGraph(int value) { ZelSetWQSRepositoryValue("LightSceneGraph", value); }

int ZelGetLightSceneGraph()
{
    // Looked up once, and its presence is enough: even the value "0" forces light scenes.
    static const bool isForced = ZelGetEnv("ZelLightSceneGraph") != nullptr;
    // Readers take anything but 0 for "on": a repository that can't be read must not switch it on.
    return isForced ? 1 : std::max(ZelGetWQSRepositoryValue("LightSceneGraph"), 0);
}
