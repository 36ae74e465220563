#pragma once

#include <sys/types.h>

// An X server without screen, for as long as this object lives. DISPLAY names
// it.
class VirtualDisplay {
public:
    VirtualDisplay();
    VirtualDisplay(const VirtualDisplay&) = delete;
    VirtualDisplay& operator=(const VirtualDisplay&) = delete;
    ~VirtualDisplay();
    bool IsRunning() const { return m_server > 0; }

private:
    pid_t m_server = -1;
};
