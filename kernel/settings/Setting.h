#pragma once

namespace zel {
// The settings by name; each value is a row of ZelSettingTable.inl.
enum class Setting {
#define SWITCH(setting, ...) setting,
#define INTEGER SWITCH
#define REAL SWITCH
#define COLOUR SWITCH
#define ENUMERATION SWITCH
#define RECORD SWITCH
#define STORED SWITCH
#include "kernel/settings/ZelSettingTable.inl"
    Count
};
}
