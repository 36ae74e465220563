#pragma once

#include <cstdint>

// The shadow technique: 0 to 4 use depth maps (0 shows the map itself), 5 blends an image of the shadows.
enum ZelVisShadowVersion : int32_t {};
