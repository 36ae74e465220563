/*
 * Tests merging the vertex buffers of several faces into a shared one and splitting it up again.
 * Each item joins a face with its vertex buffer, edges and level of detail. ZelVizStripGeometry
 * makes the shared buffer and rewrites the indices of faces and edges to match; the caller then
 * puts that buffer into the items before ZelVizExplodeGeometry gives each a buffer of its own.
 * When an index leads outside its buffer, the items must stay as they were.
 */
#include "kernel/vertexbuffers/ZelVizEditMode.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelViz3DFaceVertexBuffer.h"

#include <vector>

#include <gtest/gtest.h>

namespace {
using Floats = std::vector<float>;
using Indices = std::vector<unsigned int>;

// One triangle over points on the x axis, with vertex numbers for indices.
struct Face : ZelVizEditModeList_ {
    Face(Floats xs, Floats normalXs, Indices corners, const float* ownNormal = nullptr, unsigned int level = 0)
        : topology(corners.data(), 1, nullptr, 0, nullptr, nullptr, 0, nullptr, ZelIntIndices, ownNormal, 1)
    {
        Floats vertices, normals;
        for (const float x : xs) vertices.insert(vertices.end(), {x, 0, 0});
        // The x part only serves to tell normals apart: equal positions with different normals
        // can't be merged.
        for (const float x : normalXs) normals.insert(normals.end(), {x, 0, 1});
        vertexBuffer = new ZelViz3DFaceVertexBuffer(unsigned(xs.size()), unsigned(normalXs.size()), vertices.data(),
                                                    normals.empty() ? nullptr : normals.data(), nullptr, 0, nullptr,
                                                    nullptr, ZelCopyVertices | ZelCopyNormals);
        // The item points at its own member, so a Face must not be copied or moved while it is in
        // use.
        face = &topology;
        lodLevel = level;
    }
    // Releases whichever buffer the item holds at the end. A test that replaces the buffer must
    // release the former one itself.
    ~Face() { vertexBuffer->Release(); }
    Indices Numbers() const
    {
        Indices numbers;
        topology.ForEachTriangle([&](unsigned a, unsigned b, unsigned c) { numbers = {a / 3, b / 3, c / 3}; });
        return numbers;
    }
    ZelViz3DFace topology;
};

const float up[] = {0, 0, 1};

TEST(EditMode, MergesEqualVerticesAndPutsThoseOfPlanarFacesLast)
{
    Face planar({1, 2, 3, 9}, {}, {0, 1, 2}, up), curved({3, 4, 5}, {0, 0, 0}, {0, 1, 2}),
        bent({4, 5, 6}, {0, 7, 0}, {2, 1, 0}), coarse({8, 4, 8}, {0, 0, 0}, {0, 1, 2}, nullptr, 1);
    // Offset 9 is vertex 3, the point at x = 9.
    const unsigned int corner[] = {0, 9};
    ZelViz3DEdge edge(corner, 2, ZelIntIndices, 1); // its second vertex belongs to no triangle
    planar.edges.Append(&edge);
    ZelVizPtrList<ZelVizEditModeList_> items;
    for (Face* face : {&planar, &curved, &bent, &coarse}) items.Append(face);

    ZelVizVertexBuffer* shared = nullptr;
    ASSERT_EQ(ZelVizStripGeometry(items, shared), S_OK);
    // x:      4 8 | 3 5 5 6 | 1 2 9     with two normals at 5
    ASSERT_EQ(shared->GetNumberOfVertices(), 9u);
    // Vertices 1, 2 and 9 belong to the planar face alone and need no normal. As they come last,
    // the normals can end after the first six.
    EXPECT_EQ(shared->GetNumberOfNormals(), 6u);
    Floats xs;
    for (int i = 0; i < 9; ++i) xs.push_back(shared->GetVertices()[3 * i]);
    EXPECT_EQ(xs, Floats({4, 8, 3, 5, 5, 6, 1, 2, 9}));
    // Its corners 8, 4, 8 become 1, 0, 1, because the two equal points at 8 are now one vertex.
    EXPECT_EQ(coarse.Numbers(), Indices({1, 0, 1}));
    EXPECT_EQ(planar.Numbers(), Indices({6, 7, 2}));
    EXPECT_EQ(curved.Numbers(), Indices({2, 0, 3}));
    EXPECT_EQ(bent.Numbers(), Indices({5, 4, 0}));
    EXPECT_EQ(edge.GetIndices().Vertex(1), 8u);

    ZelVizVertexBuffer* formers[4];
    // The former buffers are kept aside, since the items must hold the shared one before it is
    // split.
    for (int i = 0; i < 4; ++i) formers[i] = items[i]->vertexBuffer, items[i]->vertexBuffer = shared;
    ASSERT_EQ(ZelVizExplodeGeometry(items, shared), S_OK);
    for (ZelVizVertexBuffer* former : formers) former->Release();
    shared->Release();
    EXPECT_EQ(planar.Numbers(), Indices({0, 1, 2}));
    EXPECT_EQ(planar.vertexBuffer->GetNumberOfVertices(), 4u);
    EXPECT_EQ(planar.vertexBuffer->GetNumberOfNormals(), 0u);
    EXPECT_EQ(edge.GetIndices().Vertex(1), 3u);
    // Vertices are numbered anew in the order the corners first use them, so 1, 0, 1 becomes 0, 1,
    // 0.
    EXPECT_EQ(coarse.Numbers(), Indices({0, 1, 0}));
    EXPECT_EQ(bent.vertexBuffer->GetNormals()[3], 7);
}

TEST(EditMode, GivesNoNormalToVerticesThatHadNone)
{
    Face face({1, 2, 3}, {0, 0}, {0, 1, 2});
    ZelVizPtrList<ZelVizEditModeList_> items;
    items.Append(&face);
    ZelVizVertexBuffer* const shared = face.vertexBuffer;
    ASSERT_EQ(ZelVizExplodeGeometry(items, shared), S_OK);
    shared->Release();
    const float* const normals = face.vertexBuffer->GetNormals();
    // Only two normals exist for three vertices, so the third must get zeros instead of a value
    // from beyond the array.
    EXPECT_EQ(Floats(normals, normals + 9), Floats({0, 0, 1, 0, 0, 1, 0, 0, 0}));
}

TEST(EditMode, LeavesFacesAloneWhenAnIndexLeadsOutside)
{
    // The good face comes first, so it would show if indices were rewritten before all faces had
    // been checked. Corner 3 of the bad one is past its three vertices.
    Face good({1, 2, 3}, {}, {2, 1, 0}, up), bad({1, 2, 3}, {}, {0, 1, 3}, up);
    ZelVizPtrList<ZelVizEditModeList_> items;
    items.Append(&good);
    items.Append(&bad);
    ZelVizVertexBuffer* shared = nullptr;
    EXPECT_EQ(ZelVizStripGeometry(items, shared), E_FAIL);
    EXPECT_EQ(shared, nullptr);
    EXPECT_EQ(good.Numbers(), Indices({2, 1, 0}));
    EXPECT_EQ(ZelVizExplodeGeometry(items, nullptr), E_FAIL);
    ZelVizVertexBuffer* const former = bad.vertexBuffer;
    EXPECT_EQ(ZelVizExplodeGeometry(items, former), E_FAIL);
    EXPECT_EQ(bad.vertexBuffer, former);
}
}
