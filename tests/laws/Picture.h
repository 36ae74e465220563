// Pictures as the laws compare them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class ZelSupport;

struct Picture {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels = {}; // rows from the top; red, green and blue from bit 16 down

    uint32_t At(int x, int y) const { return pixels[size_t(y * width + x)]; }
    bool HasNear(uint32_t color, int x, int y, int reach) const;
    void Save(const std::string& path) const; // as PNG
    friend bool operator==(const Picture&, const Picture&) = default;
};
Picture Draw(ZelSupport& support);
Picture Grab(ZelSupport& support); // as it was drawn

bool IsAlike(uint32_t color, uint32_t other, int tolerance);
// Where places are rounded, a like pixel may also lie beside it.
int CountDifferent(const Picture& a, const Picture& b, bool isRounded = false);
