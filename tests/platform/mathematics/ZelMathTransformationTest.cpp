/*
 * Checks transformations, lines, planes, boxes and matrices against results worked out by hand.
 * One convention runs through the transformations: the right factor of a product acts first, and a
 * translation moves points but not vectors. Many cases are degenerate, such as parallel vectors,
 * lines without extent or flat axes. Where an operation can fail, some tests also look at what its
 * outputs hold afterwards.
 */
#include "platform/mathematics/ZelMathTransformation.h"
#include "platform/mathematics/ZelMath3x3Matrix.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathAxis2D.h"
#include "platform/mathematics/ZelMathBox.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathLine2D.h"
#include "platform/mathematics/ZelMathPlane.h"
#include "platform/mathematics/ZelMathTransformation2D.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {
const ZelMathPoint O;
const ZelMathVector X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
const double NaN = std::numeric_limits<double>::quiet_NaN();

ZelMathLine axis(const ZelMathVector& d) { return {O, ZelMathDirection(d)}; }

TEST(ZelMathTransformation, KeepsOneConventionEverywhere)
{
    const ZelMathTransformation R(axis(Z), ZelPIBY2), T(X);
    const ZelMathPlane mirror({0, 0, 1}, Z);
    const ZelMathAxis frame({1, 2, 3}, Y, Z, X);

    // A drag carries C under the pointer P by half the turn about H and a translation for the rest.
    const ZelMathPoint C(3, 0, 0), P(0, 4, 0), H(1, 0, 0);
    // From H, C lies at (2, 0) and P at (-1, 4), so the angle about Z is atan2(4, -1) = 1.815775.
    // The distances to H differ, so a turn alone could not reach P.
    const double angle = (C - H).AngleTo(P - H, Z);
    EXPECT_NEAR(angle, 1.815775, 1e-6);
    const ZelMathTransformation rotation(ZelMathLine(H, ZelMathDirection(Z)), 0.5 * angle);
    const ZelMathTransformation translation((P - rotation * (C - H)) - H);

    // T * R turns (1, 0, 0) into (0, 1, 0) and shifts it to (1, 1, 0); R * T first shifts to (2,
    // 0, 0) and then turns to (0, 2, 0). Two axes mean from the first to the second: (1, 1, 1)
    // goes to (5, 6, 7) + (0, 2, 0) + (-2, 0, 0) + (0, 0, 2) = (3, 8, 9). With frame as the
    // source, (1, 5, 3) lies 3 along its first axis Y and becomes (3, 0, 0).
    const ZelMathVector cases[][2] = {
        {ZelMathVector(R * ZelMathPoint(1, 0, 0)), {0, 1, 0}},
        {ZelMathVector((T * R) * ZelMathPoint(1, 0, 0)), {1, 1, 0}},
        {ZelMathVector((R * T) * ZelMathPoint(1, 0, 0)), {0, 2, 0}},
        {(R * T) * X, {0, 1, 0}},
        {ZelMathVector(ZelMathTransformation(ZelMathOIJK, ZelMathAxis({5, 6, 7}, {0, 2, 0}, {-2, 0, 0}, {0, 0, 2})) *
                       ZelMathPoint(1, 1, 1)),
         {3, 8, 9}},
        {ZelMathVector(ZelMathTransformation(frame, ZelMathOIJK) * ZelMathPoint(1, 5, 3)), {3, 0, 0}},
        {ZelMathVector(ZelMathTransformation(mirror) * ZelMathPoint(0, 0, 5)), {0, 0, -3}},
        {ZelMathTransformation(mirror) * Z, {0, 0, -1}},
        {ZelMathTransformation(axis(X ^ Y), X.AngleTo(Y) * 0.25) * X, {0.923879532511287, 0.382683432365090, 0}},
        {ZelMathVector((translation * rotation) * C), {0, 4, 0}},
    };
    for (const auto& [result, expected] : cases)
        EXPECT_LT((result - expected).Norm(), 1e-12)
            << "expected " << expected.x << " " << expected.y << " " << expected.z;

    double coef[12];
    (T * R).GetCoef(coef);
    // Three numbers each for the images of X, Y and Z, then the shift.
    const double images[12] = {0, 1, 0, -1, 0, 0, 0, 0, 1, 1, 0, 0};
    for (int i = 0; i < 12; ++i) EXPECT_NEAR(coef[i], images[i], 1e-12) << i;
}

