#include "kernel/settings/ZelVisualizationSettings.h"

#include "kernel/settings/ZelVizVisualizationSettingCtrl.h"
#include "platform/framework/ZelEnvironment.h"

#include <algorithm>
#include <mutex>
#include <vector>

using namespace zel;

using Controller = ZelVizVisualizationSettingCtrl;

namespace {
std::atomic<Controller*> s_controller; // null until the first use
int s_isoparGenerationAtStart = 0;     // written before s_controller, and never again
std::atomic<int> s_spaceDeviceActive{0};

Controller* FirstUse() // null only when memory is short
{
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    if (Controller* controller = s_controller) return controller;

    ZelBaseUnknown* object = nullptr;
    if (Controller::GetTheController(IID_IUnknown, &object) < 0) return nullptr;
    Controller* controller = static_cast<Controller*>(object);
    unsigned char isopars = 0;
    controller->GetIsoparGenerationMode(isopars);
    s_isoparGenerationAtStart = isopars;
    s_controller.store(controller, std::memory_order_release);
    return controller;
}

inline Controller* GetController()
{
    Controller* controller = s_controller.load(std::memory_order_acquire);
    return controller ? controller : FirstUse();
}

template<class T> T Get(HRESULT (Controller::*get)(T&) const)
{
    T value{};
    if (const Controller* controller = GetController()) (controller->*get)(value);
    return value;
}
template<class T> void Set(HRESULT (Controller::*set)(T), T value)
{
    if (Controller* controller = GetController()) (controller->*set)(value);
}
int GetLock(HRESULT (Controller::*getInfo)(ZelSettingInfo*))
{
    char lock = 'V';
    ZelSettingInfo info;
    Controller* controller = GetController();
    if (controller && (controller->*getInfo)(&info) >= 0) info.GetLock(lock);
    return static_cast<signed char>(lock);
}
int SetLock(HRESULT (Controller::*setLock)(unsigned char), int on)
{
    Controller* controller = GetController();
    return controller && (controller->*setLock)(on != 0) >= 0 ? 0 : -1;
}

int GetSwitch(zel::Setting setting, HRESULT (Controller::*get)(unsigned char&) const)
{
    switch (setting) {
    case zel::Setting::Gravity: return Get(get) ? 2 : 0;
    case zel::Setting::MinimumFPSMode:
        return s_spaceDeviceActive.load(std::memory_order_relaxed) ? Get(&Controller::GetMinimumSpaceFPSMode)
                                                                   : Get(get);
    case zel::Setting::ShaderMode: return 0;
    default: return Get(get);
    }
}
}

// Names that don't follow the rule.
#define ZelGetIsoparGeneration ZelGetInstantIsoparGeneration
#define ZelGetFlyCollisionSphereRadius ZelGetFlyCollisionShereRadius
#define ZelGetLockFollowGroundAltitude ZelGetLockFollowGroundAltitutde
#define ZelGetLockSharpeSmoothEdgesRatio ZelGetLockSharpeSmoothEdgesMode
#define ZelSetLockSharpeSmoothEdgesRatio ZelSetLockSharpeSmoothEdgesMode

#define LOCKS(setting, accessor)                                                                                       \
    int ZelGetLock##accessor() { return GetLock(&Controller::Get##setting##Info); }                                    \
    int ZelSetLock##accessor(int on) { return SetLock(&Controller::Set##setting##Lock, on); }
#define SWITCH(setting, accessor, ...)                                                                                 \
    LOCKS(setting, accessor)                                                                                           \
    int ZelGet##accessor() { return GetSwitch(zel::Setting::setting, &Controller::Get##setting); }                     \
    void ZelSet##accessor(int on) { Set<unsigned char>(&Controller::Set##setting, on != 0); }
#define INTEGER(setting, accessor, ...)                                                                                \
    LOCKS(setting, accessor)                                                                                           \
    int ZelGet##accessor() { return int(Get<unsigned int>(&Controller::Get##setting)); }                               \
    void ZelSet##accessor(int value) { Set(&Controller::Set##setting, unsigned(value)); }
#define REAL(setting, accessor, ...)                                                                                   \
    LOCKS(setting, accessor)                                                                                           \
    float ZelGet##accessor() { return Get(&Controller::Get##setting); }                                                \
    void ZelSet##accessor(float value) { Set(&Controller::Set##setting, value); }
#define COLOUR(setting, accessor, ...)                                                                                 \
    LOCKS(setting, accessor)                                                                                           \
    void ZelGet##accessor(unsigned int* red, unsigned int* green, unsigned int* blue)                                  \
    {                                                                                                                  \
        if (const Controller* controller = GetController()) controller->Get##setting(red, green, blue);                \
    }                                                                                                                  \
    void ZelSet##accessor(unsigned int red, unsigned int green, unsigned int blue)                                     \
    {                                                                                                                  \
        if (Controller* controller = GetController()) controller->Set##setting(red, green, blue);                      \
    }
