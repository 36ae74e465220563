#include "kernel/primitives/ZelFaceUtilities.h"

#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/vertexbuffers/ZelViz3DEdge.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

namespace {
TEST(FaceUtilities, AFaceFromTrianglesEqualsItselfOnly)
{
    float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0}, normals[] = {0, 0, 1, 0, 0, 1, 0, 0, 1, 0, 0, 1};
    int triangles[] = {0, 3, 6, 0, 6, 9};
    const auto make = [&](int planar) {
        return ZelRef<Zel3DFaceGP>::Take(ZelVizCreate3DFaceGPWithStripsAndFansGeneration(
            vertices, 12, normals, planar ? 3 : 12, triangles, 2, planar));
    };
    const auto face = make(0), planar = make(1);
    ASSERT_TRUE(face && planar);
    EXPECT_STREQ(planar->IsA(), "Zel3DPlanarFaceGP");
    EXPECT_EQ(Compare2Faces(face.Get(), face.Get()), 0);
    const auto makePlain = [&](int triangleCount) {
        return ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(vertices, 12, normals, 12, triangles, triangleCount, nullptr,
                                                         0, nullptr, nullptr, 0, nullptr, nullptr, 0,
                                                         ZelCopyVertices | ZelCopyNormals, nullptr));
    };
    const auto single = makePlain(1), plain = makePlain(2);
    vertices[3] += 1; // the second corner of the first triangle
    EXPECT_EQ(Compare2Faces(plain.Get(), makePlain(2).Get()), 1);
    EXPECT_GT(Compare2Faces(face.Get(), make(0).Get()), 0);
    EXPECT_GT(Compare2Faces(face.Get(), single.Get()), 0); // also where the other has no strips at all
    EXPECT_GT(Compare2Faces(single.Get(), face.Get()), 0);
    EXPECT_EQ(Compare2Faces(nullptr, face.Get()), -1);
    EXPECT_EQ(ZelVizCreate3DFaceGPWithStripsAndFansGeneration(vertices, 12, normals, 12, triangles, 0, 0), nullptr);
}

// Other threads may be reading the same face.
TEST(FaceUtilities, HandingOutArraysChangesNoFace)
{
    const float vertices[] = {0, 0, 0, 1, 0, 0, 1, 1, 0};
    const int triangle[] = {0, 3, 6}, border[] = {3, 6};
    const auto face =
        ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(vertices, 9, nullptr, 0, triangle, 1, nullptr, 0, nullptr, nullptr, 0,
                                                  nullptr, nullptr, 0, ZelCopyVertices, nullptr));
    const auto edge = ZelRef<Zel3DEdgeGP>::Take(new Zel3DEdgeGP(face.Get(), nullptr, border, 2));
    edge->GetVizEdge()->CompressIndices();
    const void *faceIndices = face->GetVizFace()->GetParts().triangles,
               *edgeIndices = edge->GetVizEdge()->GetIndices().indices;

    int allocated, vertexFloats, normalFloats, counts[3], *indices[5];
    float *points, *normals;
    for (int i = 0; i < 2; ++i) {
        face->Get(&allocated, &points, &vertexFloats, &normals, &normalFloats, &indices[0], &counts[0], &indices[1],
                  &counts[1], &indices[2], &indices[3], &counts[2], &indices[4]);
        EXPECT_EQ(std::vector(indices[0], indices[0] + 3), std::vector({0, 3, 6}));
        Zel3DBoundingGP *first, *second;
        edge->Get(&first, &second, &points, &indices[0], &counts[0]);
        EXPECT_EQ(std::vector(indices[0], indices[0] + counts[0]), std::vector({3, 6}));
    }
    EXPECT_EQ(face->GetVizFace()->GetParts().triangles, faceIndices);
    EXPECT_EQ(edge->GetVizEdge()->GetIndices().indices, edgeIndices);
}
}
