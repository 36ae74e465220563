/*
 * Keeps the visualization settings in one VisuSettings member and gives the rows of the setting
 * table typed access to it. ZelSettingTable.inl is included while the row macros are defined, so a
 * row turns into its getter, setter, info and lock methods. The generated getters read only the
 * member and return S_OK; the setters hand the setting's identity and the new value to SetInteger,
 * SetReal or Write. A row's place is an index into either the integer or the float array, so the
 * kind of a row and its place have to fit together.
 */
#pragma once

#include "kernel/settings/ZelIVizVisualizationSettingAtt.h"
#include "kernel/settings/ZelVisuSettings.h"
#include "platform/framework/ZelNotification.h"
#include "platform/settings/ZelSysSettingController.h"

// Adds no data to ZelNotification, so a receiver learns that settings have changed but not which
// ones; it has to read again those it depends on.
class ZelVizVisualizationSettingCtrlUpdatedEvt : public ZelNotification {
    ZEL_CLASS(ZelVizVisualizationSettingCtrlUpdatedEvt, ZelNotification)
};

// The controller of "VisualizationRepository": all settings in memory. A setter checks the value, writes it to the
// repository and only then keeps it. Inside the kernel the functions of ZelVisualizationSettings.h are the way here.
class ZelVizVisualizationSettingCtrl : public ZelSysSettingController {
    ZEL_CLASS(ZelVizVisualizationSettingCtrl, ZelSysSettingController)
    explicit ZelVizVisualizationSettingCtrl(const char* repositoryName = "VisualizationRepository");

    static HRESULT GetTheController(const IID& id, ZelBaseUnknown** out); // the one of the process, never released
    // The name is taken from the event class itself, so renaming the class needs no change here.
    static const char* Updated() { return ZelVizVisualizationSettingCtrlUpdatedEvt::ClassName(); }

    HRESULT Initialize() override; // the defaults, and over them what the repository holds
    HRESULT InitDefaultValues();
    HRESULT InitSettingValues();
    HRESULT Rollback() override;
    HRESULT ResetToAdminValues(char** names, int count) override;

