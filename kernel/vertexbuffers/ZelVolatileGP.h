#pragma once

// Nonzero while a rep draws primitives that it made for this draw only: whoever collects primitives must not keep them.
// One for each thread, since several may walk reps at once.
extern thread_local int sVolatilGP;

class ZelVolatileGPScope {
public:
    ZelVolatileGPScope() { sVolatilGP = 1; }
    ~ZelVolatileGPScope() { sVolatilGP = 0; }
    ZelVolatileGPScope(const ZelVolatileGPScope&) = delete;
    ZelVolatileGPScope& operator=(const ZelVolatileGPScope&) = delete;
};
