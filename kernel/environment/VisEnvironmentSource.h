#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"

#include <vector>

class ZelVisInfiniteEnvironmentStack;

namespace zel {
// Environments and overloads tell the supports that show them of every change.
class VisEnvironmentSource : public ZelVizBaseIUnknown {
public:
    VisEnvironmentSource() = default;
    VisEnvironmentSource(const VisEnvironmentSource&) = delete;
    void Attach(ZelVisInfiniteEnvironmentStack* stack); // once
    void Detach(ZelVisInfiniteEnvironmentStack* stack) { std::erase(m_stacks, stack); }
    int SetModify(); // how many there are

private:
    std::vector<ZelVisInfiniteEnvironmentStack*> m_stacks;
};
}