    // The operations of ZelIVizVisualizationSettingAtt.
    using ZelFullSceneAntiAliasingMode = ZelIVizVisualizationSettingAtt::ZelFullSceneAntiAliasingMode;
    using ZelBackFaceCullingMode = ZelIVizVisualizationSettingAtt::ZelBackFaceCullingMode;

// A row X gets GetXInfo and SetXLock from this. GetInfo fills the info by the key in the row;
// after a failure, or with a null info, its result goes straight back. Otherwise the info also
// receives both member functions, this controller and the row's name as text, so it can reach the
// setting again later and depends on the controller staying alive.
#define COMMON(setting)                                                                                                \
    HRESULT Get##setting##Info(ZelSettingInfo* info)                                                                   \
    {                                                                                                                  \
        const HRESULT result = GetInfo(ZelGetSettingRow(zel::Setting::setting).key, info);                             \
        if (result < 0 || !info) return result;                                                                        \
        info->SetFunc(&ZelVizVisualizationSettingCtrl::Get##setting##Info,                                             \
                      &ZelVizVisualizationSettingCtrl::Set##setting##Lock, this, #setting);                            \
        return result;                                                                                                 \
    }                                                                                                                  \
    HRESULT Set##setting##Lock(unsigned char on) { return SetLock(zel::Setting::setting, on); }
// Both directions reduce the number to 0 or 1: setting 5 writes 1, and a stored 2 is read as 1.
// The place is a template argument, so the table has to give it as a constant.
#define SWITCH(setting, accessor, key, place, ...)                                                                     \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned char& value) const                                                                   \
    {                                                                                                                  \
        value = Integer<place>() != 0;                                                                                 \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned char value) { return SetInteger(zel::Setting::setting, value != 0); }
// The number passes through unchanged both ways; unlike SWITCH and ENUMERATION, this macro doesn't
// adjust it before SetInteger gets it.
#define INTEGER(setting, accessor, key, place, ...)                                                                    \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(unsigned int& value) const                                                                    \
    {                                                                                                                  \
        value = Integer<place>();                                                                                      \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(unsigned int value) { return SetInteger(zel::Setting::setting, value); }
// The place counts in floatValues here and not in intValues: place 3 of a REAL row and place 3 of
// an INTEGER row are two different values.
#define REAL(setting, accessor, key, place, ...)                                                                       \
    COMMON(setting)                                                                                                    \
    HRESULT Get##setting(float& value) const                                                                           \
    {                                                                                                                  \
        value = VisuSettings::Load(m_values.floatValues[place]);                                                       \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Set##setting(float value) { return SetReal(zel::Setting::setting, value); }
// A colour takes three neighbouring integers. With place 10, red is at 10, green at 11 and blue at
// 12, so the next integer row can't start before 13. The setter passes the three as one array in a
// single Write under one setting. The getter fills all three pointers without a test, so none may
// be null.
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
        return Write(zel::Setting::setting, values);                                                                   \
    }
// The row's type has to exist as Zel followed by the setting's name, hence the two aliases above.
// If a row accepts 0 to 3, setting 7 writes 0, and the caller gets the result of that write and
// not an error for the 7. The getter converts the stored number without asking Accepts.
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
        return SetInteger(zel::Setting::setting,                                                                       \
                          ZelGetSettingRow(zel::Setting::setting).Accepts(&number) ? number : 0);                      \
    }
// Such a row has no accessor column, so the setting's name is repeated to fill that parameter of
// INTEGER; the empty last argument stands for the remaining columns.
#define RECORD(setting, key, place, ...) /* these the interface lacks */ INTEGER(setting, setting, key, place, )
// Rows of this kind expand to nothing, so they get no methods in this class.
#define STORED(...)
#include "kernel/settings/ZelSettingTable.inl"
#undef COMMON

    // The unsigned char parameter tells these overloads from accessors that take the enumeration
    // ZelBackFaceCullingMode; the type of the caller's variable decides which one is meant.
    HRESULT GetBackFaceCullingMode(unsigned char& on) const; // on or off inside the present pair of modes
    HRESULT SetBackFaceCullingMode(unsigned char on);

private:
    // For a place known at compile time, as in the row macros: no row has to be looked up. The
    // value is read through VisuSettings::Load and not straight from the array.
    template<int place> unsigned int Integer() const { return VisuSettings::Load(m_values.intValues[place]); }
    unsigned int Integer(zel::Setting setting) const
    {
        // For a setting known only at run time. It suits rows whose values are integers: the place
        // of a REAL row would pick an unrelated integer, and for a colour this gives the red part
        // alone.
        return VisuSettings::Load(m_values.intValues[ZelGetSettingRow(setting).place]);
    }
    // Takes exactly one number, which is why the setters of switches, integers and enumerations
    // end here while a colour goes to Write with its three.
    HRESULT SetInteger(zel::Setting setting, unsigned int value);
    HRESULT SetReal(zel::Setting setting, float value);
    // The generated lock methods pass an unsigned char, which becomes a bool on the way: 2 locks
    // just as 1 does.
    HRESULT SetLock(zel::Setting setting, bool on);

    // The pointer comes without a count, so the array must hold as many numbers as the setting
    // has; COLOUR passes three.
    HRESULT Write(zel::Setting setting, const unsigned int* values);
    // The pointer type alone selects this overload, so a caller has to match it to the row: float
    // for REAL, unsigned int for the others.
    HRESULT Write(zel::Setting setting, const float* value);
    // The first value may be of another type, but the follower's is an unsigned integer, so a REAL
    // setting can't be the follower.
    template<class T>
    HRESULT WriteBoth(zel::Setting setting, T value, zel::Setting follower, unsigned int followersValue);
    void Read(VisuSettings& values);

    // What the getters return comes from here, so a changed setting shows only once this copy has
    // been updated.
    VisuSettings m_values;
};
