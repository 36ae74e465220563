// Exact surfaces and curves answer what lies on them.
#include "kernel/uv/ZelUVCone.h"
#include "kernel/uv/ZelUVCylinder.h"
#include "kernel/uv/ZelUVLine.h"
#include "kernel/uv/ZelUVPlane.h"
#include "kernel/uv/ZelUVSphere.h"
#include "kernel/uv/ZelUVTore.h"
#include "platform/framework/ZelRef.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdint>
#include <vector>

namespace {
using Floats = std::vector<float>;
using Geometry = ZelRef<ZelUVGeometry>;

void ExpectNear(const Floats& found, const Floats& expected)
{
    ASSERT_EQ(found.size(), expected.size());
    for (size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-6) << "component " << i;
}

TEST(ZelUVGeometry, NormalsAndTangentsOfEachKind)
{
    const float half = std::sqrt(0.5f);
    const float plane[] = {0, 0, 2, -4}, noPlane[] = {0, 0, 0, 1};
    const ZelMathDirectionf up(0, 0, 1);
    const Floats untouched = {7, 7, 7};
    const struct {
        const char* name;
        Geometry geometry;
        Floats point;
        HRESULT normalResult;
        Floats normal;
        HRESULT tangentResult;
        Floats tangent;
    } cases[] = {
        {"circle", Geometry::Take(new ZelUVCircle), {1, 0, 0}, E_NOTIMPL, untouched, S_OK, {0, 1, 0}},
        {"circle, a quarter on", Geometry::Take(new ZelUVCircle), {0, 1, 0}, E_NOTIMPL, untouched, S_OK, {-1, 0, 0}},
        {"circle without radius",
         Geometry::Take(new ZelUVCircle({}, up, 0)),
         {0, 0, 0},
         E_NOTIMPL,
         untouched,
         E_FAIL,
         untouched},
        {"cylinder: the radius divides",
         Geometry::Take(new ZelUVCylinder),
         {2, 0, 5},
         S_OK,
         {2, 0, 0},
         E_NOTIMPL,
         untouched},
        {"cylinder without radius",
         Geometry::Take(new ZelUVCylinder({}, up, 0)),
         {1, 0, 0},
         E_FAIL,
         untouched,
         E_NOTIMPL,
         untouched},
        {"cone", Geometry::Take(new ZelUVCone), {3, 0, 3}, S_OK, {half, 0, -half}, E_NOTIMPL, untouched},
        {"cone, the other half",
         Geometry::Take(new ZelUVCone),
         {0, 3, -3},
         S_OK,
         {0, half, half},
         E_NOTIMPL,
         untouched},
        {"cone, at its apex", Geometry::Take(new ZelUVCone), {0, 0, 0}, E_FAIL, untouched, E_NOTIMPL, untouched},
        {"line", Geometry::Take(new ZelUVLine), {1, 0, 0}, E_NOTIMPL, untouched, E_NOTIMPL, untouched},
        {"plane", Geometry::Take(new ZelUVPlane(plane)), {1, 1, 2}, S_OK, {0, 0, 2}, E_NOTIMPL, untouched},
        {"no plane", Geometry::Take(new ZelUVPlane(noPlane)), {1, 1, 2}, E_FAIL, untouched, E_NOTIMPL, untouched},
        {"sphere", Geometry::Take(new ZelUVSphere({1, 0, 0}, up, 2)), {1, 2, 0}, S_OK, {0, 1, 0}, E_NOTIMPL, untouched},
        {"sphere without radius", Geometry::Take(new ZelUVSphere), {1, 2, 0}, S_OK, untouched, E_NOTIMPL, untouched},
        {"torus, outside", Geometry::Take(new ZelUVTore), {3, 0, 0}, S_OK, {1, 0, 0}, E_NOTIMPL, untouched},
        {"torus, above", Geometry::Take(new ZelUVTore), {-2, 0, 1}, S_OK, {0, 0, 1}, E_NOTIMPL, untouched},
        {"torus, inside", Geometry::Take(new ZelUVTore), {0, 1, 0}, S_OK, {0, -1, 0}, E_NOTIMPL, untouched},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Floats normal = untouched, tangent = untouched;
        EXPECT_EQ(c.geometry->ComputeNormal(c.point.data(), normal.data()), c.normalResult);
        EXPECT_EQ(c.geometry->ComputeTangent(c.point.data(), tangent.data()), c.tangentResult);
        ExpectNear(normal, c.normal);
        ExpectNear(tangent, c.tangent);
    }
}

TEST(ZelUVGeometry, TangentsAtChosenPoints)
{
    const Floats points = {1, 0, 0, 0, 1, 0, -1, 0, 0, 0, -1, 0};
    uint16_t numbers[] = {3, 0}, offsets[] = {9, 0};
    uint8_t bytes[] = {3, 0};
    uint32_t words[] = {3, 0};
    const Geometry circle = Geometry::Take(new ZelUVCircle), cylinder = Geometry::Take(new ZelUVCylinder);
    const struct {
        unsigned int width;
        unsigned char areNumbers;
        void* indices;
    } cases[] = {{1, 1, numbers}, {1, 0, offsets}, {0, 1, bytes}, {2, 1, words}};
    for (const auto& c : cases)
        for (const Geometry& geometry : {circle, cylinder}) {
            Floats tangents(6);
            EXPECT_EQ(geometry->ComputeTangents(c.width, c.areNumbers, c.indices, points.data(), 2, tangents.data()),
                      S_OK);
            ExpectNear(tangents, {1, 0, 0, 0, 1, 0});
        }
}

TEST(ZelUVGeometry, AxisSystemsAreRightHanded)
{
    const float plane[] = {0, 0, 2, -4};
    ZelMathPointf origin;
    ZelMathDirectionf u, v, w;
    EXPECT_EQ(Geometry::Take(new ZelUVPlane(plane))->GetAxisSystem(origin, u, v, w), S_OK);
    EXPECT_EQ(origin, ZelMathPointf(0, 0, 2));
    EXPECT_EQ(w, ZelMathVectorf(0, 0, 1));
    EXPECT_EQ(Geometry::Take(new ZelUVLine)->GetAxisSystem(origin, u, v, w), E_NOTIMPL);

    for (const ZelMathDirection& axis : {ZelMathDirection(0, 0, 1), ZelMathDirection(1, 0, 0),
                                         ZelMathDirection(1, 2, -3), ZelMathDirection(9, 1, 2)}) {
        ZelMathDirection x, y;
        ZelUVGeometry::ComputeAxisSystem(axis, x, y);
        EXPECT_NEAR(((x ^ y) - axis).Norm(), 0, 1e-12);
        ZelUVGeometry::ComputeAxisSystem(ZelMathDirectionf(axis), u, v);
        EXPECT_NEAR(((u ^ v) - ZelMathDirectionf(axis)).Norm(), 0, 1e-6);
    }
    ZelUVGeometry::ComputeAxisSystem(ZelMathDirectionf(1, 0, 0), u, v);
    EXPECT_EQ(u, ZelMathVectorf(0, 1, 0));
    EXPECT_EQ(v, ZelMathVectorf(0, 0, 1));
}

TEST(ZelUVGeometry, ACylinderIsNoCircleAndAnswersWithAReference)
{
    const Geometry cylinder = Geometry::Take(new ZelUVCylinder);
    EXPECT_EQ(cylinder->GetCircle(), nullptr);
    EXPECT_EQ(cylinder->GetPlane(), nullptr);
    ZelUVCylinder* const same = cylinder->GetCylinder();
    EXPECT_EQ(same, cylinder.Get());
    EXPECT_EQ(same->Release(), 1u);
}
}