TEST(ZelMathTransformation, IsUndoneByItsInverseUnlessItFlattensSpace)
{
    // The determinant is only 6e-18, yet the axes point well apart. Whether an inverse exists must
    // therefore be judged relative to the size of the axes, not by a fixed limit.
    const ZelMathAxis skew({5, -6, 7}, {1e-6, 0, 0}, {0, 2e-6, 1e-6}, {1e-6, 0, 3e-6});
    const ZelMathTransformation t(ZelMathOIJK, skew);
    ZelMathTransformation inverse;
    ASSERT_EQ(t.GetInverse(inverse), S_OK);
    EXPECT_LT((inverse * (t * ZelMathPoint(1, 2, 3))).DistanceTo({1, 2, 3}), 1e-6);

    // The third axis lies in the plane of the first two. The failed GetInverse leaves inverse as
    // it was, which the check after it relies on.
    const ZelMathAxis flat({1, 1, 1}, X, Y, X + Y);
    EXPECT_EQ(ZelMathTransformation(ZelMathOIJK, flat).GetInverse(inverse), E_FAIL);
    EXPECT_LT((inverse * (t * ZelMathPoint(1, 2, 3))).DistanceTo({1, 2, 3}), 1e-6);
    // flat has no inverse, yet its origin still goes to O, and Z keeps its direction.
    EXPECT_EQ(ZelMathTransformation(flat, ZelMathOIJK) * ZelMathPoint(1, 1, 1), O);
    EXPECT_EQ(ZelMathTransformation(flat, ZelMathOIJK) * Z, Z);

    EXPECT_THROW(ZelMathTransformation(ZelMathVector(NaN, 0, 0)) * ZelMathOIJK, ZelMathInputError);
    EXPECT_EQ(ZelMathTransformation(ZelMathLine(O, O), 1) * X, X);
}

TEST(ZelMathTransformation, KeepsAPlaneOnItsPointsUnderUnevenScales)
{
    // Under uneven scales the image of a normal is no longer a normal. (1, 2, 3) goes to (8, 2,
    // 6), and (2, -1, 0), which lies along the plane, goes to (10, -1, 0); their product is 78,
    // not 0.
    const ZelMathTransformation t(ZelMathOIJK, ZelMathAxis({1, 2, 3}, 5 * X, Y, X + 2 * Z));
    const ZelMathPlane plane({1, 1, 1}, ZelMathVector(1, 2, 3)), moved = t * plane;
    const ZelMathPoint inPlane = plane.Project({8, -5, 4});
    EXPECT_NEAR(moved.DistanceTo(t * inPlane), 0, 1e-12);
}

TEST(ZelMathTransformation2D, FollowsTheSameConventions)
{
    const auto expectPoint = [](const ZelMathPoint2D& p, double x, double y) {
        EXPECT_NEAR(p.x, x, 1e-12);
        EXPECT_NEAR(p.y, y, 1e-12);
    };
    const ZelMathTransformation2D turn(ZelMathPoint2D(1, 0), ZelPIBY2), shift(ZelMathVector2D(1, 0));
    expectPoint(turn * ZelMathPoint2D(2, 0), 1, 1);
    expectPoint((shift * turn) * ZelMathPoint2D(2, 0), 2, 1);
    expectPoint((turn * shift) * ZelMathPoint2D(2, 0), 1, 2);
    // The arguments are columns, so the first unit vector goes to (3, 4); read as rows they would
    // give y = -4.
    const ZelMath2x2Matrix columns({3, 4}, {-4, 3});
    EXPECT_EQ((columns * ZelMathI2D).y, 4);
    EXPECT_EQ(columns.Determinant(), 25);

    const ZelMathAxis2D frame({1, 2}, {0, 2}, {-3, 1});
    const ZelMathTransformation2D intoFrame(ZelMathAxis2D(), frame);
    expectPoint(intoFrame * ZelMathPoint2D(1, 1), -2, 5);
    ZelMathTransformation2D inverse;
    ASSERT_EQ(intoFrame.GetInverse(inverse), S_OK);
    expectPoint(inverse * ZelMathPoint2D(-2, 5), 1, 1);
    EXPECT_EQ(ZelMathTransformation2D(ZelMath2x2Matrix(), {}).GetInverse(inverse), E_FAIL);
}

