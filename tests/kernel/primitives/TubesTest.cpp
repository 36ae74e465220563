#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/ZelCylinderNormalCollector.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <functional>
#include <random>

#include <gtest/gtest.h>

namespace {
struct Mesh { // of any primitive, in the arrays that it hands out
    explicit Mesh(Zel3DBoundingGP& gp) : gp(gp)
    {
        gp.Get(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
               &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    }
    ~Mesh()
    {
        gp.Clear(&allocated, &vertices, &vertexFloats, &normals, &normalFloats, &triangles, &triangleCount, &strips,
                 &stripCount, &stripSizes, &fans, &fanCount, &fanSizes);
    }
    ZelMathPointf Point(int offset) const { return {vertices[offset], vertices[offset + 1], vertices[offset + 2]}; }
    ZelMathVectorf Normal(int offset) const { return {normals[offset], normals[offset + 1], normals[offset + 2]}; }

    // Calls visit(a, b, c) with the offsets of each triangle of the strips and fans.
    void ForEachTriangle(const std::function<void(int, int, int)>& visit) const
    {
        const int* strip = strips;
        for (int s = 0; s < stripCount; strip += stripSizes[s++])
            for (int i = 2; i < stripSizes[s]; ++i) visit(strip[i - 2], strip[i - 1 + i % 2], strip[i - i % 2]);
        const int* fan = fans;
        for (int f = 0; f < fanCount; fan += fanSizes[f++])
            for (int i = 2; i < fanSizes[f]; ++i) visit(fan[0], fan[i - 1], fan[i]);
    }

    Zel3DBoundingGP& gp;
    float *vertices, *normals;
    int allocated, vertexFloats, normalFloats, triangleCount, stripCount, fanCount;
    int *triangles, *strips, *stripSizes, *fans, *fanSizes;
};

TEST(Cylinder, TheSagDecidesOnTheNumberOfSides)
{
    const float base[] = {0, 0, 0}, axis[] = {0, 0, 2}, nowhere[] = {0, 0, 0};
    const struct {
        float radius, sag;
        int sides;
    } cases[] = {{1, 0.01f, 22}, {1, 0.1f, 7}, {1, 1, 7},    {1, 9, 7},     {10, 0.05f, 31},     {1, 0.5f, 3},
                 {1, 0, 22},     {1, -1, 22},  {0, 0.1f, 0}, {-1, 0.1f, 0}, {1e10f, 1e-9f, 9099}};
    for (const auto& c : cases)
        EXPECT_NEAR(Zel3DCylinderGP(base, axis, c.radius, c.sag).GetNumberOfSides(), c.sides, c.sides / 100)
            << c.radius << " " << c.sag;
    Zel3DCylinderGP flat(base, nowhere, 1, 0.1f);
    EXPECT_EQ(Mesh(flat).vertices, nullptr);
}

TEST(Cylinder, LooksOutwardAllAround)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<float> any(-1, 1);
    std::vector<ZelMathVectorf> axes = {{0, 0, 1},     {0, 0, -1},     {0, 1, 0},     {0, -3, 0},
                                        {2, 0, 0},     {-1, 0, 0},     {2e-5f, 0, 1}, {-2e-5f, 0, -1},
                                        {0, 1e-6f, 1}, {1e-6f, -1, 0}, {1e-6f, 0, 1}, {1.6e-6f, 2e-6f, -1}};
    for (int i = 0; i < 50; ++i) axes.push_back({any(random), any(random), any(random)});
    for (const ZelMathVectorf& axis : axes) {
        const ZelMathPointf base(5, 6, 7);
        Zel3DCylinderGP cylinder(base.Data(), axis.Data(), 0.5f, 0.01f);
        const Mesh mesh(cylinder);
        const ZelMathPointf center = base + axis * 0.5f;
        int triangles = 0;
        mesh.ForEachTriangle([&](int a, int b, int c) {
            const ZelMathVectorf normal = (mesh.Point(b) - mesh.Point(a)) ^ (mesh.Point(c) - mesh.Point(a));
            const ZelMathPointf middle = (1 / 3.0f) * (mesh.Point(a) + mesh.Point(b) + mesh.Point(c));
            EXPECT_GT(normal * (middle - center), 0);
            for (const int corner : {a, b, c}) {
                EXPECT_GT(normal * mesh.Normal(corner), 0.9f * normal.Norm());
                EXPECT_NEAR(mesh.Normal(corner).Norm(), 1, 1e-5);
            }
            ++triangles;
        });
        EXPECT_EQ(triangles, 4 * cylinder.GetNumberOfSides() - 4);
        EXPECT_GE(cylinder.GetSphereRadius() * 1.0001f, std::hypot(0.5f, axis.Norm() / 2));
    }
}

TEST(Cylinder, SharesNormalsWithOthersOnTheSameAxis)
{
    const float base[] = {0, 0, 0}, up[] = {0, 0, 2}, down[] = {0, 0, -1}, across[] = {1, 0, 0};
    const size_t before = ZelCylinderNormalCollector::GetCount();
    {
        const Zel3DCylinderGP first(base, up, 1, 0.1f), second(base, down, 3, 0.3f), finer(base, up, 1, 0.01f),
            other(base, across, 1, 0.1f);
        EXPECT_EQ(ZelCylinderNormalCollector::GetCount(), before + 3);
    }
    EXPECT_EQ(ZelCylinderNormalCollector::GetCount(), before);
}

// --- Records ---

float* NewArray(const std::vector<float>& values)
{
    auto* array = static_cast<float*>(::operator new(values.size() * sizeof(float)));
    std::copy(values.begin(), values.end(), array);
    return array;
}

// Square sections around three points of the x axis.
Zel3DCurvedPipeGP* Pipe()
{
    std::vector<float> centers, rings;
    for (int x = 0; x < 3; ++x) {
        centers.insert(centers.end(), {float(x), 0, 0});
        for (const auto& [y, z] : {std::pair(1, 0), {0, 1}, {-1, 0}, {0, -1}})
            rings.insert(rings.end(), {float(x), float(y), float(z)});
    }
    const float start[] = {-1, 0, 0}, end[] = {1, 0, 0};
    return new Zel3DCurvedPipeGP(NewArray(centers), 3, NewArray(rings), 4, start, end, 1);
}

TEST(CurvedPipe, JoinsItsRingsByStrips)
{
    const auto pipe = ZelRef<Zel3DCurvedPipeGP>::Take(Pipe());
    const Mesh mesh(*pipe);
    EXPECT_EQ(mesh.vertexFloats, 3 * 24);
    EXPECT_EQ(std::vector(mesh.stripSizes, mesh.stripSizes + 2), std::vector({10, 10}));
    EXPECT_EQ(std::vector(mesh.fans, mesh.fans + 8), std::vector({0, 3, 6, 9, 69, 66, 63, 60}));
    EXPECT_EQ(mesh.Normal(3 * 4), ZelMathVectorf(0 + 0, 1, 0));
    EXPECT_EQ(mesh.Normal(3 * 20), ZelMathVectorf(1, 0, 0));
}

std::string RecordOf(ZelGraphicPrimitive& primitive)
{
    ZelStreamer stream;
    stream.SetVersion(1101910);
    primitive.Stream(stream, 0);
    return std::string(stream.GetBuffer(), size_t(stream.GetSize()));
}

TEST(Tubes, ReadBackAndSurviveDamagedRecords)
{
    const float base[] = {1, 2, 3}, axis[] = {0.5f, -1, 0.25f};
    const std::function<ZelGraphicPrimitive*()> make[] = {[] { return new Zel3DCylinderGP; },
                                                          [] { return new Zel3DCurvedPipeGP; }};
    ZelRef<Zel3DBoundingGP> written[] = {ZelRef<Zel3DBoundingGP>::Take(new Zel3DCylinderGP(base, axis, 1, 0.1f)),
                                         ZelRef<Zel3DBoundingGP>::Take(Pipe())};
    for (int kind = 0; kind < 2; ++kind) {
        std::vector<float> textures(200, 0.5f);
        written[kind]->SetTextureCoordinates(textures.data(), 2);
        const std::string record = RecordOf(*written[kind]);
        const auto read = [&](std::string bytes) {
            ZelStreamer in(bytes.data(), int(bytes.size()));
            in.SetVersion(1101910);
            auto made = ZelRef<Zel3DBoundingGP>::Take(static_cast<Zel3DBoundingGP*>(make[kind]()));
            made->UnStream(in);
            const Mesh mesh(*made); // whatever it holds now can be read
            float* coordinates = nullptr;
            made->GetTextureCoordinates(&coordinates);
            const std::vector<float> all(coordinates, coordinates + (coordinates ? mesh.vertexFloats : 0));
            return made;
        };
        const auto copy = read(record);
        EXPECT_EQ(RecordOf(*copy), record);
        const Mesh before(*written[kind]), after(*copy);
        EXPECT_TRUE(std::equal(before.strips, before.strips + before.stripSizes[0], after.strips));
        for (int i = 0; i < before.normalFloats; ++i) EXPECT_NEAR(before.normals[i], after.normals[i], 1e-5);

        for (size_t size = 0; size < record.size(); ++size) read(record.substr(0, size));
        std::mt19937 random(3);
        for (int i = 0; i < 2000; ++i) {
            std::string damaged = record;
            for (int k = 0; k < 2; ++k) damaged[random() % damaged.size()] = char(random());
            read(damaged);
        }
    }
}
}
