#include "kernel/supports/ZelClusterEngine.h"

#include "kernel/gpu/ZelDriverGateway.h"

ZelClusterEngine* ZelClusterEngine::GetClusterEngine()
{
    static ZelClusterEngine* engine = nullptr; // the driver's
    if (!engine) engine = DriverGetClusterEngine();
    return engine;
}
