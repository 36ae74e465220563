#pragma once

#include "platform/framework/ZelResult.h"

#include <atomic>

// Whether a container for tests is written into Wqs files too. 0 at start.
inline std::atomic<unsigned int> s_wqsTestContainer{0};
inline unsigned int ZelGetWQS_TSTForVisuContainer() { return s_wqsTestContainer; }
inline HRESULT ZelSetWQS_TSTForVisuContainer(unsigned int on)
{
    s_wqsTestContainer = on;
    return S_OK;
}
