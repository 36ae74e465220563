#pragma once

#include "platform/framework/ZelResult.h"

// How finely UV primitives are refined, for the whole process: 4 at first, and less is finer. What isn't a positive
// number is ignored.
float ZelVizGetUVQuality();
void ZelVizSetUVQuality(float quality);
HRESULT ZelVizIncreaseUVQuality(); // half the value; E_FAIL from 1 on
HRESULT ZelVizDecreaseUVQuality(); // twice the value; E_FAIL from 32 on
