#include "kernel/picking/ZelBoxClash.h"

#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/vertexbuffers/IndexList.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <memory>
#include <random>
#include <vector>

namespace {
using Point = std::array<float, 3>;

struct Box {
    float centre[3] = {1, 2, 3};
    float axes[9] = {0.6f, 0.8f, 0, -0.8f, 0.6f, 0, 0, 0, 1};
    float half[3] = {1, 2, 0.5f};

    Point ToBox(const float* p) const
    {
        Point result;
        for (int a = 0; a < 3; ++a) {
            result[a] = 0;
            for (int c = 0; c < 3; ++c) result[a] += (p[c] - centre[c]) * axes[3 * a + c];
        }
        return result;
    }
    Point FromBox(Point p) const
    {
        Point result;
        for (int c = 0; c < 3; ++c) result[c] = centre[c] + p[0] * axes[c] + p[1] * axes[3 + c] + p[2] * axes[6 + c];
        return result;
    }
    // Carries points into the box's frame.
    Zel4x4Matrix ToFrame() const
    {
        const float origin[3] = {};
        const Point t = ToBox(origin);
        return Zel4x4Matrix(ZelMathVectorf(axes[0], axes[3], axes[6]), ZelMathVectorf(axes[1], axes[4], axes[7]),
                            ZelMathVectorf(axes[2], axes[5], axes[8]), ZelMathVectorf(t[0], t[1], t[2]));
    }
};

// Cuts a polygon with the six sides of a box that is larger by the margin: what remains lies in it.
bool IsPartInside(const Box& box, const std::vector<const float*>& corners, float margin)
{
    std::vector<Point> polygon;
    for (const float* corner : corners) polygon.push_back(box.ToBox(corner));
    for (int side = 0; side < 6; ++side) {
        const int a = side / 2;
        const auto depth = [&](const Point& p) { return box.half[a] + margin - (side % 2 ? p[a] : -p[a]); };
        std::vector<Point> cut;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
            if (depth(p) >= 0) cut.push_back(p);
            if ((depth(p) >= 0) == (depth(q) >= 0)) continue;
            const float t = depth(p) / (depth(p) - depth(q));
            cut.push_back({p[0] + t * (q[0] - p[0]), p[1] + t * (q[1] - p[1]), p[2] + t * (q[2] - p[2])});
        }
        polygon = cut;
    }
    return !polygon.empty();
}
}

TEST(ZelBoxClash, AgreesWithClippingForEveryForm)
{
    const Box box;
    Zel4x4Matrix toFrame = box.ToFrame();
    std::mt19937 random(7);
    std::uniform_real_distribution<float> place(-5, 5);
    int touching = 0, apart = 0;
    for (int round = 0; round < 4000; ++round) {
        float points[15]; // three triangles, as a strip and as a fan, and a polyline
        const float size = round % 2 ? 1.f : 0.25f;
        for (int i = 0; i < 15; ++i) points[i] = box.centre[i % 3] + size * place(random);
        const uint8_t indices[] = {0, 3, 6, 9, 12};

        enum Form { Single, Strip, Fan, OpenLine, ClosedLine };
        for (const Form form : {Single, Strip, Fan, OpenLine, ClosedLine}) {
            const auto touches = [&](float margin) {
                const auto corner = [&](int i) { return points + 3 * (i % 5); };
                if (form == Single) return IsPartInside(box, {corner(0), corner(1), corner(2)}, margin);
                for (int i = 0; i < (form == ClosedLine ? 5 : form == OpenLine ? 4 : 3); ++i)
                    if (form >= OpenLine
                            ? IsPartInside(box, {corner(i), corner(i + 1)}, margin)
                            : IsPartInside(box, {corner(form == Strip ? i : 0), corner(i + 1), corner(i + 2)}, margin))
                        return true;
                return false;
            };
            const bool expected = touches(0);
            if (touches(1e-3f) != touches(-1e-3f)) continue; // too close to call
            for (Zel4x4Matrix* matrix : {static_cast<Zel4x4Matrix*>(nullptr), &toFrame}) {
                int answer = 0;
                const float *centre = box.centre, *axes = box.axes, *half = box.half;
                if (form == Single)
                    answer = ZelBoxClash::CheckSingleTriangle(centre, axes, half, points, matrix, 0);
                else if (form == Strip)
                    answer = ZelBoxClash::CheckTriangleStrip(centre, axes, half, points, 5, indices, 0, matrix, 0);
                else if (form == Fan)
                    answer = ZelBoxClash::CheckTriangleFan(centre, axes, half, points, 5, indices, 0, matrix, 0);
                else
                    answer = ZelBoxClash::CheckPolyline(centre, axes, half, points, 5, form == OpenLine, indices, 0, 1,
                                                        matrix, 0);
                ASSERT_EQ(answer, expected)
                    << "round " << round << " form " << form << " matrix " << (matrix != nullptr);
            }
            ++(expected ? touching : apart);
        }
    }
    EXPECT_GT(touching, 2000);
    EXPECT_GT(apart, 2000);
}

