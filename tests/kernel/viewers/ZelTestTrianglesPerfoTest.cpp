/*
 * Checks a builder of solids by the volume its triangles enclose, and a function that copies a
 * face with an offset. The first test fills one bag again and again with different settings, and a
 * signed sum over the triangles must give the same volume however they were cut. The second
 * compares the copy with its source number by number.
 */
#include "kernel/viewers/ZelTestTrianglesPerfo.h"

#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/reps/Zel3DBagRep.h"
#include "kernel/reps/ZelSurfacicRep.h"
#include "kernel/vertexbuffers/ZelViz3DFace.h"
#include "kernel/vertexbuffers/ZelVizVertexBuffer.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <numbers>
#include <vector>

namespace {
// Of a closed solid whose triangles all look outwards; a hole or a triangle turned round changes it.
double GetVolume(ZelSurfacicRep& solid)
{
    // Each triangle spans a tetrahedron with the origin, signed by the turn of its corners. What
    // lies outside the solid cancels out, so the origin may be anywhere.
    double volume = 0;
    for (int i = 0; i < solid.GeomNumberOfFaces(); ++i) {
        auto& face = static_cast<Zel3DFaceGP&>(*solid.GetGeomElement(i));
        const float* const p = face.GetVertexBuffer()->GetVertices();
        // The callback gets places in the float array, not vertex numbers, so they need no factor
        // of 3.
        face.GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            const ZelMathVector u(p[a], p[a + 1], p[a + 2]), v(p[b], p[b + 1], p[b + 2]), w(p[c], p[c + 1], p[c + 2]);
            volume += u * (v ^ w) / 6;
        });
    }
    return volume;
}

TEST(ZelTestTrianglesPerfo, MakesTheSameSolidsOfAllKindsOfTriangles)
{
    constexpr int all = 6, disks = 4, corners = 32;
    constexpr double prism = 3 * corners / 2.0;
    // A regular polygon of 32 corners in a unit circle has the area 16 * sin(2 * pi / 32), about
    // 3.121; times 3 that is about 9.364.
    const double expected = prism * std::sin(2 * std::numbers::pi / corners);
    Zel3DBagRep bag;
    for (const int mode : {0, 1})
        for (const int length : {0, 7, 10, INT_MAX}) {
            ASSERT_EQ(ZelTestTrianglesPerfo(&bag, corners, length, corners, length, 2, all, mode), S_OK);
            ASSERT_EQ(bag.GetChildren()->Count(), 8) << "in place of those before";
            for (int i = 0; i < 8; ++i) {
                auto& solid = static_cast<ZelSurfacicRep&>(*(*bag.GetChildren())[i]);
                EXPECT_NEAR(GetVolume(solid), expected, 1e-3) << mode << ' ' << length;
            }
        }
    ZelTestTrianglesPerfo(&bag, -1, 0, 0, 0, 0, disks, 0);
    ASSERT_EQ(bag.GetChildren()->Count(), 1);
    EXPECT_EQ(static_cast<ZelSurfacicRep&>(*(*bag.GetChildren())[0]).GeomNumberOfFaces(), 2);
    EXPECT_EQ(ZelTestTrianglesPerfo(nullptr, 3, 0, 3, 0, 1, all, 0), E_FAIL);
    (*bag.GetChildren())[0]->Destroy();
}

TEST(ZelTestTrianglesPerfo, MovesCopiesOfFaces)
{
    constexpr float origin[] = {0, 0, 0}, offset[] = {1, 20, 300};
    const auto face = ZelRef<Zel3DFaceGP>::Take(TesselateBody(origin, 8, 6, 1)),
               moved = ZelRef<Zel3DFaceGP>::Take(CloneAndMoveFace(offset, face.Get()));
    ZelVizVertexBuffer &from = *face->GetVertexBuffer(), &to = *moved->GetVertexBuffer();
    ASSERT_EQ(to.GetNumberOfVertices(), from.GetNumberOfVertices());
    ASSERT_EQ(to.GetNumberOfNormals(), from.GetNumberOfNormals());
    // i % 3 picks the axis: number 4 is the y of the second vertex and moves by 20.
    for (unsigned int i = 0; i < 3 * from.GetNumberOfVertices(); ++i) {
        EXPECT_FLOAT_EQ(to.GetVertices()[i], from.GetVertices()[i] + offset[i % 3]);
        EXPECT_EQ(to.GetNormals()[i], from.GetNormals()[i]);
    }
    const auto list = [](const Zel3DFaceGP& of) {
        std::vector<unsigned int> corners;
        of.GetVizFace()->ForEachTriangle([&](unsigned int a, unsigned int b, unsigned int c) {
            corners.insert(corners.end(), {a, b, c});
        });
        return corners;
    };
    // The lists follow the order of the walk, so the copy must keep the same triangles in the same
    // order.
    EXPECT_EQ(list(*moved), list(*face));
    const auto empty = ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP);
    for (Zel3DFaceGP* const nothing : {empty.Get(), static_cast<Zel3DFaceGP*>(nullptr)})
        EXPECT_EQ(CloneAndMoveFace(offset, nothing), nullptr);
}
}
