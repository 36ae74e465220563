#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/framework/ZelString.h"

class ZelMutex;

// Times one interaction of the user at a time.
class ZelVizTimerInteraction {
public:
    ZelVizTimerInteraction() = default;
    ZelVizTimerInteraction(const ZelVizTimerInteraction&) = delete;
    ZelVizTimerInteraction& operator=(const ZelVizTimerInteraction&) = delete;
    virtual ~ZelVizTimerInteraction(); // stops what is running

    virtual HRESULT StartInteraction(const char* name); // E_FAIL while one is running, whose name stays
    // Processor time and elapsed time in milliseconds; E_FAIL and zeros when nothing is running.
    virtual HRESULT StopInteraction(unsigned long& cpu, unsigned long& elapsed);
    const char* GetInteractionName() const; // null before the first start

protected:
    static ZelMutex _InteractionMutex; // around every start and stop of the process

    int m_timer = -1;

private:
    ZelString m_name;
    bool m_named = false;
};
