#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

#include <vector>

class ZelVisInfiniteEnvironmentStack;

// Environments and overloads tell the supports that show them of every change.
class ZelVisEnvironmentSource : public ZelVizBaseIUnknown {
public:
    ZelVisEnvironmentSource() = default;
    ZelVisEnvironmentSource(const ZelVisEnvironmentSource&) = delete;
    void Attach(ZelVisInfiniteEnvironmentStack* stack); // once
    void Detach(ZelVisInfiniteEnvironmentStack* stack) { std::erase(m_stacks, stack); }
    int SetModify(); // how many there are

private:
    std::vector<ZelVisInfiniteEnvironmentStack*> m_stacks;
};
