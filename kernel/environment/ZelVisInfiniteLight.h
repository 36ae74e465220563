#pragma once

#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DBagRep;
class Zel3DLightSourceRep;
class ZelVisLightEnvExtendedData;
class ZelVisPlaneEnvData;

// A light of the environment as frames show it: dimmed while it sets behind the ground.
class ZelVisInfiniteLight : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfiniteLight, ZelVizBaseIUnknown)
    // For the caller; its light source joins the bag. inScene 0: it moves with the eye.
    static ZelVisInfiniteLight* Create(const ZelVisLightEnvExtendedData& light, const ZelVisPlaneEnvData& plane,
                                       Zel3DBagRep& bag, int inScene);

    ZelVisColor _color{255, 255, 255, 255}; // with all that dims it
    ZelMathDirectionf _direction;
    float _planeInfluence = 1; // 0: hidden by the ground
    float _intensity = 1;
};
