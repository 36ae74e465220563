#include "kernel/refinement/ZelPNTBarSubdivisionEvaluator.h"
#include "kernel/refinement/ZelPNTTriangleSubdivisionEvaluator.h"
#include "kernel/refinement/ZelSubdivisionPattern.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>
#include <vector>

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

namespace {
std::vector<float> floats(const float* v, size_t n) { return {v, v + n}; }

// Signed area in the plane of the weights; the whole reference triangle has 1.
template<class Index> double area(const float* v, const Index* t)
{
    const float *a = v + 3 * t[0], *b = v + 3 * t[1], *c = v + 3 * t[2];
    return (double(b[1]) - a[1]) * (double(c[2]) - a[2]) - (double(b[2]) - a[2]) * (double(c[1]) - a[1]);
}

// Every triangle turns the same way, together they cover the reference triangle, and inside each edge has two sides.
template<class Index> void expectTessellation(const float* v, unsigned vertices, const Index* t, unsigned triangles)
{
    double sum = 0;
    std::map<std::pair<Index, Index>, int> edges;
    for (unsigned i = 0; i < triangles; ++i, t += 3) {
        ASSERT_GT(area(v, t), 0);
        sum += area(v, t);
        for (int k = 0; k < 3; ++k) {
            ASSERT_LT(unsigned(t[k]), vertices);
            ASSERT_EQ(++edges[std::pair(t[k], t[(k + 1) % 3])], 1);
        }
    }
    EXPECT_NEAR(sum, 1, 1e-5);
    for (const auto& [edge, count] : edges) {
        if (edges.count({edge.second, edge.first})) continue;
        const float *a = v + 3 * edge.first, *b = v + 3 * edge.second;
        EXPECT_TRUE((a[0] == 0 && b[0] == 0) || (a[1] == 0 && b[1] == 0) || (a[2] == 0 && b[2] == 0));
    }
}

TEST(SubdivisionPattern, EveryCombinationOfLevelsTilesTheTriangle)
{
    for (unsigned code = 0; code < 4096; ++code) {
        SCOPED_TRACE(code);
        const auto level = [&](int digit) { return code >> 2 * digit & 3; };
        const auto& p = ZelKVSubdivisionPattern::Get(level(5), level(4), level(3), level(2), level(1), level(0));
        expectTessellation(p.GetInputVertices(), p.GetNbVertices(), p.GetTriangles(), p.GetNbTriangles());
        if (HasFailure()) return;
    }
    EXPECT_EQ(&ZelKVSubdivisionPattern::Get(1, 2, 3, 0, 1, 2), &ZelKVSubdivisionPattern::Get(1, 2, 3, 0, 1, 2));
    EXPECT_NE(&ZelKVSubdivisionPattern::Get(1, 2, 3, 0, 1, 2), &ZelKVSubdivisionPattern::Get(2, 1, 3, 0, 1, 2));
}

TEST(SubdivisionPattern, EdgesAreGradedTowardsTheHigherLevel)
{
    const struct {
        unsigned first, second;
        std::vector<float> weights; // of the second end
    } cases[] = {{0, 0, {0, 1}},
                 {2, 2, {0, 0.25f, 0.5f, 0.75f, 1}},
                 {3, 0, {0, 0.125f, 0.25f, 0.5f, 1}},
                 {3, 1, {0, 0.125f, 0.25f, 0.5f, 1}},
                 {0, 2, {0, 0.5f, 0.75f, 1}}};
    for (const auto& c : cases) {
        const auto& pattern = ZelKVBarSubdivisionPattern::Get(c.first, c.second);
        std::vector<float> weights;
        for (unsigned i = 0; i < pattern.GetNbVertices(); ++i) {
            weights.push_back(pattern.GetInputVertices()[2 * i + 1]);
            EXPECT_EQ(pattern.GetInputVertices()[2 * i], 1 - weights.back());
        }
        EXPECT_EQ(weights, c.weights);
    }
}

TEST(SubdivisionPattern, UniformPatternsHaveEqualParts)
{
    for (unsigned n : {0u, 1u, 6u}) {
        float* vertices;
        int *triangles, triangleCount, vertexCount;
        ZelCreateTriangularPattern(n, &vertices, &triangles, &triangleCount, &vertexCount);
        EXPECT_EQ(triangleCount, int((n + 1) * (n + 1)));
        for (int i = 0; i < triangleCount; ++i)
            EXPECT_NEAR(std::abs(area(vertices, triangles + 3 * i)), 1.0 / triangleCount, 1e-6);
        std::free(vertices);
        std::free(triangles);
    }
    float* vertices;
    int *triangles, triangleCount, vertexCount;
    for (unsigned n : {100000u, ~0u}) {
        ZelCreateTriangularPattern(n, &vertices, &triangles, &triangleCount, &vertexCount);
        EXPECT_EQ(vertices, nullptr);
        EXPECT_EQ(triangleCount, 0);
    }
    ZelCreateLinearPattern(1, &vertices, &vertexCount);
    ASSERT_EQ(vertexCount, 3);
    EXPECT_THAT(floats(vertices, 6), ElementsAre(0, 1, 0.5f, 0.5f, 1, 0));
    std::free(vertices);
}

TEST(SubdivisionPattern, AreasAndWeightsOfFlatTrianglesAreNumbers)
{
    float a[] = {0, 0, 0}, b[] = {1, 1, 1}, c[] = {3, 3, 3}, d[] = {0, 4, 0}, e[] = {3, 0, 0}, p[] = {1, 1, 0};
    EXPECT_EQ(ComputeTriangleArea(a, b, c), 0);
    EXPECT_FLOAT_EQ(ComputeTriangleArea(a, e, d), 6);
    float wa, wb, wc;
    ComputeBarycentricCoordinates(a, e, d, p, wa, wb, wc);
    EXPECT_NEAR(wa, 5.f / 12, 1e-5);
    EXPECT_NEAR(wb, 1.f / 3, 1e-5);
    EXPECT_NEAR(wc, 0.25f, 1e-5);
    ComputeBarycentricCoordinates(a, a, a, a, wa, wb, wc);
    EXPECT_FLOAT_EQ(wa + wb + wc, 1);
}

struct PointNormals : testing::Test {
    std::mt19937 random{7};
    std::vector<float> Unit()
    {
        std::normal_distribution<float> d;
        ZelMathDirectionf v(d(random), d(random), d(random));
        return {v.x, v.y, v.z};
    }
    std::vector<float> Point()
    {
        std::uniform_real_distribution<float> d(-10, 10);
        return {d(random), d(random), d(random)};
    }
};

// The same edge seen as 1-2 by one triangle and as 3-2, 1-3, ... by its neighbour must not leave a gap.
TEST_F(PointNormals, NeighboursShareTheirBorderToTheLastBit)
{
    const auto& bar = ZelKVBarSubdivisionPattern::Get(3, 2);
    const unsigned n = bar.GetNbVertices();
    for (int round = 0; round < 50; ++round) {
        auto a = Point(), b = Point(), c = Point(), d = Point(), na = Unit(), nb = Unit(), nc = Unit(), ta = Unit(),
             tb = Unit();
        const bool tangents = round % 2;
        float *tab = tangents ? ta.data() : nullptr, *tba = tangents ? tb.data() : nullptr;
        std::vector<float> weights1(3 * n), weights2(3 * n), out1(3 * n), out2(3 * n);
        for (unsigned i = 0; i < n; ++i) {
            weights1[3 * i] = weights2[3 * i + 2] = bar.GetInputVertices()[2 * i];
            weights1[3 * i + 1] = weights2[3 * i + 1] = bar.GetInputVertices()[2 * i + 1];
        }
        ZelPNTTriangleSubdivisionEvaluator patch;
        patch.SetParams(a.data(), b.data(), c.data(), na.data(), nb.data(), nc.data(), tab, nullptr, tba, nullptr,
                        nullptr, nullptr);
        patch.Evaluate(n, weights1.data(), out1.data());
        EXPECT_EQ(floats(out1.data(), 3), a);
        EXPECT_EQ(floats(out1.data() + 3 * (n - 1), 3), b);
        patch.SetParams(d.data(), b.data(), a.data(), nc.data(), nb.data(), na.data(), nullptr, nullptr, nullptr, tba,
                        nullptr, tab);
        patch.Evaluate(n, weights2.data(), out2.data());
        EXPECT_EQ(out1, out2);
        if (!tangents) continue;

        ZelPNTBarSubdivisionEvaluator curve;
        curve.SetParams(a.data(), b.data(), tab, tba);
        curve.Evaluate(n, bar.GetInputVertices(), out2.data());
        EXPECT_EQ(out1, out2);
    }
}

TEST_F(PointNormals, AFlatTriangleStaysFlatAndNormalsStayUnit)
{
    float a[] = {0, 0, 2}, b[] = {5, 0, 2}, c[] = {1, 4, 2}, up[] = {0, 0, 1}, right[] = {1, 0, 0}, down[] = {0, 0, -1};
    const auto& pattern = ZelKVSubdivisionPattern::Get(3, 3, 3, 3, 3, 3);
    const unsigned n = pattern.GetNbVertices();
    std::vector<float> out(3 * n);
    ZelPNTTriangleSubdivisionEvaluator patch;
    patch.SetParams(a, b, c, up, up, up, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    patch.Evaluate(n, pattern.GetInputVertices(), out.data());
    for (unsigned i = 0; i < n; ++i) EXPECT_FLOAT_EQ(out[3 * i + 2], 2);

    const float centre[] = {1.f / 3, 1.f / 3, 1.f / 3}, half[] = {0.5f, 0.5f, 0};
    patch.SetParams(a, b, c, up, right, up, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    patch.EvaluateNormals(1, centre, out.data());
    EXPECT_THAT(floats(out.data(), 3), Pointwise(FloatNear(1e-6f), {0.4472136f, 0.f, 0.8944272f}));
    patch.SetParams(a, b, c, up, down, up, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    patch.EvaluateNormals(1, half, out.data());
    EXPECT_THAT(floats(out.data(), 3), ElementsAre(0, 0, 1)); // opposite normals cancel out

    float s[] = {0, 0}, t[] = {1, 0}, u[] = {0, 2};
    patch.SetTextureCoordinates(2, s, t, u);
    patch.EvaluateTextureCoordinates(1, half, 3, out.data());
    EXPECT_THAT(floats(out.data(), 3), ElementsAre(0.5f, 0, 0));
}
}
