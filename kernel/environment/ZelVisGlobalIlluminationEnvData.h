// Light that comes from everywhere in an environment, as applications describe it.
#pragma once

#include "kernel/core/ZelVisColor.h"
#include "kernel/core/ZelVisGIEnvAdditionalData.h"

class ZelVisGlobalIlluminationEnvData {
public:
    enum ZelVisGIType : int { ZelVisNoGI = 0, ZelVisUniformGI = 1, ZelVisFacticeLightsGI = 2, ZelVisSSAOGI = 3 };
    virtual ~ZelVisGlobalIlluminationEnvData() = default;

    unsigned int _activation = 1;
    float _coef = 1;
    unsigned int _automaticColor = 1; // from the background and the lights of the environment: black without lights
    ZelVisColor _color{100, 100, 100, 255};
};

class ZelVisUniformGIEnvData : public ZelVisGIEnvAdditionalData {};

// Further lights, against those of the environment and at the eye, so that nothing is flat in the shade.
class ZelVisFacticeLightsGIEnvData : public ZelVisGIEnvAdditionalData {
public:
    float _kAmb = 0.75f;
    float _kAmbEye = 0.25f;
    float _kAmbLight = 0.5f;
};
