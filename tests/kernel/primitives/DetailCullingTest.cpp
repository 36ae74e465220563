// Primitives that tell whether any of them lies in the box that a support draws.
#include "kernel/drawing2d/Zel2DArcEllipseGP.h"
#include "kernel/primitives/Zel3DAnnotationTextGP.h"
#include "kernel/primitives/Zel3DArcEllipseGP.h"
#include "kernel/primitives/Zel3DCylinderGP.h"
#include "kernel/primitives/Zel3DEdgeGP.h"
#include "kernel/primitives/Zel3DFaceGP.h"
#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/render/ZelRepRender.h"
#include "kernel/supports/ZelSupport.h"
#include "kernel/viewpoints/Zel3DViewpoint.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {
class BoxRender : public ZelRepRender { // stands in for a viewpoint that shows the box
public:
    BoxRender(const ZelSupport& support, float place, float unit = 1)
        : ZelRepRender(support), m_matrix({unit, 0, 0}, {0, unit, 0}, {0, 0, unit}, {place, 0, 0})
    {
    }
    int IsOutside(float x, float y, float z) override { return std::max({std::abs(x), std::abs(y), std::abs(z)}) > 1; }
    int GetCurrentMatrix(Zel4x4Matrix& matrix) override
    {
        matrix = m_matrix;
        return 1;
    }

private:
    const Zel4x4Matrix m_matrix;
};

class DetailCulling : public testing::TestWithParam<float> {}; // where the box and the primitives stand
INSTANTIATE_TEST_SUITE_P(, DetailCulling, testing::Values(0.f, 50.f));

TEST_P(DetailCulling, KeepsWhatReachesIntoTheBox)
{
    ZelSupport support(100, 100, reinterpret_cast<void*>(-1)); // no display
    const float normals[] = {1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1, 0, 0, 0, 1, 0, 0, -1};
    float sides[18];
    for (int i = 0; i < 18; ++i) sides[i] = normals[i] + (i % 3 == 0 ? GetParam() : 0);
    support.SetBoxPointAndNormal(6, sides, normals);
    BoxRender render(support, GetParam());

    // Two corners of a square around the box's middle, and its other two: only the diagonals cross the box.
    const float corners[] = {-3, 0, 0, 0, 3, 0, 3, 0, 0, 0, -3, 0}, beside[] = {-3, 5, 0, 3, 5, 0, 0, 9, 0};
    const auto line = [&](const float* points, int count, int type) {
        return Zel3DLineGP(points, count, 1, type).DetailCulling(&render);
    };
    EXPECT_EQ(line(corners, 3, ZelLineOpen), 0);
    EXPECT_EQ(line(corners, 3, ZelLineClosed), 1);
    EXPECT_EQ(line(corners, 4, ZelLineClosed), 0);
    EXPECT_EQ(line(corners, 4, ZelLineSegments), 0);
    const float crossing[] = {5, 5, 5, 5, 6, 5, -3, 0, 0, 3, 0, 0};
    EXPECT_EQ(line(crossing, 4, ZelLineSegments), 1);

    const int triangle[] = {0, 3, 6}, strip[] = {0, 3, 6, 9}, size = 4;
    const auto makeFace = [&](const float* vertices, const int* triangles, const int* strips) {
        return ZelRef<Zel3DFaceGP>::Take(new Zel3DFaceGP(vertices, strips ? 12 : 9, nullptr, 0, triangles,
                                                         triangles != nullptr, strips, strips != nullptr, &size,
                                                         nullptr, 0, nullptr, nullptr, 0, ZelCopyVertices, nullptr));
    };
    const auto around = makeFace(corners, triangle, nullptr), asStrip = makeFace(corners, nullptr, strip);
    EXPECT_EQ(around->DetailCulling(&render), 1) << "no vertex inside";
    EXPECT_EQ(asStrip->DetailCulling(&render), 1);
    EXPECT_EQ(makeFace(beside, triangle, nullptr)->DetailCulling(&render), 0);

    const int rim[] = {0, 3, 6, 9}, diagonal[] = {3, 9};
    EXPECT_EQ(Zel3DEdgeGP(asStrip.Get(), nullptr, rim, 3).DetailCulling(&render), 0);
    EXPECT_EQ(Zel3DEdgeGP(asStrip.Get(), nullptr, diagonal, 2).DetailCulling(&render), 1);

    const float millimetres[] = {1005, 0, 0, 1005, 9, 0, 1009, 0, 0};
    BoxRender metres(support, GetParam(), 0.001f);
    const auto near = makeFace(millimetres, triangle, nullptr);
    EXPECT_EQ(Zel3DEdgeGP(near.Get(), nullptr, rim, 2).DetailCulling(&metres), 0) << "five millimetres beside the box";

    const float base[] = {0, -9, -9}, axis[] = {0, 0, 18};
    EXPECT_EQ(Zel3DCylinderGP(base, axis, 9, 0.01f).DetailCulling(&render), 1) << "its side goes through the middle";
    EXPECT_EQ(Zel3DCylinderGP(base, axis, 20, 0.01f).DetailCulling(&render), 0) << "the box lies within";

    for (const float x : {0.f, 9.f})
        EXPECT_EQ(Zel3DArcEllipseGP({x, 0, 0}, {0, 0, 1}, 9, 9, {1, 0, 0}, 0, 6.2831853f, 0).DetailCulling(&render),
                  x > 0)
            << "a circle around the box, or through its middle";
    for (const int isFilled : {0, 1})
        EXPECT_EQ(Zel2DArcCircleGP(ZelMathPoint2D(0, 0), 9, 0, 7, isFilled, 1).DetailCulling(&render), isFilled);

    const float points[] = {5, 0, 0, 0.5f, 0, 0};
    EXPECT_EQ(Zel3DMarkerGP(points, 1, CROSS, 1).DetailCulling(&render), 0);
    EXPECT_EQ(Zel3DMarkerGP(points, 2, CROSS, 1).DetailCulling(&render), 1);
    for (const float x : {0.f, 2.f})
        EXPECT_EQ(Zel3DAnnotationTextGP(ZelMathPointf(x, 0, 0), ZelUnicodeString(), ZelAnchorBottomLeft, 1, 0)
                      .DetailCulling(&render),
                  x < 1);

    Zel3DViewpoint onTop;
    render.BeginDraw(onTop);
    EXPECT_EQ(line(corners, 3, ZelLineOpen), 1) << "the box isn't of this view";
    render.EndDraw(onTop);

    support.SetBoxPointAndNormal(0, nullptr, nullptr);
    ZelRepRender plain(support);
    EXPECT_EQ(makeFace(beside, triangle, nullptr)->DetailCulling(&plain), 1) << "there is no box";
}
}
