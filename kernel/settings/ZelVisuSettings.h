#pragma once

#include "kernel/settings/Setting.h"

#include <atomic>

namespace zel {
// Where a setting lies, what it is called and which values it takes.
struct SettingRow {
    const char* name;
    const char* key;
    int place, resetGroup;
    int count; // of integers: 1, or 3 for a colour; 0: one float
    unsigned int integers[3];
    unsigned int lowest, highest, bits; // bits: the only values that exist, unless 0
    float real, realLowest, realHighest;
    bool isRecord; // unknown to the settings dialogs

    bool Accepts(const unsigned int* values) const
    {
        for (int i = 0; i < count; ++i)
            if (values[i] < lowest || values[i] > highest) return false;
        return !bits || (values[0] < 32 && bits >> values[0] & 1);
    }
    bool Accepts(float value) const { return value >= realLowest && value <= realHighest; } // no NaN
};
}
extern const zel::SettingRow ZelSettingRows[int(zel::Setting::Count)];
inline const zel::SettingRow& ZelGetSettingRow(zel::Setting setting) { return ZelSettingRows[int(setting)]; }

// The values of all settings. Renders read them while the user changes one: each word is read and written whole.
struct VisuSettings {
    static constexpr int packedIntegers = 89; // the length of "Integers"; later places are our own
    unsigned int intValues[packedIntegers + 1];
    float floatValues[33];

    template<class T> static T Load(const T& value)
    {
        return std::atomic_ref<T>(const_cast<T&>(value)).load(std::memory_order_relaxed);
    }
    template<class T> static void Store(T& place, T value)
    {
        std::atomic_ref<T>(place).store(value, std::memory_order_relaxed);
        s_stamp.fetch_add(1, std::memory_order_release);
    }
    void Take(const VisuSettings& other);
    static std::atomic<unsigned int> s_stamp; // counts what was stored
};

// What ZelInitializeVisualizationRepository writes in mode 1; a session without stored values begins slightly
// otherwise.
void InitVisuSettingsToDefaultValues(VisuSettings& values);