TEST(ZelMathLine, FindsTheNearestPointsAndBoundsItsIntersections)
{
    const ZelMathLine line({0, 0, 0}, ZelMathPoint(10, 0, 0)), across({5, -1, 2}, ZelMathPoint(5, 1, 2));
    double t = 9, tOther = 9;
    int parallel = 9;
    EXPECT_DOUBLE_EQ(line.DistanceTo(across, tOther, t, parallel), 2);
    EXPECT_DOUBLE_EQ(t, 0.5);
    EXPECT_DOUBLE_EQ(tOther, 0.5);
    EXPECT_EQ(parallel, 0);
    // The last argument is the largest gap that still counts as meeting: the lines pass at a
    // distance of 2, so 1.9 is too little. The limit 0.4 shuts out the parameter 0.5.
    EXPECT_EQ(line.Intersect(across, t, tOther, 0, 1, 0, 1, 2), 1);
    EXPECT_EQ(line.Intersect(across, t, tOther, 0, 1, 0, 1, 1.9), 0);
    EXPECT_EQ(line.Intersect(across, t, tOther, 0, 0.4, 0, 1, 2), 0);

    // For parallel lines the own parameter is 0 and the other follows: 3 along -X from (3, 4, 0)
    // stands opposite the origin. A line made from a direction counts in lengths, one made from
    // two points in fractions of their distance.
    EXPECT_DOUBLE_EQ(line.DistanceTo(ZelMathLine({3, 4, 0}, ZelMathDirection(-X)), tOther, t, parallel), 4);
    EXPECT_EQ(parallel, 1);
    EXPECT_EQ(t, 0);
    EXPECT_DOUBLE_EQ(tOther, 3);
    EXPECT_EQ(Projection({3, 4, 5}, line), ZelMathPoint(3, 0, 0));
}

TEST(ZelMathLine2D, WithoutExtentMeetsNothing)
{
    const ZelMathLine2D line({0, 0}, {4, 0}), across({1, -1}, {1, 3}), none({1, 1}, {1, 1});
    double t = 9, tOther = 9;
    EXPECT_EQ(line.Intersect(across, t, tOther), 1);
    EXPECT_DOUBLE_EQ(t, 0.25);
    EXPECT_DOUBLE_EQ(tOther, 0.25);
    EXPECT_EQ(line.Intersect(ZelMathLine2D({0, 1}, {-4, 1}), t, tOther), 0);
    EXPECT_EQ(line.Intersect(none, t, tOther), 0);
    EXPECT_EQ(none.Intersect(none, t, tOther), 0);
    // The line goes on beyond its ends, so (9, -3) is 3 away and x = 8 gives the parameter 2.
    EXPECT_EQ(line.DistanceTo({9, -3}), 3);
    EXPECT_EQ(line.GetParameter({8, -3}), 2);
    EXPECT_EQ(none.DistanceTo({4, 5}), 5);
}

TEST(ZelMathPlane, IsAlwaysAFrame)
{
    const double slant = 1e-9;
    // All but the first two pairs are parallel, nearly parallel or hold a zero vector, which
    // leaves the normal open. The plane must still choose two independent directions that agree
    // with its normal.
    const ZelMathVector pairs[][2] = {{X, Y},  {X, X + Y}, {X, 2 * X},        {3 * Y, X * 0},
                                      {{}, Z}, {{}, {}},   {Z, Z + slant * X}};
    for (const auto& [a, b] : pairs) {
        const ZelMathPlane plane(O, a, b);
        ZelMathDirection first, second;
        plane.GetDirections(first, second);
        EXPECT_LT((ZelMathDirection(first ^ second) - plane.GetNormal()).Norm(), 1e-12);
        EXPECT_NEAR(plane.GetNormal() * first, 0, 1e-12);
        EXPECT_NEAR(plane.GetNormal() * a, 0, 2e-9);
        EXPECT_NEAR(plane.GetNormal() * b, 0, 2e-9);
    }
    ZelMathPlane plane(O, Z);
    ZelMathDirection first, second;
    // Opposite vectors span no plane, and the failure keeps the former directions.
    EXPECT_EQ(plane.SetVectors(X, -X), E_FAIL);
    plane.GetDirections(first, second);
    EXPECT_EQ(first, X);
    EXPECT_EQ(second, Y);
}

