// The environments that come with the system, as data.
#pragma once

#include "kernel/environment/ZelVisInfiniteEnvironment.h"

#include <string_view>

namespace zel {
// One record, or the common one and that of its kind: members with their values; others are as a new record has them.
struct VisPredefinedItem {
    enum Kind {
        UniformGI,
        FacticeLightsGI,
        SSAO,
        Glow,
        Light,
        Sun,
        MinerLamp,
        Sky,
        Basic,
        CubeMap,
        Plane,
        MultiTexture
    };
    Kind kind;
    std::string_view values{}, kindValues{};
};

struct VisPredefinedEnvironment {
    const char* name;
    ZelVisInfiniteEnvironment::ZelVisInfiniteEnvType type;
    std::vector<VisPredefinedItem> items;
};
}

const std::vector<zel::VisPredefinedEnvironment>& ZelGetPredefinedEnvironments();