TEST(ZelBoxClash, ToleranceEnlargesTheBoxAndDegenerateInputTouchesNothing)
{
    const Box box;
    const Point a = box.FromBox({1.05f, 0, 0}), b = box.FromBox({3, 0, 0}), c = box.FromBox({3, 1, 0});
    float points[9];
    for (int i = 0; i < 3; ++i) points[i] = a[i], points[3 + i] = b[i], points[6 + i] = c[i];
    const uint16_t indices[] = {0, 1, 2};
    const uint32_t offsets[] = {0, 3, 6};
    EXPECT_EQ(ZelBoxClash::CheckSingleTriangle(box.centre, box.axes, box.half, points, nullptr, 0), 0);
    EXPECT_EQ(ZelBoxClash::CheckSingleTriangle(box.centre, box.axes, box.half, points, nullptr, 0.1f), 1);
    EXPECT_EQ(ZelBoxClash::CheckTriangleStrip(box.centre, box.axes, box.half, points, 3, offsets, 2, nullptr, 0.1f), 1);
    EXPECT_EQ(ZelBoxClash::CheckTriangleStrip(box.centre, box.axes, box.half, points, 2, offsets, 2, nullptr, 0.1f), 0);
    EXPECT_EQ(ZelBoxClash::CheckTriangleFan(box.centre, box.axes, box.half, points, 2, offsets, 2, nullptr, 0.1f), 0);
    // Vertex numbers instead of offsets, or no indices at all.
    EXPECT_EQ(ZelBoxClash::CheckPolyline(box.centre, box.axes, box.half, points, 2, 1, indices, 1, 3, nullptr, 0.1f),
              1);
    EXPECT_EQ(ZelBoxClash::CheckPolyline(box.centre, box.axes, box.half, points, 2, 1, nullptr, 0, 0, nullptr, 0), 0);
    EXPECT_EQ(ZelBoxClash::CheckPolyline(box.centre, box.axes, box.half, points, 1, 1, nullptr, 0, 0, nullptr, 1), 0);
}

namespace {
struct Planes {
    float points[18], normals[18];

    // Opposite faces at unit distance from (1, 2, 3) along each normal.
    Planes(const std::array<Point, 3>& directions, const std::array<int, 6>& order, float length)
    {
        for (int i = 0; i < 6; ++i) {
            const Point& n = directions[size_t(order[size_t(i)] / 2)];
            const float sign = order[size_t(i)] % 2 ? -1.f : 1.f;
            for (int c = 0; c < 3; ++c) {
                points[3 * i + c] = float(c + 1) + sign * n[size_t(c)];
                normals[3 * i + c] = sign * length * n[size_t(c)];
            }
        }
    }
};
constexpr std::array<Point, 3> rectangular = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
constexpr std::array<Point, 3> sheared = {{{1, 0, 0}, {0.5f, 0.8660254f, 0}, {0, 0, 1}}};
}

