#pragma once

#include "platform/framework/ZelTrace.h"

// The channel on which the managers of storages and textures report what they do.
inline ZelTrace& ZelGPUStorageTrace()
{
    static ZelTrace trace("VisGPUStorage", "Visu GPU Storage management");
    return trace;
}
