// Lights of an environment as applications describe them.
#pragma once

#include "kernel/core/Bits.h"
#include "kernel/core/ZelVisColor.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisLightEnvData {
public:
    enum ZelVisLightType : int { ZelVisBasicLight = 0, ZelVisSun = 1, ZelVisMinerLamp = 2 }; // a lamp at the eye
    virtual ~ZelVisLightEnvData() = default;

    ZelMathDirectionf _direction{0, 0, -1}; // in which it shines, unlike that of a directional Zel3DLightSourceRep
    ZelVisColor _color{255, 255, 255, 255};
    float _intensity = 1;
    float _kDiff = 0.6f;
    float _kSpec = 0.8f;
    ZelVisColor _shadowColor{0, 0, 0, 90}; // on the ground
    unsigned int _shadowBlurType = 0;
    zel::Bits<3> _shadowMapSize = 3; // 0 to 4: 64 to 1024 pixels
    zel::Bits<10> _shadowBlurSize = 4;
    zel::Bits<1> _shadowActivation = 1;
    zel::Bits<1> _geometryActivation = 1; // lights the scene
    zel::Bits<1> _influencedByPlane = 1;  // sets behind the ground
};

class ZelVisLightEnvAdditionalData {
public:
    virtual ~ZelVisLightEnvAdditionalData() = default;
};

// Makes a light a sun, which is seen in the sky; angles in degrees.
class ZelVisSunEnvData : public ZelVisLightEnvAdditionalData {
public:
    float _angle = 10;
    float _angleHalo = 20;
    ZelVisColor _colHalo{255, 255, 255, 255};
    zel::Bits<1> _visuActivation = 1;
};
