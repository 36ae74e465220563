#include "kernel/settings/ZelVisuSettings.h"

#include "platform/commands/ZelRecord.h"
#include "platform/framework/ZelEnvironment.h"

#include <climits>
#include <cmath>
#include <utility>

using namespace zel;

constexpr SettingRow ZelSettingRows[] = {
#define INTEGERS(setting, key, place, group, value, lowest, highest, bits, isRecord)                                   \
    {#setting, key, place, group, 1, {value}, lowest, highest, bits, 0, 0, 0, isRecord},
#define SWITCH(setting, accessor, key, place, group, value)                                                            \
    INTEGERS(setting, key, place, group, value, 0, UINT_MAX, 0, false)
#define INTEGER(setting, accessor, key, place, group, value, lowest, highest)                                          \
    INTEGERS(setting, key, place, group, value, lowest, highest, 0, false)
#define REAL(setting, accessor, key, place, group, value, lowest, highest)                                             \
    {#setting, key, place, group, 0, {}, 0, 0, 0, value, lowest, highest, false},
#define COLOUR(setting, accessor, key, place, group, red, green, blue)                                                 \
    {#setting, key, place, group, 3, {red, green, blue}, 0, 255, 0, 0, 0, 0, false},
#define ENUMERATION(setting, accessor, key, place, group, value, bits)                                                 \
    INTEGERS(setting, key, place, group, value, 0, UINT_MAX, bits, false)
#define RECORD(setting, key, place, group, value) INTEGERS(setting, key, place, group, value, 0, UINT_MAX, 0, true)
#define STORED RECORD
#include "kernel/settings/ZelSettingTable.inl"
};
#undef INTEGERS

static_assert([] { // two settings in one place would change each other
    bool hasInteger[VisuSettings::packedIntegers + 1] = {}, hasReal[33] = {};
    for (const SettingRow& row : ZelSettingRows) {
        if (row.count == 0 && std::exchange(hasReal[row.place], true)) return false;
        for (int i = 0; i < row.count; ++i)
            if (std::exchange(hasInteger[row.place + i], true)) return false;
    }
    return true;
}());

std::atomic<unsigned int> VisuSettings::s_stamp = 0;

void VisuSettings::Take(const VisuSettings& other)
{
    for (int i = 0; i < packedIntegers + 1; ++i) Store(intValues[i], other.intValues[i]);
    for (int i = 0; i < 33; ++i) Store(floatValues[i], other.floatValues[i]);
}

void InitVisuSettingsToDefaultValues(VisuSettings& values)
{
    values = {};
    for (const SettingRow& row : ZelSettingRows) {
        if (row.count == 0) values.floatValues[row.place] = row.real;
        for (int i = 0; i < row.count; ++i) values.intValues[row.place + i] = row.integers[i];
    }

    const ZelRecord* record = ZelRecord::GetMain();
    if (!ZelGetEnv("ZEL_Vis_Dev_R201") || !record || record->IsCapture() || record->IsReplay()) return;
    unsigned int* background = values.intValues + ZelGetSettingRow(zel::Setting::BackgroundRGB).place;
    background[0] = background[1] = 3;
    background[2] = 64;
}
