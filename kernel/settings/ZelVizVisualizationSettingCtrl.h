#pragma once

#include "kernel/settings/ZelIVizVisualizationSettingAtt.h"
#include "kernel/settings/ZelVisuSettings.h"
#include "platform/framework/ZelNotification.h"
#include "platform/settings/ZelSysSettingController.h"

class ZelVizVisualizationSettingCtrlUpdatedEvt : public ZelNotification {
    ZEL_CLASS(ZelVizVisualizationSettingCtrlUpdatedEvt, ZelNotification)
};

// The controller of "VisualizationRepository": all settings in memory. A setter checks the value, writes it to the
// repository and only then keeps it. Inside the kernel the functions of ZelVisualizationSettings.h are the way here.
class ZelVizVisualizationSettingCtrl : public ZelSysSettingController {
    ZEL_CLASS(ZelVizVisualizationSettingCtrl, ZelSysSettingController)
    explicit ZelVizVisualizationSettingCtrl(const char* repositoryName = "VisualizationRepository");

    static HRESULT GetTheController(const IID& id, ZelBaseUnknown** out); // the one of the process, never released
    static const char* Updated() { return ZelVizVisualizationSettingCtrlUpdatedEvt::ClassName(); }

    HRESULT Initialize() override; // the defaults, and over them what the repository holds
    HRESULT InitDefaultValues();
    HRESULT InitSettingValues();
    HRESULT Rollback() override;
    HRESULT ResetToAdminValues(char** names, int count) override;

    // The operations of ZelIVizVisualizationSettingAtt.
    using ZelFullSceneAntiAliasingMode = ZelIVizVisualizationSettingAtt::ZelFullSceneAntiAliasingMode;
    using ZelBackFaceCullingMode = ZelIVizVisualizationSettingAtt::ZelBackFaceCullingMode;

#define COMMON(setting)                                                                                                \
    HRESULT Get##setting##Info(ZelSettingInfo* info)                                                                   \
    {                                                                                                                  \
        const HRESULT result = GetInfo(ZelGetSettingRow(ZelSetting::setting).key, info);                               \
        if (result < 0 || !info) return result;                                                                        \
        info->SetFunc(&ZelVizVisualizationSettingCtrl::Get##setting##Info,                                             \
                      &ZelVizVisualizationSettingCtrl::Set##setting##Lock, this, #setting);                            \
        return result;                                                                                                 \
    }                                                                                                                  \
    HRESULT Set##setting##Lock(unsigned char on) { return SetLock(ZelSetting::setting, on); }
#define SWITCH(setting, accessor, key, place, ...)                                                                     \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned char& value) const                                                                   \
    {                                                                                                                  \
        value = Integer<place>() != 0;                                                                                 \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned char value) { return SetInteger(ZelSetting::setting, value != 0); }
#define INTEGER(setting, accessor, key, place, ...)                                                                    \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned int& value) const                                                                    \
    {                                                                                                                  \
        value = Integer<place>();                                                                                      \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned int value) { return SetInteger(ZelSetting::setting, value); }
#define REAL(setting, accessor, key, place, ...)                                                                       \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(float& value) const                                                                           \
    {                                                                                                                  \
        value = VisuSettings::Load(m_values.floatValues[place]);                                                       \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(float value) { return SetReal(ZelSetting::setting, value); }
#define COLOUR(setting, accessor, key, place, ...)                                                                     \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned int* red, unsigned int* green, unsigned int* blue) const                             \
    {                                                                                                                  \
        *red = Integer<place>();                                                                                       \
        *green = Integer<place + 1>();                                                                                 \
        *blue = Integer<place + 2>();                                                                                  \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned int red, unsigned int green, unsigned int blue)                                      \
    {                                                                                                                  \
        const unsigned int values[] = {red, green, blue};                                                              \
        return Write(ZelSetting::setting, values);                                                                     \
    }
#define ENUMERATION(setting, accessor, key, place, ...)                                                                \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(Zel##setting& value) const                                                                    \
    {                                                                                                                  \
        value = Zel##setting(Integer<place>());                                                                        \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(Zel##setting value) /* an unknown one is 0 */                                                 \
    {                                                                                                                  \
        const unsigned int number = value;                                                                             \
        return SetInteger(ZelSetting::setting, ZelGetSettingRow(ZelSetting::setting).Accepts(&number) ? number : 0);   \
    }
#define RECORD(setting, key, place, ...) /* these the interface lacks */ INTEGER(setting, setting, key, place, )
#define STORED(...)
#include "kernel/settings/ZelSettingTable.inl"
#undef COMMON

    HRESULT GetBackFaceCullingMode(unsigned char& on) const; // on or off inside the present pair of modes
    HRESULT SetBackFaceCullingMode(unsigned char on);

private:
    template<int place> unsigned int Integer() const { return VisuSettings::Load(m_values.intValues[place]); }
    unsigned int Integer(ZelSetting setting) const
    {
        return VisuSettings::Load(m_values.intValues[ZelGetSettingRow(setting).place]);
    }
    HRESULT SetInteger(ZelSetting setting, unsigned int value);
    HRESULT SetReal(ZelSetting setting, float value);
    HRESULT SetLock(ZelSetting setting, bool on);

    HRESULT Write(ZelSetting setting, const unsigned int* values);
    HRESULT Write(ZelSetting setting, const float* value);
    template<class T> HRESULT WriteBoth(ZelSetting setting, T value, ZelSetting follower, unsigned int followersValue);
    void Read(VisuSettings& values);

    VisuSettings m_values;
};
