// The ground of an environment as applications describe it.
#pragma once

#include "kernel/core/Bits.h"
#include "kernel/core/ZelVisColor.h"
#include "platform/framework/ZelString.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelVisPlaneEnvData {
public:
    enum ZelVisPositionMode : int {
        ZelVisPositionAutomatic = 0,  // below the scene
        ZelVisPositionHalfManual = 1, // at the height of the origin, under the middle of the scene
        ZelVisPositionHalfManualWithZBuffer = 2,
        ZelVisPositionManual = 3,
        ZelVisPositionManualWithZBuffer = 4 // hides parts of the scene behind it
    };
    enum ZelVisColorMode : int {
        ZelVisColorAutomatic = 0, // from the background
        ZelVisColorManual = 1,
        ZelVisBiColorManual = 2 // with a colour of its own towards the horizon
    };
    virtual ~ZelVisPlaneEnvData() = default;

    zel::Bits<1> _activation = 1;
    zel::Bits<1> _backFaceActivation = 0; // seen from below, too
    zel::Bits<4> _fadingStrength = 3;     // at flat angles; 0: never seen
    zel::Bits<7> _skyLineFading = 10;
    zel::Bits<7> _radialRatioFading = 20;
    zel::Bits<7> _altitudeRatio = 5; // how far below the scene, in hundredths of its size
    zel::Bits<1> _groundActivation = 1;
    zel::Bits<1> _backgroundGeneration = 1; // goes on to the horizon
    zel::Bits<1> _lightColorActivation = 1; // lit by the environment's lights
    zel::Bits<1> _gridActivation = 1;
    zel::Bits<12> _gridNum = 20;
    zel::Bits<12> _subGridNum = 4;
    ZelMathDirectionf _normal{0, 0, 1};
    ZelMathDirectionf _direction{1, 0, 0}; // of the grid
    ZelVisPositionMode _positionMode = ZelVisPositionHalfManualWithZBuffer;
    ZelMathPointf _origin;
    float _radius = 0; // of planes with a place of their own
    float _radiusRatio = 1;
    ZelVisColorMode _colorMode = ZelVisBiColorManual;
    ZelVisColor _color{255, 255, 255, 255};
    ZelVisColor _colorBackgound{255, 255, 255, 255}; // towards the horizon
    float _kDiff = 1;
    float _kAmb = 1;
    ZelVisColor _gridCol{0, 0, 0, 255};
    ZelVisColor _subGridCol{0, 0, 0, 128};
    float _mirrorCoef = 0;
    float _mirrorBlur = 0; // how far its image is blurred, in pixels: 1 to 8 are useful, 100 leave nothing of it
    zel::Bits<4> _mirrorBlurNum = 1;
};

class ZelVisPlaneTextureEnvData {
public:
    virtual ~ZelVisPlaneTextureEnvData() = default;
};

class ZelVisPlaneBasicTextureEnvData : public ZelVisPlaneTextureEnvData {
public:
    ZelString _texture;
    float _scale = 1;
    float _rotate = 0; // degrees
    float _translateU = 0;
    float _translateV = 0;
};

// A map that mixes two textures.
class ZelVisPlaneMultiTextureEnvData : public ZelVisPlaneTextureEnvData {
public:
    ZelVisPlaneBasicTextureEnvData _map;
    ZelVisPlaneBasicTextureEnvData _textures[2];
    float _mirrorRatio[2] = {1, 1};
};
