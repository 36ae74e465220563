#pragma once

// The settings by name; each value is a row of ZelSettingTable.inl.
enum class ZelSetting {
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
