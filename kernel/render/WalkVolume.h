#pragma once

#include "kernel/core/BoxPyramid.h"

#include <cstdint>

class ZelCullingRender;

namespace zel {
// All that reps may ask a culling walk for, but where they are seen from. What a rep records under one key stays the
// same until it changes.
struct WalkKey {
    unsigned int viewMode = 0, switches = 0, levelOfDetail = 0, settings = 0, textures = 0;
    float toleranceScale = 1;
    const void* storages = nullptr; // the driver's, for the context of the window
    bool operator==(const WalkKey&) const = default;
};

// What a walk can see of the reps that it comes to, in their frame.
struct WalkVolume : Volume {
    float small[4] = {}; // the smallest radius worth drawing at x, y, z: small * (x, y, z, 1)
    // The largest length that a millimetre of the screen has in the volume; 0: unknown, then reps with parts that keep
    // their size on the screen are all visited.
    float millimetre = 0;
    // Takes what reps have recorded before. Null: this walk has to visit each of them.
    ZelCullingRender* recorder = nullptr;
    WalkKey key;

    void Grow(float length) // to all sides, in lengths of the boxes
    {
        for (int i = 0; i < count; ++i) d[i] -= length * scaling;
        for (float& end : thickness) end += length;
    }
};
}
