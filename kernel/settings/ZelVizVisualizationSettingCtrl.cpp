#include "kernel/settings/ZelVizVisualizationSettingCtrl.h"

#include "kernel/core/ZelColorSpaces.h"
#include "kernel/settings/ZelSettingControllerTies.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

#include <cstdio>

using namespace zel;

namespace {
const ZelSysParamMap* Maps()
{
    static const ZelSysParamMap* const maps = [] {
        ZelSysParamMap* head = nullptr;
        for (const SettingRow& row : ZelSettingRows) {
            const char* const nameAndKey[] = {row.name, row.key};
            new ZelSysParamMap(nameAndKey, head); // links itself
        }
        return head;
    }();
    return maps;
}

void SetDefaults(VisuSettings& values)
{
    InitVisuSettingsToDefaultValues(values);
    const auto colour = [&](zel::Setting setting) { return values.intValues + ZelGetSettingRow(setting).place; };

    if (ZelGetEnv("ZelVisDev201")) { // the grey that is as light as the background
        const unsigned int* background = colour(zel::Setting::BackgroundRGB);
        int hue, saturation, lightness, grey[3];
        ZelConvertIntRGBToIntHSL(int(background[0]), int(background[1]), int(background[2]), &hue, &saturation,
                                 &lightness);
        ZelConvertIntHSLToIntRGB(hue, 0, lightness, &grey[0], &grey[1], &grey[2]);
        for (int i = 0; i < 3; ++i) colour(zel::Setting::NoShowBackgroundRGB)[i] = unsigned(grey[i]);
    }

    // Recorded sessions compare images: they keep the orange that they were recorded with.
    if (ZelRecord::IsRecording() || ZelGetEnv("HVL_WKT_UUID")) return;
    for (zel::Setting orange : {zel::Setting::SelectedElementRGB, zel::Setting::PreselectedElementRGB})
        colour(orange)[1] = 128;
}
}

ZelVizVisualizationSettingCtrl::ZelVizVisualizationSettingCtrl(const char* repositoryName)
    : ZelSysSettingController(repositoryName)
{
    SetParamMaps(Maps());
    ZelVizVisualizationSettingCtrl::Initialize();
}

HRESULT ZelVizVisualizationSettingCtrl::GetTheController(const IID& id, ZelBaseUnknown** out)
{
    return ZelGetOneController<ZelVizVisualizationSettingCtrl>(id, out);
}

