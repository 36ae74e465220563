/*
 * Tests a vertex buffer in which normals, texture coordinates, UV and tangents are optional. One
 * test goes through all 16 combinations, checking values and counts, a round trip through a
 * stream, and emptying. The other allocates nothing, then every array, then more than memory can
 * hold.
 */
#include "kernel/vertexbuffers/ZelVizOptimizedVertexBuffer.h"

#include "kernel/streaming/ZelStreamer.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

TEST(ZelVizOptimizedVertexBuffer, EveryCombinationOfArraysHasItsPlace)
{
    std::vector<float> values(100);
    std::iota(values.begin(), values.end(), 1.f);
    // Element k holds k + 1, so a value tells where it came from: the UV value 48 is element 47,
    // the eighth of those starting at 40.
    const float *vertices = &values[0], *normals = &values[20], *textures = &values[30], *uv = &values[40],
                *tangents = &values[50];
    for (int mask = 0; mask < 16; ++mask) {
        SCOPED_TRACE(mask);
        // The bits of mask stand for textures, UV, tangents and normals, from 1 to 8. Two normals
        // for four vertices are allowed.
        const unsigned int normalCount = mask & 8 ? 2 : 0;
        ZelVizOptimizedVertexBuffer buffer(4, normalCount, vertices, normals, mask & 1 ? textures : nullptr, 2,
                                           mask & 2 ? uv : nullptr, mask & 4 ? tangents : nullptr);
        ASSERT_EQ(buffer.GetNumberOfVertices(), 4u);
        EXPECT_EQ(buffer.GetVertices()[11], 12);
        EXPECT_EQ(buffer.GetNumberOfTextures(), mask & 1 ? 4u : 0u);
        EXPECT_EQ(buffer.GetNumberOfUV(), mask & 2 ? 4u : 0u);
        EXPECT_EQ(buffer.GetNumberOfTangents(), mask & 4 ? 4u : 0u);
        if (mask & 1) { // two coordinates become three
            EXPECT_EQ(buffer.GetNumberOfTextureCoordinates(), 3u);
            // The last vertex has its first coordinate at 3 * 3 = 9, taken from values[30 + 2 *
            // 3], which is 37. Its added third coordinate is 0.
            EXPECT_EQ(buffer.GetTextures()[9], 37);
            EXPECT_EQ(buffer.GetTextures()[11], 0);
        } else {
            EXPECT_EQ(buffer.GetTextures(), nullptr);
        }
        if (mask & 2) { EXPECT_EQ(buffer.GetUV()[7], 48); }
        if (mask & 4) { EXPECT_EQ(buffer.GetTangents()[0], 51); }
        // Binormals follow the four tangents in the same input array: 50 + 12 + 11 is element 73,
        // which holds 74.
        if (mask & 4) { EXPECT_EQ(buffer.GetBinormals()[11], 74); }
        if (mask & 8) { EXPECT_EQ(buffer.GetNormals()[5], 26); }

        ZelStreamer stream;
        buffer.Stream(stream);
        ZelVizOptimizedVertexBuffer read;
        read.UnStream(stream);
        EXPECT_FALSE(stream.IsCorrupted());
        ASSERT_EQ(read.GetNumberOfVertices(), 4u);
        EXPECT_TRUE(std::equal(vertices, vertices + 12, read.GetVertices()));
        EXPECT_EQ(read.GetNumberOfNormals(), normalCount);
        if (mask & 2) { EXPECT_TRUE(std::equal(uv, uv + 8, read.GetUV())); }

        buffer.Empty();
        // Emptying drops the arrays and counts, but the buffer still knows whether it is meant to
        // have UV.
        EXPECT_EQ(buffer.HasUV(), mask >> 1 & 1);
        EXPECT_EQ(buffer.GetNumberOfUV() + buffer.GetNumberOfVertices() + buffer.GetNumberOfTextures(), 0u);
        EXPECT_TRUE(!buffer.GetVertices() && !buffer.GetUV() && !buffer.GetTangents() && !buffer.GetBinormals());
    }
}

TEST(ZelVizOptimizedVertexBuffer, TellsWhenMemoryIsShort)
{
    ZelVizOptimizedVertexBuffer buffer;
    EXPECT_EQ(buffer.Allocate(0, 0, 0, 0, 0, 0, 1), S_OK);
    EXPECT_EQ(buffer.Allocate(3, 3, 1, 3, 1, 1, 1), S_OK);
    EXPECT_EQ(buffer.GetBinormals()[8] + buffer.GetTextures()[8] + buffer.GetUV()[5], 0);
    // The byte size of so many vertices exceeds 32 bits. The failed call must also leave the
    // buffer empty instead of keeping the earlier three vertices.
    EXPECT_EQ(buffer.Allocate(~0u, ~0u, 0, 0, 0, 0, 0), E_OUTOFMEMORY);
    EXPECT_EQ(buffer.GetNumberOfVertices(), 0u);
    EXPECT_EQ(buffer.GetVertices(), nullptr);
}
