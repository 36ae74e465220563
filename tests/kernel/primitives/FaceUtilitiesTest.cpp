#include "kernel/primitives/ZelFaceUtilities.h"

#include "kernel/primitives/Zel3DFaceGP.h"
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
    for (int i = 0; i < 12; i += 3) vertices[i] += 1;
    EXPECT_GT(Compare2Faces(face.Get(), make(0).Get()), 0);

    const auto single =
        ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(vertices, 12, normals, 12, triangles, 1, nullptr, 0, nullptr, nullptr,
                                                  0, nullptr, nullptr, 0, ZelCopyVertices | ZelCopyNormals, nullptr));
    EXPECT_GT(Compare2Faces(face.Get(), single.Get()), 0); // also where the other has no strips at all
    EXPECT_GT(Compare2Faces(single.Get(), face.Get()), 0);
    EXPECT_EQ(Compare2Faces(nullptr, face.Get()), -1);
    EXPECT_EQ(ZelVizCreate3DFaceGPWithStripsAndFansGeneration(vertices, 12, normals, 12, triangles, 0, 0), nullptr);
}
}
