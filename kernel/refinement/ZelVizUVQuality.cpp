#include "kernel/refinement/ZelVizUVQuality.h"

#include <atomic>
#include <cmath>

namespace {
std::atomic<float> uvQuality = 4; // frames read it on their threads
}

float ZelVizGetUVQuality() { return uvQuality; }

void ZelVizSetUVQuality(float quality)
{
    if (quality > 0 && std::isfinite(quality)) uvQuality = quality;
}

HRESULT ZelVizIncreaseUVQuality()
{
    if (!(uvQuality > 1)) return E_FAIL;
    uvQuality = uvQuality / 2;
    return S_OK;
}

HRESULT ZelVizDecreaseUVQuality()
{
    if (!(uvQuality < 32)) return E_FAIL;
    uvQuality = uvQuality * 2;
    return S_OK;
}
