#pragma once

#include <cstdint>

// Planes that cut what lies below a filter, as renders and the driver pass them along.
struct ZelClippingPlaneRecord {
    static constexpr int Capacity = 6;
    int32_t count;                                   // clamp it to the capacity
    float points[Capacity][3], normals[Capacity][3]; // what lies on the normal's side is kept
    int32_t modes[Capacity], values[Capacity];
};
