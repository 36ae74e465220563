#pragma once

// How much bright things glow, before the background and before the scene.
class ZelVisGlowingData {
public:
    virtual ~ZelVisGlowingData() = default;

    unsigned int _activationOnBackground = 0;
    unsigned int _numPassOnBackground = 3;
    float _effectSizeOnBackground = 14;
    float _effectCoefOnBackground = 1.4f;
    unsigned int _activationOnScene = 0;
    unsigned int _numPassOnScene = 2;
    float _effectSizeOnScene = 10;
    float _effectCoefOnScene = 1;
    float _basicSpecularCoef = 1; // of the gloss that glows; more than 1 adds little
    float _glowObjectsCoef = 2;   // only kept
};
