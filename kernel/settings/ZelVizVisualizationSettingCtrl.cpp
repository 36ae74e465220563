#include "kernel/settings/ZelVizVisualizationSettingCtrl.h"

#include "kernel/core/ZelColorSpaces.h"
#include "kernel/settings/ZelSettingControllerTies.h"
#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

#include <cstdio>

namespace {
const ZelSysParamMap* Maps()
{
    static const ZelSysParamMap* const maps = [] {
        ZelSysParamMap* head = nullptr;
        for (const ZelSettingRow& row : ZelSettingRows) {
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
    const auto colour = [&](ZelSetting setting) { return values.intValues + ZelGetSettingRow(setting).place; };

    if (ZelGetEnv("ZelVisDev201")) { // the grey that is as light as the background
        const unsigned int* background = colour(ZelSetting::BackgroundRGB);
        int hue, saturation, lightness, grey[3];
        ZelConvertIntRGBToIntHSL(int(background[0]), int(background[1]), int(background[2]), &hue, &saturation,
                                 &lightness);
        ZelConvertIntHSLToIntRGB(hue, 0, lightness, &grey[0], &grey[1], &grey[2]);
        for (int i = 0; i < 3; ++i) colour(ZelSetting::NoShowBackgroundRGB)[i] = unsigned(grey[i]);
    }

    // Recorded sessions compare images: they keep the orange that they were recorded with.
    if (ZelRecord::IsRecording() || ZelGetEnv("HVL_WKT_UUID")) return;
    for (ZelSetting orange : {ZelSetting::SelectedElementRGB, ZelSetting::PreselectedElementRGB})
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

    for (const ZelSettingRow& row : ZelSettingRows) {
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
    const auto derive = [&](ZelSetting cull, ZelSetting detail) {
        const ZelSettingRow& row = ZelGetSettingRow(cull);
        const float level = values.floatValues[ZelGetSettingRow(detail).place]; // 0 to 40
        unsigned int value;
        if (ReadAttr(row.key, &value, 1) == 1) return;
        value = level < 2 ? 2 : unsigned(level);
        values.intValues[row.place] = value;
        WriteAttr(row.key, &value, 1);
    };
    derive(ZelSetting::StaticCull, ZelSetting::StaticLOD);
    derive(ZelSetting::DynamicCull, ZelSetting::DynamicLOD);

    unsigned int& accurate = values.intValues[ZelGetSettingRow(ZelSetting::AccuratePickingWindowSize).place];
    const unsigned int window = values.intValues[ZelGetSettingRow(ZelSetting::PickingWindowSize).place];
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

HRESULT ZelVizVisualizationSettingCtrl::Write(ZelSetting setting, const unsigned int* values)
{
    const ZelSettingRow& row = ZelGetSettingRow(setting);
    if (!row.Accepts(values) || WriteAttr(row.key, values, row.count) != row.count) return E_FAIL;
    for (int i = 0; i < row.count; ++i) VisuSettings::Store(m_values.intValues[row.place + i], values[i]);
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::Write(ZelSetting setting, const float* value)
{
    const ZelSettingRow& row = ZelGetSettingRow(setting);
    if (!row.Accepts(*value) || WriteAttr(row.key, value, 1) != 1) return E_FAIL;
    VisuSettings::Store(m_values.floatValues[row.place], *value);
    return S_OK;
}

// A setting that another one follows: both change, or neither does.
template<class T> HRESULT ZelVizVisualizationSettingCtrl::WriteBoth(ZelSetting setting, T value, ZelSetting follower,
                                                                    unsigned int followersValue)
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

HRESULT ZelVizVisualizationSettingCtrl::SetInteger(ZelSetting setting, unsigned int value)
{
    if (setting == ZelSetting::AccuratePickingWindowSize && value > Integer(ZelSetting::PickingWindowSize))
        return E_FAIL;
    if (setting == ZelSetting::PickingWindowSize && value < Integer(ZelSetting::AccuratePickingWindowSize))
        return WriteBoth(setting, value, ZelSetting::AccuratePickingWindowSize, value);
    return Write(setting, &value);
}

HRESULT ZelVizVisualizationSettingCtrl::SetReal(ZelSetting setting, float value)
{
    const bool is3D = setting == ZelSetting::Viz3DProportionnalAccuracy || setting == ZelSetting::Viz3DFixedAccuracy;
    if (is3D && value < 0.01f && !ZelGetEnv("ZEL_ALLOWED_ACCURACY_MICRON_ONLYFOR_RNQ_WVD")) return E_FAIL;

    switch (setting) { // an accuracy that is set is the one that holds
    case ZelSetting::Viz3DProportionnalAccuracy: return WriteBoth(setting, value, ZelSetting::Viz3DAccuracyMode, 0);
    case ZelSetting::Viz3DFixedAccuracy: return WriteBoth(setting, value, ZelSetting::Viz3DAccuracyMode, 1);
    case ZelSetting::Viz2DProportionnalAccuracy: return WriteBoth(setting, value, ZelSetting::Viz2DAccuracyMode, 0);
    case ZelSetting::Viz2DFixedAccuracy: return WriteBoth(setting, value, ZelSetting::Viz2DAccuracyMode, 1);
    default: return Write(setting, &value);
    }
}

HRESULT ZelVizVisualizationSettingCtrl::SetLock(ZelSetting setting, bool on)
{
    const char* key = ZelGetSettingRow(setting).key;
    return on ? Lock(key) : Unlock(key);
}

HRESULT ZelVizVisualizationSettingCtrl::GetBackFaceCullingMode(unsigned char& on) const
{
    const unsigned int mode = Integer(ZelSetting::BackFaceCullingMode);
    on = mode == 1 || mode == 2;
    return S_OK;
}

HRESULT ZelVizVisualizationSettingCtrl::SetBackFaceCullingMode(unsigned char on)
{
    const bool isFirstPair = Integer(ZelSetting::BackFaceCullingMode) < 2;
    return SetInteger(ZelSetting::BackFaceCullingMode, isFirstPair ? (on ? 1 : 0) : (on ? 2 : 3));
}
