#pragma once

// The driver's answer to a capability code, asked once for the whole process. -1: not known yet, since no full driver
// has answered; code 0 (1: a full driver is active) is asked again as long as none has.
int GetDriverCapability(int code);
void ResetDriverCapabilities(); // for tests that change the driver
