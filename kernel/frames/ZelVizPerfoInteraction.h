#pragma once

#include "kernel/frames/ZelVizTimerInteraction.h"

// Also tells the monitoring service where the interaction starts and stops.
class ZelVizPerfoInteraction : public ZelVizTimerInteraction {
public:
    HRESULT StartInteraction(const char* name) override;
    HRESULT StopInteraction(unsigned long& cpu,
                            unsigned long& elapsed) override; // outputs stay when nothing is running
    static HRESULT GetMemoryUsed(unsigned long& bytes);
};
