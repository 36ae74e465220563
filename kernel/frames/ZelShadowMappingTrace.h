#pragma once

#include "platform/framework/ZelTrace.h"

// While this channel is on, frames show as boxes how the views of lights were fitted.
inline bool ShowsShadowFits()
{
    static const ZelTrace trace("VisuShadowMapping", "Shadow Mapping Debug");
    return ZelDevelopmentStage() && trace.IsActive();
}
