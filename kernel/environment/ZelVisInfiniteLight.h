#pragma once

#include "kernel/core/ZelOwned.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVizBaseIUnknown.h"
#include "platform/mathematics/ZelMathVector.h"

class Zel3DBagRep;
class Zel3DLightSourceRep;
class ZelVisLightEnvExtendedData;
class ZelVisPlaneEnvData;
class ZelVisSunEnvData;

// A light of the environment as frames show it: dimmed while it sets behind the ground.
class ZelVisInfiniteLight : public ZelVizBaseIUnknown {
    ZEL_CLASS(ZelVisInfiniteLight, ZelVizBaseIUnknown)
    // For the caller; its light source joins the bag. inScene 0: it moves with the eye.
    static ZelVisInfiniteLight* Create(const ZelVisLightEnvExtendedData& light, const ZelVisPlaneEnvData& plane,
                                       Zel3DBagRep& bag, int inScene);
    ~ZelVisInfiniteLight() override; // and its light source

    // What it gives a surface of that direction; less than nothing from behind.
    struct Diffuse {
        float red, green, blue, alpha;
    };
    Diffuse ComputeDiffuseLight(const ZelMathDirectionf& direction) const;

    ZelOwned<Zel3DLightSourceRep> _lightRep;
    ZelVisColor _color{255, 255, 255, 255}; // with all that dims it
    ZelMathDirectionf _direction;           // in which it shines
    float _planeInfluence = 1;              // 0: hidden by the ground
    float _intensity = 1;

    // Its shadow on the ground
    unsigned int _shadowActivation = 0;
    unsigned int _shadowBlurType = 0, _shadowBlurSize = 4;
    unsigned int _shadowMapSize = 512; // pixels
    ZelVisColor _shadowColor{255, 255, 255, 255};

private:
    void SetBehindPlane(const ZelMathDirectionf& normal, const ZelVisSunEnvData* sun);
    void AddLightRep(const ZelVisLightEnvExtendedData& light, Zel3DBagRep& bag, int inScene);
};
