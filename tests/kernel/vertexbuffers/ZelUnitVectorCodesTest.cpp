/*
 * Checks three compact encodings of unit vectors: a single 16-bit code, a face number with two
 * shorts, and a polar code with two 16-bit words. The first test pins exact codes for chosen
 * vectors, so a change of layout shows at once. The second encodes and decodes 20000 directions
 * and bounds the largest angle lost by each encoding. The third pins how doubles become integers.
 */
#include "kernel/vertexbuffers/ZelUnitVectorCodes.h"

#include "platform/mathematics/ZelMathVector.h"

#include <gtest/gtest.h>

#include <random>

namespace {

std::vector<ZelMathVectorf> unitVectors()
{
    std::vector<ZelMathVectorf> vectors;
    for (const float s : {1.0f, -1.0f}) vectors.insert(vectors.end(), {{s, 0, 0}, {0, s, 0}, {0, 0, s}});
    // The fixed seed makes runs repeatable, and three normally distributed parts give directions
    // spread evenly over the sphere.
    std::mt19937 random(5);
    std::normal_distribution<float> part;
    while (vectors.size() < 20000) vectors.push_back(ZelMathDirectionf(part(random), part(random), part(random)));
    return vectors;
}

TEST(ZelUnitVectorCodes, KeepTheirLayouts)
{
    const struct {
        ZelMathVectorf v;
        int code16, face, a, b, polar, theta, phi;
    } rows[] = {
        {{1, 0, 0}, 0x0000, 6, 7, 7, 1, 0, 0},
        {{0, 0, 1}, 0x1000, 10, 7, 7, 0, 0, 0},
        {{0, 0, -1}, 0x3000, 11, 7, 7, 1, 65535, 0},
        {{0, -1, 0}, 0x4400, 9, 7, 7, 7, 0, 0},
        {{0, 1, 0}, 0x0400, 8, 7, 7, 3, 0, 0},
        {{-1, 0, 0}, 0x8000, 7, 7, 7, 5, 0, 0},
        {{0.6f, 0.8f, 0}, 0x0C17, 2, 19660, 0, 1, 0, 38688},
        {{0.6f, 0, 0.8f}, 0x1017, 4, 19660, 0, 0, 26847, 0},
        {{0, 0, 0}, 0x001F, 4, 0, 0, 1, 0, 0},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(testing::Message() << row.v.x << " " << row.v.y << " " << row.v.z);
        EXPECT_EQ(ZelVizCompressNormal(row.v.x, row.v.y, row.v.z), row.code16);
        // Starting at 7 shows that vectors along an axis, faces 6 to 11 in the table, leave a and
        // b unwritten.
        short a = 7, b = 7;
        unsigned char face = 0, polar = 0;
        ZelVizCompressNormal36(row.v.x, row.v.y, row.v.z, a, b, face);
        EXPECT_EQ(std::vector<int>({face, a, b}), std::vector<int>({row.face, row.a, row.b}));
        unsigned short words[2];
        EncodePolarVector35(row.v.Data(), &polar, words);
        EXPECT_EQ(std::vector<int>({polar, words[0], words[1]}), std::vector<int>({row.polar, row.theta, row.phi}));
    }

    short x, y, z;
    // The third component is rebuilt from the unit length: the root of 32767² - 19660² is about
    // 26213.75, and the fraction is dropped.
    ZelVizUnCompressNormal36(19660, 0, 2, x, y, z);
    EXPECT_EQ(std::vector<short>({x, y, z}), std::vector<short>({19660, 26213, 0}));
    ZelVizUnCompressNormal36(-32768, -32768, 1, x, y, z); // from damaged data only
    EXPECT_EQ(x, 0);
    // Face 12 lies past the last one, 11, so the outputs must keep what they had.
    float f = 5;
    ZelVizUnCompressNormal36(1, 1, 12, f, f, f);
    EXPECT_EQ(f, 5);
}

TEST(ZelUnitVectorCodes, ComeBackWithinTheirPrecision)
{
    double worst16 = 0, worst36 = 0, worst35 = 0;
    for (const ZelMathVectorf& v : unitVectors()) {
        ZelMathVectorf back;
        ZelVizUnCompressNormal(ZelVizCompressNormal(v.x, v.y, v.z), back.x, back.y, back.z);
        worst16 = std::max(worst16, ZelMathVector(v).AngleTo(back));

        ZelVizSimulateNormalCompression36(v.x, v.y, v.z, back.x, back.y, back.z);
        worst36 = std::max(worst36, ZelMathVector(v).AngleTo(back));
        ASSERT_NEAR(back.Norm(), 1, 1e-6);

        unsigned char code;
        unsigned short words[2];
        ZelMathVector exact;
        EncodePolarVector35(1, v.Data(), &code, words);
        // One code is decoded into doubles and into floats, and the two results may differ only by
        // float rounding.
        DecodePolarVectors35(1, &code, words, exact.Data());
        DecodePolarVectors35(1, &code, words, back.Data(), 1);
        worst35 = std::max(worst35, ZelMathVector(v).AngleTo(exact));
        ASSERT_NEAR(exact.Norm(), 1, 1e-12);
        ASSERT_NEAR((ZelMathVector(back) - exact).Norm(), 0, 2e-7);
    }
    EXPECT_LT(worst16, 2.3 * ZelDegreeToRadian);
    EXPECT_LT(worst36, 8e-5);
    EXPECT_LT(worst35, 2e-5);
}

TEST(ZelUnitVectorCodes, RoundHalvesTowardsZero)
{
    EXPECT_EQ(CastDoubleToShort(-2.5), -2);
    EXPECT_EQ(CastDoubleToShort(-2.51), -3);
    // Despite the name, the limit is that of int: larger values are clamped to it, and below a NaN
    // becomes 0.
    EXPECT_EQ(CastDoubleToShort(1e300), std::numeric_limits<int>::max());
    EXPECT_EQ(CastDoubleToUShort(2.5), 2u);
    EXPECT_EQ(CastDoubleToUShort(2.51), 3u);
    EXPECT_EQ(CastDoubleToUShort(std::nan("")), 0u);
}
}
