#pragma once

// Nonzero while a rep draws primitives that it made for this draw only: whoever collects primitives must not keep them.
// One for each thread, since several may walk reps at once.
extern thread_local int sVolatilGP;

namespace zel {
class VolatileGPScope {
public:
    VolatileGPScope() { sVolatilGP = 1; }
    ~VolatileGPScope() { sVolatilGP = 0; }
    VolatileGPScope(const VolatileGPScope&) = delete;
    VolatileGPScope& operator=(const VolatileGPScope&) = delete;
};
}