TEST(ZelMathPlane, MeasuresAndMeets)
{
    const ZelMathPlane oblique({1, 1, 1}, {0, 0, 5}, {3, 0, 4});
    double t = 0, u = 0, v = 0;
    // u and v count along unit vectors that need not be perpendicular, here (0, 0, 1) and (0.6, 0,
    // 0.8). The point lies at (1.8, 7, 4.4) from the origin of the plane, so v = 1.8 / 0.6 = 3 and
    // u = 4.4 - 3 * 0.8 = 2.
    oblique.Project({2.8, 8, 5.4}, u, v);
    EXPECT_NEAR(u, 2, 1e-12);
    EXPECT_NEAR(v, 3, 1e-12);
    EXPECT_LT(oblique.Project({2.8, 8, 5.4}).DistanceTo({2.8, 1, 5.4}), 1e-12);
    EXPECT_NEAR(oblique.DistanceTo({2.8, 8, 5.4}), 7, 1e-12);

    const ZelMathPlane ground({0, 0, 2}, Z);
    EXPECT_EQ(ground.Intersect(ZelMathLine({1, 1, 0}, ZelMathPoint(1, 1, 8)), t, u, v, 1e-6), 1);
    EXPECT_DOUBLE_EQ(t, 0.25);
    EXPECT_DOUBLE_EQ(u, 1);
    // 2 means that the line lies in the plane, 0 that it runs beside it.
    EXPECT_EQ(ground.Intersect(ZelMathLine({1, 1, 2}, ZelMathPoint(9, 1, 2)), t, u, v, 1e-6), 2);
    EXPECT_EQ(ground.Intersect(ZelMathLine({1, 1, 3}, ZelMathPoint(9, 1, 3)), t, u, v, 1e-6), 0);
    // A long edge whose ends lie on either side is cut, however flat it runs.
    EXPECT_EQ(ground.Intersect(ZelMathLine({0, 0, 2 - 1e-5}, ZelMathPoint(1000, 0, 2 + 1e-5)), t, u, v, 1e-6), 1);
    EXPECT_NEAR(t, 0.5, 1e-6);

    ZelMathLine common;
    EXPECT_EQ(ground.Intersect(ZelMathPlane({5, 0, 0}, X + Z), common), 1);
    EXPECT_NEAR(ground.DistanceTo(common.EvalPoint(7)), 0, 1e-12);
    EXPECT_NEAR(common.GetOrigin().x, 3, 1e-12);
    EXPECT_EQ(ground.Intersect(ZelMathPlane({0, 0, 5}, -Z), common), 0);
}

TEST(ZelMathBox, IsCutAlsoWhereAPlaneOnlyTouches)
{
    const ZelMathBox box{{0, 0, 0}, {1, 2, 3}}, flat{{0, 0, 2}, {1, 1, 2}};
    EXPECT_TRUE(box.IsIntersecting({{0, 0, 3}, Z}));
    EXPECT_FALSE(box.IsIntersecting({{0, 0, 3.1}, Z}));
    EXPECT_TRUE(box.IsIntersecting({{1, 2, 3}, ZelMathVector(1, 1, 1)}));
    // The far corner has the sum 1 + 2 + 3 = 6 and the plane lies at 6.1, so it misses, whichever
    // way the normal points.
    EXPECT_FALSE(box.IsIntersecting({{1.1, 2, 3}, ZelMathVector(-1, -1, -1)}));
    EXPECT_TRUE(flat.IsIntersecting({{7, 7, 2}, Z}));
}

TEST(ZelMath3x3Matrix, HasOrthonormalEigenVectorsWhateverItHolds)
{
    std::vector<ZelMath3x3Matrix> matrices{
        {}, {1, 2, 3, 2, 4, 6, 3, 6, 9}, {2, 0, 0, 0, 5, 0, 0, 0, 2}, {1e-30, 0, 0, 0, 1e-30, 1e-31, 0, 1e-31, 2e-30}};
    std::mt19937 random(3);
    std::uniform_real_distribution<double> part(-1e6, 1e6);
    for (int i = 0; i < 100; ++i) {
        const double a = part(random), b = part(random), c = part(random);
        // a, b and c appear twice to keep the matrix symmetric, which gives it real eigenvalues
        // and perpendicular eigenvectors.
        matrices.push_back({part(random), a, b, a, part(random), c, b, c, part(random)});
    }
    int count = 9;
    double values[3];
    ZelMathVector vectors[3];
    for (const ZelMath3x3Matrix& matrix : matrices) {
        matrix.EigenVectors(count, values, vectors);
        ASSERT_EQ(count, 3);
        EXPECT_LE(values[0], values[1]);
        EXPECT_LE(values[1], values[2]);
        for (int i = 0; i < 3; ++i) {
            // The bound scales with the matrix, because entries range from 1e-31 up to 1e6.
            EXPECT_LE((matrix * vectors[i] - values[i] * vectors[i]).Norm(), 1e-13 * matrix.InfiniteNorm());
            for (int j = 0; j < 3; ++j) EXPECT_NEAR(vectors[i] * vectors[j], i == j, 1e-13);
        }
    }
    ZelMath3x3Matrix broken = matrices[0];
    // A NaN must give the count 0, and vectors[1] must come back as Y, not as a leftover of the
    // last matrix.
    broken(2, 1) = NaN;
    broken.EigenVectors(count, values, vectors);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(vectors[1], Y);
}
}
