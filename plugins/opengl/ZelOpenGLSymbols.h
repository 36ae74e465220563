#pragma once

#include <cstdint>
#include <vector>

// The marker symbols as pixels, one under the other: two channels, drawn in the marker's colour and in the blanking
// colour. In pictures that are larger than their window, by this scale, they have more pixels and finer borders.
namespace ZelOpenGLSymbols {
inline constexpr int Count = 33;
inline constexpr float LargestScale = 16; // for which they fit into any texture
int GetSize(float scale);                 // of the square that each one has
int GetStroke(float scale);               // how wide its lines are
std::vector<uint8_t> Draw(float scale);
}
