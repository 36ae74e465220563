#pragma once

#include "platform/threads/ZelMutex.h"

// View-dependent primitives work on themselves while they are drawn: one at a time, whatever the number of threads.
std::unique_lock<ZelMutex> LockDynamicPrimitives();
