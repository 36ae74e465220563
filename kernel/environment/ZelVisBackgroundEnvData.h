// Backgrounds of an environment as applications describe them: what all have, then what one kind adds.
#pragma once

#include "kernel/core/ZelVisColor.h"
#include "platform/framework/ZelString.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisBackgroundEnvData {
public:
    enum ZelVisBackgroundType : int {
        ZelVisBasicBackground = 0, // one colour
        ZelVisCubeMapBackground = 1,
        ZelVisSkyBackground = 2,
        ZelVisTexturedBackground = 3, // a cube map of files
        ZelVisShaderBackground = 4,
        ZelVisTextured2DBackground = 5 // a picture that fills the window
    };
    virtual ~ZelVisBackgroundEnvData() = default;

    ZelMathDirectionf _direction{0, 0, -1}; // down; only skies turn with it
    ZelVisColor _color{0, 0, 255, 255};
};

class ZelVisBackgroundEnvAdditionalData {
public:
    virtual ~ZelVisBackgroundEnvAdditionalData() = default;
};

// A sky that changes its colour towards the horizon.
class ZelVisSkyEnvData : public ZelVisBackgroundEnvAdditionalData {
public:
    float _skyLineRatio = 100; // how far the colour of the sky line reaches up, in hundredths
    unsigned int _skyLineType = 1;
    ZelVisColor _color{0, 0, 255, 255};
    ZelVisColor _skyLineCol{200, 200, 255, 255};
    float _skyIntensity = 1;
};

class ZelVisTexturedBackgroundEnvData : public ZelVisBackgroundEnvAdditionalData {
public:
    ZelString _textureFiles[6]; // top, bottom, front, back, right, left
};

class ZelVisTextured2DBackgroundEnvData : public ZelVisBackgroundEnvAdditionalData {
public:
    ZelString _textureFile;
};

class ZelVisShaderBackgroundEnvData : public ZelVisBackgroundEnvAdditionalData {
public:
    ZelString _shaderFile;
};
