#include "kernel/primitives/Zel3DLineGP.h"
#include "kernel/primitives/Zel3DMarkerGP.h"
#include "kernel/primitives/ZelTextureCoordinate.h"
#include "kernel/primitives/ZelVisMeasurableGP.h"
#include "kernel/reps/ZelMappingOperator.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <algorithm>
#include <cstring>

#include <gtest/gtest.h>

namespace {
ZelVisMeasurableType TypeOf(const ZelVisMeasurableGP& measurable)
{
    auto type = ZelVisMeasurableType(-1);
    EXPECT_EQ(measurable.GetType(type), S_OK);
    return type;
}

TEST(Measurable, KeepsTheGeometryInTheDecoration)
{
    const auto gp = ZelRef<Zel3DMarkerGP>::Take(new Zel3DMarkerGP);
    ZelVisMeasurableGP measurable(gp.Get()), nothing(nullptr);
    auto type = ZelMeasurableUnknown;
    EXPECT_EQ(measurable.GetType(type), E_FAIL);
    EXPECT_EQ(nothing.SetSphere({}, 1), E_FAIL);
    measurable.SetUnknown();
    EXPECT_EQ(TypeOf(measurable), ZelMeasurableUnknown);

    ZelMathPoint point;
    ZelMathVector axis;
    double first = 0, second = 0;
    for (const double z : {3.0, -3.0})
        for (const double radius : {2.0, 0.0}) { // the axis keeps its direction even then
            EXPECT_EQ(measurable.SetCylinder({1, 2, 3}, {0, 4, z}, radius), S_OK);
            EXPECT_EQ(TypeOf(measurable), ZelMeasurableCylinder);
            EXPECT_EQ(measurable.GetCylinder(point, axis, first), S_OK);
            EXPECT_EQ(point, ZelMathPoint(1, 2, 3));
            EXPECT_NEAR(axis.z, z / 5, 1e-6);
            EXPECT_EQ(first, radius);
            EXPECT_EQ(measurable.GetCone(point, axis, first), E_FAIL);
        }
    measurable.SetTorus({1, 2, 3}, {0, 0, -1}, 5, 1);
    EXPECT_EQ(measurable.GetTorus(point, axis, first, second), S_OK);
    EXPECT_EQ(std::vector({axis.z, first, second}), std::vector({-1.0, 5.0, 1.0}));
    measurable.SetCone({}, {1, 0, 0}, 0.5);
    EXPECT_EQ(measurable.GetCone(point, axis, first), S_OK);
    measurable.SetSphere({7, 8, 9}, -2);
    EXPECT_EQ(measurable.GetSphere(point, first), S_OK);
    EXPECT_EQ(first, -2);
    measurable.SetPlane({});
    EXPECT_EQ(TypeOf(measurable), ZelMeasurablePlane);
    ZelMathPlane plane;
    ZelMathPoint end;
    EXPECT_EQ(measurable.GetPlane(plane), S_OK);
    EXPECT_EQ(measurable.GetLine(point, end), E_FAIL);
    measurable.SetLine({}, {});
    EXPECT_EQ(TypeOf(measurable), ZelMeasurableLine);
    EXPECT_EQ(measurable.GetLine(point, end), S_OK);
}

TEST(Measurable, ACircleTakesItsNormalFromTheLine)
{
    const float half[] = {2, 0, 0, 0, 0, 2, -2, 0, 0}; // its ends lie opposite each other
    const auto line = ZelRef<Zel3DLineGP>::Take(new Zel3DLineGP(half, 3, 1, ZelLineOpen));
    ZelVisMeasurableGP measurable(line.Get());
    measurable.SetCircle({0, 0, 0}, {9, 9, 9}, 2);
    ZelMathPoint center;
    ZelMathVector normal;
    double radius = 0;
    EXPECT_EQ(measurable.GetCircle(center, normal, radius), S_OK);
    EXPECT_EQ(normal, ZelMathVector(0, -1, 0));
    EXPECT_EQ(radius, 2);

    // A whole circle ends where it begins, and its middle lies opposite.
    const ZelMathDirection u(1, -1, 0), v(1, 1, -2);
    std::vector<float> whole;
    for (int i = 0; i <= 32; ++i) {
        const ZelMathVector p = std::cos(i * ZelPI / 16) * u + std::sin(i * ZelPI / 16) * v;
        whole.insert(whole.end(), {float(5 + p.x), float(7 + p.y), float(3 + p.z)});
    }
    const auto circle = ZelRef<Zel3DLineGP>::Take(new Zel3DLineGP(whole.data(), 33, 1, ZelLineOpen));
    ZelVisMeasurableGP measurableCircle(circle.Get());
    measurableCircle.SetCircle({5, 7, 3}, {}, 1);
    EXPECT_EQ(measurableCircle.GetCircle(center, normal, radius), S_OK);
    EXPECT_NEAR(normal * (u ^ v), 1, 1e-6);
}

TEST(Measurable, ReadsOlderRecordsAndThoseOfTheOtherByteOrder)
{
    const double numbers[] = {1, 2, 3, 0, 0, -1, 4};
    const int32_t firstHeader[] = {1, 3};
    for (const int version : {1, 2})
        for (const bool isSwapped : {false, true}) {
            char record[64] = {'2', '3'};
            if (version == 1) std::memcpy(record, firstHeader, 8);
            std::memcpy(record + 8, numbers, sizeof numbers);
            if (isSwapped) {
                for (char* number = record + 8; number < record + 64; number += 8) std::reverse(number, number + 8);
                if (version == 1) std::reverse(record, record + 4), std::reverse(record + 4, record + 8);
                ZelVisMeasurableGP::SwapBytes(record, 64);
            }
            const auto gp = ZelRef<Zel3DMarkerGP>::Take(new Zel3DMarkerGP);
            gp->SetDecoration(record, 64);
            ZelMathPoint point;
            ZelMathVector axis;
            double radius = 0;
            EXPECT_EQ(ZelVisMeasurableGP(gp.Get()).GetCylinder(point, axis, radius), S_OK) << version << isSwapped;
            EXPECT_EQ(axis.z, -1);
            EXPECT_EQ(radius, 4);
            for (int length = 0; length < 64; ++length) {
                gp->SetDecoration(record, length);
                EXPECT_EQ(ZelVisMeasurableGP(gp.Get()).GetCylinder(point, axis, radius), E_FAIL);
            }
        }
    char text[] = "33 holes";
    ZelVisMeasurableGP::SwapBytes(text, 8);
    EXPECT_STREQ(text, "33 holes");
}

TEST(TextureCoordinates, AreKeptForEachOperatorInUse)
{
    const auto make = [] { return static_cast<float*>(::operator new(12)); };
    ZelMappingOperator first, second;
    ZelTextureCoordinate coordinates;
    coordinates.AddCoordinates(make(), 2, first);
    coordinates.AddCoordinates(make(), 3, first);
    coordinates.AddCoordinates(make(), 2, second);
    coordinates.FlagCoordinates(second);
    coordinates.RemoveAllUnflaggedCoordinates();
    float* array;
    int dimension;
    coordinates.GetCoordinates(first, array, dimension);
    EXPECT_EQ(array, nullptr);
    coordinates.GetCoordinates(second, array, dimension);
    EXPECT_NE(array, nullptr);
    coordinates.RemoveCoordinates(second);
    coordinates.GetCoordinates(second, array, dimension);
    EXPECT_EQ(dimension, 0);
}
}
