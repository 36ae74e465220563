#include "kernel/passes/ZelPassUpdateEnvironment.h"

#include <gtest/gtest.h>

#include <vector>

namespace {
TEST(GroundShadows, AreAsSoftAsTheirLightSays)
{
    struct Case {
        unsigned int type, size;
        int middle, beside, corner; // of a shadow of one pixel
    };
    ZelPassUpdateEnvironment pass(nullptr, ZelPassUpdateEnvironment::Drawing, "Shadows");
    constexpr int size = 7, middle = size * 3 + 3;
    std::vector<unsigned char> coverage(size * size, 255), shadow(4 * size * size);
    coverage[middle] = 0;
    for (const Case& c : {Case{0, 0, 255, 0, 0}, Case{0, 1, 28, 28, 28}, Case{1, 1, 63, 31, 15}, Case{2, 1, 113, 28, 7},
                          Case{0, 20, 0, 0, 0}}) {
        pass.SmoothTextureSoft(shadow.data(), coverage.data(), size, c.type, c.size, 10, 20, 30, 0);
        EXPECT_EQ(shadow[4 * middle + 3], c.middle) << c.type << " " << c.size;
        EXPECT_EQ(shadow[4 * middle + 7], c.beside) << c.type << " " << c.size;
        EXPECT_EQ(shadow[4 * (middle + size) + 7], c.corner) << c.type << " " << c.size;
        EXPECT_EQ(shadow[2], 30);
    }

    std::fill(coverage.begin(), coverage.end(), 0);
    pass.SmoothTextureSoft(shadow.data(), coverage.data(), size, 1, 2, 0, 0, 0, 0);
    EXPECT_EQ(shadow[4 * middle + 3], 255) << "full shadow stays full";
}
}
