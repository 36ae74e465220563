#pragma once

#include "kernel/core/Bits.h"
#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVisGIEnvAdditionalData.h"

// Ambient occlusion on the screen: corners and places under things are darker.
class ZelVisSSAOGIEnvData : public ZelVisGIEnvAdditionalData {
public:
    enum RadiusType : int { FixedRadius = 0, DynamicRadiusFromBE = 1 }; // the latter follows the size of the scene

    RadiusType _radiusType = DynamicRadiusFromBE;
    float _radius = 6;
    unsigned int _adaptativeRadius = 1; // between the next two, in parts of the picture
    float _adaptativeMaxRadius = 0.2f;
    float _adaptativeMinRadius = 0.01f;
    ZelVisColor _shadowsColor{0, 0, 0, 255};
    float _attenuation = 0.1f;
    float _contrast = 1.4f;
    float _slotAngle = 5; // degrees
    zel::Bits<2> _samplingQuality = 1;
    zel::Bits<2> _randomQuality = 0;
    zel::Bits<1> _usePlane = 1;
    zel::Bits<1> _blur = 1;
    zel::Bits<4> _blurLevel = 10;
    float _blurEdgeDetectionFromZ = 1;
    float _blurEdgeDetectionFromNormal = 0.5f;
    float _blurEdgeDetectionFromZStrength = 5;
    unsigned int _uniqueImplementation = 0; // 1: only the effect that these settings choose is made
};