HRESULT ZelVizVisualizationSettingCtrl::Initialize()
{
    VisuSettings values;
    SetDefaults(values);
    Read(values);
    m_values.Take(values);
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::InitDefaultValues()
{
    VisuSettings values;
    SetDefaults(values);
    m_values.Take(values);
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::InitSettingValues()
{
    VisuSettings values;
    values.Take(m_values);
    Read(values);
    m_values.Take(values);
    return S_OK;
}

void ZelVizVisualizationSettingCtrl::Read(VisuSettings& values)
{
    // Old repositories hold the integers in one array; keys of their own win.
    unsigned int packed[VisuSettings::packedIntegers + 1];
    const bool isPacked =
        ReadAttr("Integers", packed, VisuSettings::packedIntegers + 1) == VisuSettings::packedIntegers;

    for (const SettingRow& row : ZelSettingRows) {
        unsigned int integers[3];
        float real;
        bool isAccepted = true;
        if (row.count == 0) {
            if (ReadAttr(row.key, &real, 1) != 1) continue;
            isAccepted = row.Accepts(real);
            if (isAccepted) values.floatValues[row.place] = real;
        } else {
            if (ReadAttr(row.key, integers, row.count) != row.count) {
                if (isPacked && row.isRecord) values.intValues[row.place] = packed[row.place];
                continue;
            }
            isAccepted = row.Accepts(integers);
            for (int i = 0; i < row.count && isAccepted; ++i) values.intValues[row.place + i] = integers[i];
        }
        if (!isAccepted) std::fprintf(stderr, "setting \"%s\" is out of its range: its default is used\n", row.key);
    }

    // Older repositories know the levels of detail only.
    const auto derive = [&](zel::Setting cull, zel::Setting detail) {
        const SettingRow& row = ZelGetSettingRow(cull);
        const float level = values.floatValues[ZelGetSettingRow(detail).place]; // 0 to 40
        unsigned int value;
        if (ReadAttr(row.key, &value, 1) == 1) return;
        value = level < 2 ? 2 : unsigned(level);
        values.intValues[row.place] = value;
        WriteAttr(row.key, &value, 1);
    };
    derive(zel::Setting::StaticCull, zel::Setting::StaticLOD);
    derive(zel::Setting::DynamicCull, zel::Setting::DynamicLOD);

    unsigned int& accurate = values.intValues[ZelGetSettingRow(zel::Setting::AccuratePickingWindowSize).place];
    const unsigned int window = values.intValues[ZelGetSettingRow(zel::Setting::PickingWindowSize).place];
    if (accurate > window) accurate = window;
}

HRESULT ZelVizVisualizationSettingCtrl::Rollback()
{
    ZelSysSettingController::Rollback();
    return Initialize();
}

HRESULT ZelVizVisualizationSettingCtrl::ResetToAdminValues(char** names, int count)
{
    ZelSysSettingController::ResetToAdminValues(names, count);
    return Initialize();
}

HRESULT ZelVizVisualizationSettingCtrl::Write(zel::Setting setting, const unsigned int* values)
{
    const SettingRow& row = ZelGetSettingRow(setting);
    if (!row.Accepts(values) || WriteAttr(row.key, values, row.count) != row.count) return E_FAIL;
    for (int i = 0; i < row.count; ++i) VisuSettings::Store(m_values.intValues[row.place + i], values[i]);
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::Write(zel::Setting setting, const float* value)
{
    const SettingRow& row = ZelGetSettingRow(setting);
    if (!row.Accepts(*value) || WriteAttr(row.key, value, 1) != 1) return E_FAIL;
    VisuSettings::Store(m_values.floatValues[row.place], *value);
    return S_OK;
}

// A setting that another one follows: both change, or neither does.
template<class T> HRESULT ZelVizVisualizationSettingCtrl::WriteBoth(zel::Setting setting, T value,
                                                                    zel::Setting follower, unsigned int followersValue)
{
    T former;
    if constexpr (std::is_same_v<T, float>)
        former = VisuSettings::Load(m_values.floatValues[ZelGetSettingRow(setting).place]);
    else
        former = Integer(setting);

    if (Write(setting, &value) != S_OK) return E_FAIL;
    if (Write(follower, &followersValue) == S_OK || Integer(follower) == followersValue) return S_OK;
    Write(setting, &former);
    return E_FAIL;
}

HRESULT ZelVizVisualizationSettingCtrl::SetInteger(zel::Setting setting, unsigned int value)
{
    if (setting == zel::Setting::AccuratePickingWindowSize && value > Integer(zel::Setting::PickingWindowSize))
        return E_FAIL;
    if (setting == zel::Setting::PickingWindowSize && value < Integer(zel::Setting::AccuratePickingWindowSize))
        return WriteBoth(setting, value, zel::Setting::AccuratePickingWindowSize, value);
    return Write(setting, &value);
}

HRESULT ZelVizVisualizationSettingCtrl::SetReal(zel::Setting setting, float value)
{
    const bool is3D =
        setting == zel::Setting::Viz3DProportionnalAccuracy || setting == zel::Setting::Viz3DFixedAccuracy;
    if (is3D && value < 0.01f && !ZelGetEnv("ZEL_ALLOWED_ACCURACY_MICRON_ONLYFOR_RNQ_WVD")) return E_FAIL;

    switch (setting) { // an accuracy that is set is the one that holds
    case zel::Setting::Viz3DProportionnalAccuracy: return WriteBoth(setting, value, zel::Setting::Viz3DAccuracyMode, 0);
    case zel::Setting::Viz3DFixedAccuracy: return WriteBoth(setting, value, zel::Setting::Viz3DAccuracyMode, 1);
    case zel::Setting::Viz2DProportionnalAccuracy: return WriteBoth(setting, value, zel::Setting::Viz2DAccuracyMode, 0);
    case zel::Setting::Viz2DFixedAccuracy: return WriteBoth(setting, value, zel::Setting::Viz2DAccuracyMode, 1);
    default: return Write(setting, &value);
    }
}

HRESULT ZelVizVisualizationSettingCtrl::SetLock(zel::Setting setting, bool on)
{
    const char* key = ZelGetSettingRow(setting).key;
    return on ? Lock(key) : Unlock(key);
}

HRESULT ZelVizVisualizationSettingCtrl::GetBackFaceCullingMode(unsigned char& on) const
{
    const unsigned int mode = Integer(zel::Setting::BackFaceCullingMode);
    on = mode == 1 || mode == 2;
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::SetBackFaceCullingMode(unsigned char on)
{
    const bool isFirstPair = Integer(zel::Setting::BackFaceCullingMode) < 2;
    return SetInteger(zel::Setting::BackFaceCullingMode, isFirstPair ? (on ? 1 : 0) : (on ? 2 : 3));
}
