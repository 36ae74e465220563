#pragma once

#include <cstdint>

// The shadow technique: 0 to 4 use depth maps (0 shows the map itself), 5 blends an image of the shadows.
enum ZelVisShadowVersion : int32_t {};

// What users choose: 0 no shadows, 1 to 4 the techniques 0 to 3.
enum ZelVisShadowMode : int32_t {};

// What a light's view encloses when its shadow map is drawn.
enum ZelVisLightViewFittingMode : int32_t {
    ZelFitLightViewToSphere = 0,
    ZelFitLightViewToBox = 1,
    ZelFitLightViewToVisibleBox = 2 // the part of the box that the camera sees
};
