// What changes the environment of a support without changing the environment itself.
#pragma once

#include "kernel/core/ZelVizBaseIUnknown.h"
#include "kernel/environment/ZelVisPlaneEnvData.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <optional>
#include <vector>

class ZelVisInfiniteEnvironmentExtendedData;
class ZelVisInfiniteEnvironmentStack;

class ZelVisInfiniteEnvironmentOverload : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfiniteEnvironmentOverload, ZelVizBaseIUnknown)
    void Attach(ZelVisInfiniteEnvironmentStack* stack);
    void Detach(ZelVisInfiniteEnvironmentStack* stack);
    int SetModify(); // tells the stacks that have it; their number
    void ApplicateOverload(ZelVisInfiniteEnvironmentExtendedData& data) const { Overload(data); }
    virtual void Overload(ZelVisInfiniteEnvironmentExtendedData&) const {}

private:
    std::vector<ZelVisInfiniteEnvironmentStack*> m_stacks;
};
