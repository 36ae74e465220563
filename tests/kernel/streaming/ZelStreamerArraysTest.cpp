#include "EncodingTable.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

namespace {
using S = ZelStreamer;
using Floats = std::vector<float>;

Encoding vertices(const char* name, Floats values, const char* little, const char* big,
                  int version = ZelWqsCurrentVersion)
{
    const int n = int(values.size());
    return {name,
            version,
            0,
            [=](S& s) { s.WriteVerticesArray(values.data(), n); },
            little,
            big,
            [=](S& s) {
                Floats read(values.size(), 9);
                s.ReadVerticesArray(read.data(), n);
                return textOfArray(read.data(), read.size());
            },
            textOfArray(values.data(), values.size())};
}

Encoding textures(const char* name, Floats values, const char* little, const char* big)
{
    const int n = int(values.size());
    return {name,
            ZelWqsCurrentVersion,
            0,
            [=](S& s) { s.WriteTexturesArray(values.data(), n); },
            little,
            big,
            [=](S& s) {
                unsigned char type;
                s.ReadUChar(type);
                Floats read(values.size(), 9);
                s.ReadTexturesArray(read.data(), n, type);
                return textOfArray(read.data(), read.size());
            },
            textOfArray(values.data(), values.size())};
}

TEST(ZelStreamer, WritesVerticesAsDifferencesOrPlain)
{
    const float nan = std::numeric_limits<float>::quiet_NaN();
    checkEncodings({
        vertices("none", {}, "00 00", "00 00"),
        vertices("the origin", {0, 0, 0}, "00 01 00", "00 01 00"),
        vertices("one", {1, 2, 3}, "01 0000803F 00000040 00004040", "01 3F800000 40000000 40400000"),
        vertices("the same twice", {1, 2, 3, 1, 2, 3}, "00 04 03 0000803F 00000040 00004040",
                 "00 04 03 3F800000 40000000 40400000"),
        vertices("before compact counts", {1, 2, 3, 1, 2, 3}, "00 04 03000000 0000803F 00000040 00004040",
                 "00 04 00000003 3F800000 40000000 40400000", 1101409),
        vertices("each kind of change", {0, 0, 1, 0, 2, 1, 0, 2, 1, 0, 2, 3, 0, 2, nan},
                 "00 9E02 05 0000803F 00000040 0000803F 00004040 0000C07F",
                 "00 9E02 05 3F800000 40000000 3F800000 40400000 7FC00000"),
        vertices("no whole vertex", {1, 1, 1, 1}, "01 0000803F 0000803F 0000803F 0000803F",
                 "01 3F800000 3F800000 3F800000 3F800000"),
    });

    // The codes cost as much as they save: 16 vertices, one of which keeps x.
    Floats tie;
    for (int i = 1; i <= 16; ++i) tie.insert(tie.end(), {float(i == 7 ? 6 : i), float(i), 0});
    S s;
    s.WriteVerticesArray(tie.data(), 48);
    EXPECT_EQ(s.GetSize(), 1 + 4 + 1 + 4 * 47);

    const float zeros[] = {0, 0, 1, -0.0f, 0, 2}; // a changed sign is no change
    float read[6];
    s.ResetBuffer();
    s.WriteVerticesArray(zeros, 6);
    s.ReadVerticesArray(read, 6);
    EXPECT_FALSE(std::signbit(read[3]));
}

TEST(ZelStreamer, KeepsAsManyTextureCoordinatesAsAreUsed)
{
    checkEncodings({
        textures("none", {}, "01", "01"),
        textures("s", {1, 0, 0, 2, 0, 0}, "01 0000803F 00000040", "01 3F800000 40000000"),
        textures("s and t", {0, 0, 0, 2, 1, 0}, "02 00000000 00000000 00000040 0000803F",
                 "02 00000000 00000000 40000000 3F800000"),
        textures("all", {0, 0, 1}, "03 00000000 00000000 0000803F", "03 00000000 00000000 3F800000"),
    });
}

Encoding normals(const char* name, int version, Floats values, const char* little, const char* big, const char* text)
{
    const int n = int(values.size());
    return {name,
            version,
            0,
            [=](S& s) { s.WriteNormalsArray(values.data(), n); },
            little,
            big,
            [=](S& s) {
                Floats read(values.size(), 9);
                s.ReadNormalsArray(read.data(), n);
                return textOfArray(read.data(), read.size());
            },
            text};
}

TEST(ZelStreamer, WritesNormalsWithoutTheirLargestComponent)
{
    const int now = ZelWqsCurrentVersion, old = 1101229;
    checkEncodings({
        normals("none", now, {}, "00", "00", ""),
        normals("none, old", old, {}, "", "", ""),
        normals("two components and a code", now, {0.6f, 0.8f, 0}, "02 CC4C 0000 02", "02 4CCC 0000 02",
                "0.599993885 0.800004601 0"),
        normals("axes", 1101230, {1, 0, 0, 0, 0, -1, -0.0f, 0, 1}, "00 B60A", "00 B60A", "1 0 0 0 0 -1 0 0 1"),
        normals("ties go to the later axis", now, {0.7f, 0.7f, 0, -0.7f, 0, -0.7f}, "04 9859 0000 68A6 0000 52",
                "04 5998 0000 A668 0000 52", "0.69997251 0.7141698 0 -0.69997251 0 -0.7141698"),
        normals("signs of z", old,
                {0, 0, 1, 0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1, 1, 0, -0.1f},
                "0000000000000000000000000000000000000000000000000000000000000000FF7F0000 0201",
                "00000000000000000000000000000000000000000000000000000000000000007FFF0000 0201",
                "0 0 1 0 0 -1 0 0 1 0 0 1 0 0 1 0 0 1 0 0 1 0 0 1 1 0 -0"),
    });
}

// The third component is found in steps that every reader takes alike.
float rootByHalves(float t)
{
    if (t <= 0) return 0;
    constexpr float unit = 1.0f / 32767.0f;
    float root = t <= 0.03 ? 0.05f : float(t * (1 / (1 + t) + 0.25) + 0.25);
    for (;;) {
        const float next = float(0.5 * (root + t / root)), step = root - next;
        root = next;
        if (-unit < step && step < unit) return root;
    }
}

TEST(ZelStreamer, RebuildsNormalsToTheLastBit)
{
    std::mt19937 random(3);
    std::normal_distribution<float> part;
    for (const int version : {1101229, 1101230}) {
        Floats normals, read(3 * 1001);
        while (normals.size() < read.size()) {
            const float x = part(random), y = part(random), z = part(random) * (normals.size() % 2 ? 1 : 1e-3f);
            const float length = std::sqrt(x * x + y * y + z * z);
            normals.insert(normals.end(), {x / length, y / length, z / length});
        }
        S s;
        s.SetVersion(version);
        s.WriteNormalsArray(normals.data(), int(normals.size()));
        s.ReadNormalsArray(read.data(), int(read.size()));
        ASSERT_FALSE(s.IsCorrupted());
        for (size_t i = 0; i < read.size(); i += 3) {
            const float* const v = &normals[i];
            const float sizes[] = {std::abs(v[0]), std::abs(v[1]), std::abs(v[2])};
            const size_t largest = size_t(std::max_element(sizes, sizes + 3) - sizes),
                         k = version == 1101229 ? 2 : largest;
            const float a = read[i + (k == 0 ? 1 : 0)], b = read[i + (k == 2 ? 1 : 2)];
            ASSERT_EQ(read[i + k], std::copysign(rootByHalves(1 - (a * a + b * b)), v[k])) << i;
            for (size_t c = 0; c < 3; ++c) ASSERT_NEAR(read[i + c], v[c], c == k ? 0.01 : 1 / 32767.0) << i;
        }
    }
}

TEST(ZelStreamer, DamagedArraysGiveZeros)
{
    const struct {
        const char* name;
        const char* bytes;
        bool isNormals;
    } rows[] = {
        {"more floats kept than there are", "00 00 07 00000000000000000000000000000000000000000000000000000000", false},
        {"codes ask for more than was kept", "00 00 01 0000803F", false},
        {"more components than normals", "05 0100020003000400050000 00", true},
        {"a negative count", "FF FFFFFFFF 00", true},
        {"codes ask for more components", "02 01000200 00", true},
        {"an unknown code", "00 CC", true},
    };
    for (const auto& row : rows) {
        std::string data = bytesOf(row.bytes);
        S s(data.data(), int(data.size()));
        s.SetByteOrder(1);
        Floats read(6, 9);
        if (row.isNormals)
            s.ReadNormalsArray(read.data(), 6);
        else
            s.ReadVerticesArray(read.data(), 6);
        EXPECT_EQ(read, Floats(6, 0)) << row.name;
        EXPECT_TRUE(s.IsCorrupted()) << row.name;
    }
}

TEST(ZelStreamer, WritesSingleUnitVectors)
{
    for (const unsigned int options : {0u, unsigned(S::PackedBits)}) {
        S s;
        s.SetOptions(options);
        const float v[] = {0.6f, 0.8f, 0, 0, 0, -2};
        for (const int i : {0, 3}) s.EncodeNormal(v + i), s.EncodeNormal(v + i), s.EncodePolarVector(v + i);
        s.EncodePolarVectors(2, v);
        s.Reset();
        for (const int i : {0, 3}) {
            short scaled[3];
            float normal[3], polar[3];
            s.DecodeNormal(scaled);
            s.DecodeNormal(normal);
            s.DecodePolarVector(polar);
            EXPECT_EQ(textOfArray(scaled, 3), i ? "0 0 -32767" : "19660 26213 0");
            for (int k = 0; k < 3; ++k) {
                EXPECT_NEAR(normal[k], i ? v[i + k] / 2 : v[k], 5e-5);
                EXPECT_NEAR(polar[k], i ? v[i + k] / 2 : v[k], 5e-5);
            }
        }
        alignas(2) unsigned char raw[10];
        s.DecodePolarVectors(2, raw);
        unsigned short angles[4];
        std::memcpy(angles, raw, 8);
        EXPECT_EQ(textOf(angles[0], angles[2], angles[3], raw[8], raw[9]), "0 65535 0 1 1");
        EXPECT_FALSE(s.IsCorrupted());
    }
}
}