#define ENUMERATION(setting, accessor, ...)                                                                            \
    LOCKS(setting, accessor)                                                                                           \
    int ZelGet##accessor() { return Get<Controller::Zel##setting>(&Controller::Get##setting); }                        \
    void ZelSet##accessor(int value)                                                                                   \
    {                                                                                                                  \
        Set<Controller::Zel##setting>(&Controller::Set##setting, Controller::Zel##setting(value));                     \
    }
#define RECORD(setting, ...)                                                                                           \
    LOCKS(setting, setting)                                                                                            \
    int ZelGet##setting() { return int(Get<unsigned int>(&Controller::Get##setting)); }                                \
    void ZelSet##setting(int value) { Set(&Controller::Set##setting, unsigned(value)); }
#define STORED(...)
#include "kernel/settings/ZelSettingTable.inl"
#undef LOCKS
#undef ZelGetIsoparGeneration

int ZelGetIsoparGeneration() { return GetController() ? s_isoparGenerationAtStart : 0; }

unsigned int ZelGetSettingsStamp() { return VisuSettings::s_stamp.load(std::memory_order_acquire); }

float ZelGetRealYx3DCurveAccuracy()
{
    const float stretched = ((ZelGet3DCurveAccuracy() - 0.1f) * 0.7f) / 0.9f + 0.3f;
    return std::clamp(stretched, 0.3f, 1.0f);
}

// ---- Values that are never stored

namespace {
int FacesMode() // one variable for both
{
    return ZelGetEnvValue("ZelVizNewFacesSelectionForWireframeMode") == 0 ? 2 : 0;
}
auto s_newFacesSelection = ZelVizFacesSelectionModeInWireframe(FacesMode());
auto s_pickingWindowForFaces = ZelVizUsePickingWindowSizeForFaces(FacesMode());
float s_targetSagForMesh0 = 0.1f;
int s_externalDiscretizationMode = 0, s_uvMesh0Mode = 0, s_wysiwygMode = 0;
}

ZelVizFacesSelectionModeInWireframe ZelGetNewFacesSelectionForWireframeMode() { return s_newFacesSelection; }
void ZelSetNewFacesSelectionForWireframeMode(ZelVizFacesSelectionModeInWireframe mode) { s_newFacesSelection = mode; }
ZelVizUsePickingWindowSizeForFaces ZelGetUsePickingWindowSizeForFaces() { return s_pickingWindowForFaces; }
void ZelSetUsePickingWindowSizeForFaces(ZelVizUsePickingWindowSizeForFaces mode) { s_pickingWindowForFaces = mode; }
float ZelGetTargetSagForMesh0() { return s_targetSagForMesh0; }
void ZelSetTargetSagForMesh0(float sag) { s_targetSagForMesh0 = sag; }
int ZelGetExternalDiscretizationMode() { return s_externalDiscretizationMode; }
void ZelSetExternalDiscretizationMode(int mode) { s_externalDiscretizationMode = mode; }
int ZelGetUVMesh0Mode() { return s_uvMesh0Mode; }
void ZelSetUVMesh0Mode(int mode) { s_uvMesh0Mode = mode; }
int ZelGetWysiwygMode() { return s_wysiwygMode; }
void ZelSetWysiwygMode(int mode) { s_wysiwygMode = mode >= 0 && mode <= 2 ? mode : 0; }
void SetSpaceDeviceActive(int on) { s_spaceDeviceActive = on; }

// ---- The repository

ZelSettingRepository* ZelGetVisualizationRepository()
{
    GetController();
    return ZelSettingRepository::GetRepository("VisualizationRepository");
}

static void WriteDefaults(ZelSettingRepository& repository)
{
    VisuSettings values;
    InitVisuSettingsToDefaultValues(values);
    for (const SettingRow& row : ZelSettingRows) {
        if (row.count == 0)
            repository.WriteSetting(row.key, &values.floatValues[row.place], 1);
        else
            repository.WriteSetting(row.key, &values.intValues[row.place], row.count);
    }
}

static void ResetGroup(ZelSettingRepository& repository, int group)
{
    if (group == 0) return repository.ResetToAdminValues();
    std::vector<const char*> keys;
    for (const SettingRow& row : ZelSettingRows)
        if (row.resetGroup == group && group > 0) keys.push_back(row.key);
    if (group == 4) keys.push_back(ZelGetSettingRow(zel::Setting::AxisSystemLength).key);
    repository.ResetToAdminValues(keys.data(), int(keys.size()));
}

void ZelInitializeVisualizationRepository(int mode, int group)
{
    Controller* controller = GetController();
    ZelSettingRepository* repository = ZelGetVisualizationRepository();
    if (mode == 1) WriteDefaults(*repository);
    if (mode == 2) ResetGroup(*repository, group);
    if (controller) controller->Initialize();
    repository->Commit();
}

void ZelSaveVisualizationRepository() { ZelGetVisualizationRepository()->SaveRepository(); }
void ZelCommitVisualizationRepository() { ZelGetVisualizationRepository()->Commit(); }
void ZelRollbackVisualizationRepository()
{
    ZelGetVisualizationRepository()->Rollback();
    ZelInitializeVisualizationRepository(0, 0);
}
