#pragma once

#include "kernel/core/Bits.h"
#include "kernel/core/ZelVisColor.h"

// Outlines around highlighted reps: one colour inside the other, each as wide as it is given in pixels.
class ZelVisAdvancedHighlightData {
public:
    zel::Bits<1> _keepsMainHighlight = 0; // the reps take the colour of the highlight as well
    zel::Bits<1> _activation = 1;
    ZelVisColor _firstColor{0, 255, 255, 255};
    ZelVisColor _secondColor{0, 155, 255, 255};
    int _numPass = 1; // each one more widens a halo around the outlines
    float _firstWidth = 3;
    float _secondWidth = 2;
    ZelVisColor _thirdColor{0, 155, 255, 255};
    float _thirdWidth = 1.5f;
};
