#include "kernel/primitives/Mesh.h"
#include "kernel/primitives/Zel3DCurvedPipeGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/ZelCylinderNormalCollector.h"
#include "kernel/streaming/ZelStreamer.h"

#include <algorithm>
#include <functional>
#include <random>

#include <gtest/gtest.h>

namespace {
ZelMathVectorf NormalOf(const zel::Mesh& mesh, unsigned offset)
{
    const float* normal = mesh.GetNormal(offset);
    return {normal[0], normal[1], normal[2]};
}

std::vector<int> Numbers(const void* array, size_t count)
{
    const auto* numbers = static_cast<const int*>(array);
    return {numbers, numbers + count};
}

TEST(Cylinder, TheSagDecidesOnTheNumberOfSides)
{
    const float base[] = {0, 0, 0}, axis[] = {0, 0, 2}, nowhere[] = {0, 0, 0};
    const struct {
        float radius, sag;
        int sides;
    } cases[] = {{1, 0.01f, 22}, {1, 0.1f, 7},  {1, 1, 7},           {1, 9, 7},  {10, 0.05f, 31},
                 {1, 0.5f, 3},   {1, 0.72f, 3}, {1, 0.99f, 3},       {1, 0, 22}, {1, -1, 22},
                 {0, 0.1f, 0},   {-1, 0.1f, 0}, {1e10f, 1e-9f, 9099}};
    for (const auto& c : cases)
        EXPECT_NEAR(Zel3DCylinderGP(base, axis, c.radius, c.sag).GetNumberOfSides(), c.sides, c.sides / 100)
            << c.radius << " " << c.sag;
    Zel3DCylinderGP flat(base, nowhere, 1, 0.1f);
    EXPECT_EQ(zel::Mesh(flat).GetVertices(), nullptr);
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
        const zel::Mesh mesh(cylinder);
        const ZelMathPointf center = base + axis * 0.5f;
        int triangles = 0;
        mesh.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) {
            const ZelMathVectorf normal = (mesh.Point(b) - mesh.Point(a)) ^ (mesh.Point(c) - mesh.Point(a));
            const ZelMathPointf middle = (1 / 3.0f) * (mesh.Point(a) + mesh.Point(b) + mesh.Point(c));
            EXPECT_GT(normal * (middle - center), 0);
            for (const unsigned corner : {a, b, c}) {
                const ZelMathVectorf stored = NormalOf(mesh, corner);
                EXPECT_GT(normal * stored, 0.9f * normal.Norm());
                EXPECT_NEAR(stored.Norm(), 1, 1e-5);
            }
            ++triangles;
        });
        EXPECT_EQ(triangles, 4 * cylinder.GetNumberOfSides() - 4);
        const float* sphereCenter = cylinder.GetSphereCenter();
        EXPECT_NEAR(ZelMathVectorf(center, {sphereCenter[0], sphereCenter[1], sphereCenter[2]}).Norm(), 0, 1e-5);
        EXPECT_NEAR(cylinder.GetSphereRadius(), std::hypot(0.5f, axis.Norm() / 2), 1e-5);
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
    const zel::Mesh mesh(*pipe);
    EXPECT_EQ(mesh.GetVertexCount(), 24u);
    EXPECT_EQ(Numbers(mesh.GetParts().stripSizes, 2), std::vector({10, 10}));
    EXPECT_EQ(Numbers(mesh.GetParts().fans, 8), std::vector({0, 3, 6, 9, 69, 66, 63, 60}));
    EXPECT_EQ(NormalOf(mesh, 3 * 4), ZelMathVectorf(0, 1, 0));
    EXPECT_EQ(NormalOf(mesh, 3 * 20), ZelMathVectorf(1, 0, 0));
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
            const zel::Mesh mesh(*made); // whatever it holds now can be read
            float* coordinates = nullptr;
            made->GetTextureCoordinates(&coordinates);
            const std::vector<float> all(coordinates, coordinates + (coordinates ? 3 * mesh.GetVertexCount() : 0));
            return made;
        };
        const auto copy = read(record);
        EXPECT_EQ(RecordOf(*copy), record);
        const zel::Mesh before(*written[kind]), after(*copy);
        const unsigned stripSize = before.GetParts().stripSizes[0];
        EXPECT_EQ(Numbers(before.GetParts().strips, stripSize), Numbers(after.GetParts().strips, stripSize));
        for (unsigned i = 0; i < 3 * before.GetVertexCount(); i += 3)
            EXPECT_NEAR((NormalOf(before, i) - NormalOf(after, i)).Norm(), 0, 1e-5);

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
