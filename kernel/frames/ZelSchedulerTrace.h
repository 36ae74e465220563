#pragma once

#include "platform/framework/ZelTrace.h"

// The channel of frames: who has pending ones, and which pass runs.
inline ZelTrace& ZelSchedulerTrace()
{
    static ZelTrace trace("VisuScheduler", "Visualization Scheduler");
    return trace;
}