TEST(ZelBoxClash, SixPlanesMakeABoxInAnyOrder)
{
    for (std::array<int, 6> order : {std::array{0, 1, 2, 3, 4, 5}, {4, 0, 3, 1, 5, 2}, {2, 5, 0, 3, 4, 1}}) {
        Planes planes(rectangular, order, 5);
        float centre[3], axes[9], half[3];
        ASSERT_EQ(ZelBoxClash::CheckParallelepiped(planes.points, planes.normals, 0, centre, axes, half, nullptr, 1,
                                                   0.001f, 0.001f),
                  1);
        for (int c = 0; c < 3; ++c) {
            EXPECT_NEAR(centre[c], c + 1, 1e-5);
            EXPECT_NEAR(half[c], 1, 1e-5);
        }
        EXPECT_NEAR(ZelBoxClash::Det3d(axes, axes + 3, axes + 6), 1, 1e-5);
        float bounds[6];
        ZelBoxClash::GetRegularMathBox(centre, axes, half, bounds);
        for (int c = 0; c < 6; ++c) EXPECT_NEAR(bounds[c], c / 2 + (c % 2 ? 2 : 0), 1e-5);
    }

    Planes planes(rectangular, {0, 1, 2, 3, 4, 5}, 1);
    std::fill_n(planes.normals + 6, 3, 0.f);
    float centre[3], axes[9], half[3];
    EXPECT_EQ(ZelBoxClash::CheckParallelepiped(planes.points, planes.normals, 0, centre, axes, half, nullptr, 1, 1, 1),
              0)
        << "a plane without a normal";
    Planes flat({{{1, 0, 0}, {0, 1, 0}, {0.6f, 0.8f, 0}}}, {0, 1, 2, 3, 4, 5}, 1);
    EXPECT_EQ(ZelBoxClash::CheckParallelepiped(flat.points, flat.normals, 0, centre, axes, half, nullptr, 1, 1, 1), 0)
        << "planes that enclose nothing";
}

TEST(ZelBoxClash, AnObliqueBoxNeedsAMatrixOrBecomesRectangular)
{
    Planes planes(sheared, {0, 1, 2, 3, 4, 5}, 1);
    float centre[3], axes[9], half[3];
    const auto check = [&](Zel4x4Matrix** matrix, int mode) {
        return ZelBoxClash::CheckParallelepiped(planes.points, planes.normals, 0, centre, axes, half, matrix, mode,
                                                0.001f, 0.001f);
    };
    EXPECT_EQ(check(nullptr, 1), 0);

    // The matrix makes the tests exact: points just inside and just outside a slanted face.
    Zel4x4Matrix* made = nullptr;
    ASSERT_EQ(check(&made, 1), 1);
    const std::unique_ptr<Zel4x4Matrix> matrix(made);
    ASSERT_TRUE(matrix);
    for (const auto& [distance, expected] : {std::pair(0.99f, 1), {1.01f, 0}}) {
        const Point n = sheared[1];
        const float x = 1 + distance * n[0], y = 2 + distance * n[1], z = 3;
        const float triangle[] = {x, y, z, x + n[0], y + n[1], z, x + n[0], y + n[1], z + 0.1f};
        EXPECT_EQ(ZelBoxClash::CheckSingleTriangle(centre, axes, half, triangle, matrix.get(), 0), expected);
    }

    ASSERT_EQ(check(nullptr, 2), 1);
    for (int a = 0; a < 3; ++a) {
        EXPECT_NEAR(ZelBoxClash::Scal3d(axes + 3 * a, axes + 3 * a), 1, 1e-5);
        EXPECT_NEAR(ZelBoxClash::Scal3d(axes + 3 * a, axes + 3 * ((a + 1) % 3)), 0, 1e-5);
    }
}
