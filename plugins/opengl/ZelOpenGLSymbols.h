#pragma once

#include <array>
#include <cstdint>

// The marker symbols as pixels, one under the other: two channels, drawn in the marker's colour and in the blanking
// colour.
namespace ZelOpenGLSymbols {
inline constexpr int Size = 15, Count = 33; // the size as the shaders have it
std::array<uint8_t, 2 * Size * Size * Count> Draw();
}
