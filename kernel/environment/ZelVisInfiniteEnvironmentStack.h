#pragma once

#include "kernel/environment/ZelVisInfiniteEnvironment.h"
#include "kernel/environment/ZelVisInfiniteEnvironmentOverload.h"
#include "kernel/environment/l_ZelVisInfiniteEnvironment.h"

class ZelFrameData;

// The environments of a support: its own, those pushed above it, the grid that shows when there is none, and the
// overloads that change whichever is on top.
class ZelVisInfiniteEnvironmentStack {
public:
    enum ZelVisInfEnvProperty : int {
        ZelVisAnyEnv = 0,
        ZelVisPushedEnv = 1, // how many
        ZelVisDefaultBackground = 2,
        ZelVisDefaultLights = 3,
        ZelVisDefaultProjection = 4,
        ZelVisDefaultGravity = 5,
        ZelVisMirroring = 6,
        ZelVisGlow = 7,
        ZelVisSSAOEffect = 8,
        ZelVisEffectMask = 9 // 1 for any environment, 2 for mirrors, 4 for glow, 8 for ambient occlusion
    };

    explicit ZelVisInfiniteEnvironmentStack(ZelSupport& support);
    ~ZelVisInfiniteEnvironmentStack();
    ZelVisInfiniteEnvironmentStack(const ZelVisInfiniteEnvironmentStack&) = delete;
    ZelVisInfiniteEnvironmentStack& operator=(const ZelVisInfiniteEnvironmentStack&) = delete;

private:
    ZelSupport& m_support;
};
