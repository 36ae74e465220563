#pragma once

#include "platform/framework/ZelTrace.h"

// The channel on which contexts report what happens to them.
inline ZelTrace& ZelVisuContextTrace()
{
    static ZelTrace trace("VisuContext", "Visu context management");
    return trace;
}
