#pragma once

#include "platform/framework/ZelNotification.h"

// What happened, and when: base of all input notifications.
class ZelTimeStampedEvent : public ZelNotification {
    ZEL_CLASS(ZelTimeStampedEvent, ZelNotification)
    unsigned int GetTime() const { return m_time; } // milliseconds
    void SetTime(unsigned int time) { m_time = time; }

private:
    unsigned int m_time = 0;
};
