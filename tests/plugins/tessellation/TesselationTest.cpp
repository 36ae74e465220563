#include "kernel/gpu/ZelDriverGateway.h"

#include <cmath>
#include <cstdlib>
#include <limits>
#include <numbers>
#include <vector>

#include <gtest/gtest.h>

namespace {
using Contour = std::vector<float>; // x, y pairs

const float nan = std::numeric_limits<float>::quiet_NaN();
const Contour square{0, 0, 4, 0, 4, 4, 0, 4}, hole{1, 1, 3, 1, 3, 3, 1, 3}, reversedHole{1, 1, 1, 3, 3, 3, 3, 1},
    shifted{2, 2, 6, 2, 6, 6, 2, 6}, bowTie{0, 0, 2, 2, 2, 0, 0, 2};

// The sum of the triangles' areas, or -1 when the outputs weren't touched.
double Area(const std::vector<Contour>& contours, int mode, bool* hasNewVertices = nullptr)
{
    std::vector<float> points;
    std::vector<int> sizes;
    for (const Contour& contour : contours) {
        points.insert(points.end(), contour.begin(), contour.end());
        sizes.push_back(int(contour.size() / 2));
    }
    float* vertices = static_cast<float*>(std::malloc(points.size() * sizeof(float) + 1));
    std::copy(points.begin(), points.end(), vertices);
    int count = 0, vertexCount = 0, *indexCounts = nullptr, *kinds = nullptr, *indices = nullptr;
    SoftTesselation(&vertices, int(sizes.size()), sizes.data(), &count, &indexCounts, &kinds, &indices, mode,
                    &vertexCount);

    if (hasNewVertices) *hasNewVertices = size_t(vertexCount) > points.size() / 2 + 1;
    double area = count ? 0 : -1;
    for (int primitive = 0, first = 0; primitive < count; first += indexCounts[primitive++]) {
        EXPECT_EQ(kinds[primitive], 4);
        for (int i = first; i < first + indexCounts[primitive]; i += 3) {
            const float* corners[3];
            for (int corner = 0; corner < 3; ++corner) {
                EXPECT_GE(indices[i + corner], 1);
                EXPECT_LT(indices[i + corner], vertexCount);
                corners[corner] = vertices + 2 * (indices[i + corner] - 1);
            }
            const auto [a, b, c] = corners;
            area += std::abs((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
        }
    }
    EXPECT_TRUE(count || (!indexCounts && !kinds && !indices && !vertexCount));
    for (void* array : {static_cast<void*>(vertices), static_cast<void*>(indexCounts), static_cast<void*>(kinds),
                        static_cast<void*>(indices)})
        std::free(array);
    return area;
}

TEST(Tesselation, FillsTheAreaThatTheModeAsksFor)
{
    Contour star; // each of the 101 sides crosses nearly all others
    const double step = std::numbers::pi / 101;
    for (int i = 0; i < 101; ++i)
        star.insert(star.end(), {float(std::cos(100 * step * i)), float(std::sin(100 * step * i))});
    const double starArea = 101 * std::sin(step) * std::cos(50 * step) / std::cos(49 * step);
    const struct {
        const char* what;
        std::vector<Contour> contours;
        double polygon, glyph; // areas in mode 0 and in the others
    } cases[] = {
        {"square", {square}, 16, 16},
        {"closed square with a doubled point", {{0, 0, 4, 0, 4, 0, 4, 4, 0, 4, 0, 0}}, 16, 16},
        {"hole the same way round", {square, hole}, 12, 16},
        {"hole the other way round", {square, reversedHole}, 12, 12},
        {"overlapping squares", {square, shifted}, 24, 28},
        {"bow tie", {bowTie}, 2, 2},
        {"point that isn't finite", {{0, 0, 4, 0, nan, 1, 4, 4, 0, 4}}, 16, 16},
        {"contour without area beside a square", {{9, 9, 8, 8}, square}, 16, 16},
        {"line", {{0, 0, 1, 1, 2, 2}}, -1, -1},
        {"two points", {{0, 0, 1, 1}}, -1, -1},
        {"nothing", {}, -1, -1},
    };
    for (const auto& [what, contours, polygon, glyph] : cases) {
        SCOPED_TRACE(what);
        EXPECT_NEAR(Area(contours, 0), polygon, 1e-5);
        EXPECT_NEAR(Area(contours, 1), glyph, 1e-5);
        EXPECT_NEAR(Area(contours, 2), glyph, 1e-5);
    }
    EXPECT_NEAR(Area({star}, 2), starArea, 1e-4);
}

TEST(Tesselation, FillsBesideCurvesThatCrossTheirBaseEverywhere)
{
    constexpr int sides = 20000;
    Contour flat, upright;
    for (int i = 0; i <= sides; ++i) {
        const float time = float(i), value = i % 2 ? 1.f : -1.f;
        flat.insert(flat.end(), {time, value});
        upright.insert(upright.end(), {value, time});
    }
    flat.insert(flat.end(), {float(sides), 0, 0, 0});
    upright.insert(upright.end(), {0, float(sides), 0, 0});
    EXPECT_NEAR(Area({flat}, 0), sides / 2, 1);
    EXPECT_NEAR(Area({upright}, 1), sides / 2, 1);
}

TEST(Tesselation, LeavesPlatesWithManyHolesTheirVertices)
{
    std::vector<Contour> plate{{0, 0, 90, 0, 90, 60, 0, 60}};
    for (int i = 0; i < 600; ++i) {
        const float x = float(i % 30 * 3 + 1), y = float(i / 30 * 3 + 1);
        plate.push_back({x, y, x, y + 1, x + 1, y + 1, x + 1, y});
    }
    bool hasNewVertices = true;
    EXPECT_NEAR(Area(plate, 0, &hasNewVertices), 90 * 60 - 600, 1e-2);
    EXPECT_FALSE(hasNewVertices) << "files for older versions have no room for them";
}
}
