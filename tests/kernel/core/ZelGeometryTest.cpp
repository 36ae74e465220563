/*
 * Exercises the geometry helpers: angle tests on vectors, distances and intersections of lines,
 * planes and polygons, bounding spheres, and the agreement between the two families of
 * transformations. Most cases are small figures along the coordinate axes whose answers can be
 * worked out by hand. The sphere and the transformations get random data from a fixed seed, so
 * that a failure repeats. Many helpers answer through reference parameters, so the tests also
 * check what these hold when there is no proper answer.
 */
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/core/ZelBoundingSphereOfPoints.h"
#include "kernel/core/ZelDistances.h"
#include "kernel/core/ZelVectorTests.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathTransformation.h"

#include <gtest/gtest.h>

#include <random>
#include <vector>

namespace {
const ZelMathVectorf X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
const float NaN = std::numeric_limits<float>::quiet_NaN();

TEST(ZelVectorTests, JudgeTheAngleWhateverTheLengths)
{
    // The answers are 1 for yes, 0 for no and -1 when a vector is null or negligible beside the
    // other. The tolerance applies to the angle and not to the lengths: {200, 1, 0} is off the x
    // axis by 1/200 = 0.005 and passes 0.01, {20, 1, 0} is off by 0.05 and fails.
    struct Case {
        ZelMathVectorf a, b;
        float tolerance;
        int same, colinear, orthogonal;
    } const cases[] = {
        {X, {-2, 0, 0}, 0.01f, 0, 1, 0},
        {X, {200, 1, 0}, 0.01f, 1, 1, 0},
        {X, {20, 1, 0}, 0.01f, 0, 0, 0},
        {{1000, 0, 0}, {0.0005f, 1, 0}, 0.001f, 0, 0, 1},
        {X, {}, 0.1f, -1, -1, -1},
        {{1e-5f, 0, 0}, {1000, 0, 0}, 0.1f, -1, -1, -1}, // negligible beside the other
        {X, X, 0, 0, 0, 0},                              // strict
        {X, {NaN, 0, 0}, 0.1f, 0, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        EXPECT_EQ(IsSameDirectionVector(c.a, c.b, c.tolerance), c.same);
        EXPECT_EQ(IsColinearVector(c.a, c.b, c.tolerance), c.colinear);
        EXPECT_EQ(IsOrthogonalVector(c.a, c.b, c.tolerance), c.orthogonal);
    }
    // With a null vector there is no answer, and the output parameters must keep what the caller
    // had in them.
    ZelMathVectorf cross = Z;
    float dot = 7;
    IsSameDirectionVector(X, {}, 0.1f, cross);
    IsOrthogonalVector(X, {}, 0.1f, dot);
    EXPECT_EQ(cross, Z);
    EXPECT_EQ(dot, 7);
    // The assignment inside the argument clears cross and then passes that same variable by
    // reference, so the Z checked next can't be left over from above.
    IsColinearVector(X, Y, 0.1f, cross = {});
    EXPECT_EQ(cross, Z);

    // A default direction is the x axis. The other leans by 0.05, which lies between the two
    // tolerances, but its cosine is about 0.9988, within 0.01 of 1.
    const ZelMathDirectionf x, aside(1, 0.05f, 0);
    EXPECT_TRUE(IsSameDirection(x, aside, 0.1f));
    EXPECT_FALSE(IsSameDirection(x, -aside, 0.1f));
    EXPECT_TRUE(IsColinearDirection(x, -aside, 0.1f));
    EXPECT_FALSE(IsColinearDirection(x, aside, 0.01f));
    EXPECT_TRUE(AreDirectionsColinears(x, aside, 0.01f)); // this one judges the cosine
}

TEST(ZelVectorTests, MeasureTurnsAboutAnAxis)
{
    // Angles run from 0 up to a full turn, counterclockwise seen from the tip of the third vector.
    // Reversing that axis therefore turns a quarter into three quarters.
    EXPECT_DOUBLE_EQ(Value_angle(X, Y, Z), ZelPIBY2);
    EXPECT_DOUBLE_EQ(Value_angle(X, Y, -Z), 3 * ZelPIBY2);
    EXPECT_EQ(Value_angle(X, -X, Z), ZelPI);
    EXPECT_EQ(Value_angle(X, 2 * X, Z), 0);
    EXPECT_TRUE(std::isnan(Value_angle(X, {NaN, 0, 0}, Z)));

    // The answer is 2 for perpendicular, 1 for parallel in either sense and 0 for neither. {10, 1,
    // 0} is about 0.1 radians off the x axis, which 0.2 accepts and 0.05 doesn't. A null vector
    // gets 0 whatever the tolerance of 1 would allow.
    EXPECT_EQ(Special_angle(X, Y, 0), 2);
    EXPECT_EQ(Special_angle(X, -3 * X, 0), 1);
    EXPECT_EQ(Special_angle(X, {10, 1, 0}, 0.2), 1);
    EXPECT_EQ(Special_angle(X, {10, 1, 0}, 0.05), 0);
    EXPECT_EQ(Special_angle(X, {}, 1), 0);
}

TEST(ZelVectorTests, CompareFloatsRelativelyOrWithinATolerance)
{
    EXPECT_TRUE(IsTheSame(1, -1, 0));
    EXPECT_FALSE(IsTheSame(1, 1.02f, 0.001f));
    EXPECT_TRUE(IsTheSame(0, 0.0005f, 0.001f));
    EXPECT_FALSE(IsTheSame(0, 0, 0));
    EXPECT_TRUE(IsGreaterf(1.001f, 1) && IsLesserf(1, 1.001f));
    // 1.0000001f is the next float above 1: a difference that small counts as equal. NaN is
    // neither greater nor lesser.
    EXPECT_FALSE(IsGreaterf(1.0000001f, 1) || IsLesserf(1, 1.0000001f) || IsGreaterf(NaN, 1) || IsLesserf(NaN, 1));
    EXPECT_TRUE(IsPointOnPlane({5, 5, 1.05f}, {0, 0, 1}, Z, 0.1f));
    // The normal isn't normalised: ten times its length turns the distance 0.05 into 0.5, beyond
    // the tolerance. Callers have to pass a unit normal.
    EXPECT_FALSE(IsPointOnPlane({5, 5, 1.05f}, {0, 0, 1}, 10 * Z, 0.1f));
}

TEST(ZelDistances, FindTheNearestPointsOfLines)
{
    ZelMathPointf p, q;
    const ZelMathDirectionf x, y(0, 1, 0);
    EXPECT_EQ(ZelDistPtLn({3, 0, 0}, {}, x, p), 0);
    EXPECT_EQ(p, ZelMathPointf(3, 0, 0));
    // Subtracting squared lengths would fail here: floats near 1e8 are 8 apart, so the 0.01 that
    // matters would vanish.
    EXPECT_FLOAT_EQ(ZelDistPtLn({10000, 0.1f, 0}, {}, x, p), 0.1f); // small, far along the line

    // The first point returned lies on the first line and the second on the second line.
    EXPECT_EQ(ZelDistLnLn({}, x, {3, 5, 1}, y, p, q), 1);
    EXPECT_EQ(p, ZelMathPointf(3, 0, 0));
    EXPECT_EQ(q, ZelMathPointf(3, 0, 1));
    // Parallel lines have no single nearest pair, so the second line's own point is taken, with
    // its foot on the first line.
    EXPECT_EQ(ZelDistLnLn({}, x, {3, 5, 0}, -x, p, q), 5);
    EXPECT_EQ(p, ZelMathPointf(3, 0, 0));
    EXPECT_EQ(q, ZelMathPointf(3, 5, 0));
}

TEST(ZelDistances, TellWhereLinesMeetPlanesAndLines)
{
    const ZelMathDirectionf up(0, 0, 1), x;
    ZelMathPointf p;
    // The line comes first, as point and direction, then the plane, as point and normal. The
    // answer is 0 for one common point, 1 for a line within the plane and 2 for a parallel line
    // off it.
    EXPECT_EQ(ZelInterPlnLn({0, 0, 5}, -up, {1, 1, 2}, up, p), 0);
    EXPECT_EQ(p, ZelMathPointf(0, 0, 2));
    EXPECT_EQ(ZelInterPlnLn({0, 0, 2}, x, {1, 1, 2}, up, p), 1);
    EXPECT_EQ(ZelInterPlnLn({0, 0, 5}, x, {1, 1, 2}, up, p), 2);

    float t = 0;
    // Starting from 9 shows that the calls write both flags, zeros included.
    int parallel = 9, inside = 9;
    // The plane is given as normal * point = 6, so a normal of 3 * Z puts it at z = 2. The
    // parameter counts lengths of the unnormalised direction: 5 - 2t = 2 gives t = 1.5.
    IntersectLineAndPlane({0, 0, 5}, {0, 0, -2}, 3 * Z, 6, p, t, parallel, inside);
    EXPECT_TRUE(t == 1.5f && !parallel && !inside && p == ZelMathPointf(0, 0, 2));
    IntersectLineAndPlane({4, 0, 2}, X, 3 * Z, 6, p, t, parallel, inside);
    EXPECT_TRUE(t == 0 && parallel && inside && p == ZelMathPointf(4, 0, 2));
    // Without an intersection t is -1 and p is the point at that parameter, 4 - 1 = 3 along x.
    IntersectLineAndPlane({4, 0, 5}, X, 3 * Z, 6, p, t, parallel, inside);
    EXPECT_TRUE(t == -1 && parallel && !inside && p == ZelMathPointf(3, 0, 5));

    // Here -1 is a true parameter, as 2 * X times -1 reaches the crossing at (-2, 0, 0). Callers
    // must therefore look at the parallel flag and not at t.
    IntersectLines({0, 0, 0}, 2 * X, {3, 5, 0}, {1, 1, 0}, p, t, parallel, inside);
    EXPECT_TRUE(t == -1 && !parallel && !inside && p == ZelMathPointf(-2, 0, 0));
    IntersectLines({0, 0, 0}, X, {3, 0, 0}, X, p, t, parallel, inside);
    EXPECT_TRUE(t == -1 && parallel && inside && p == ZelMathPointf());
    IntersectLines({0, 0, 0}, X, {3, 1, 0}, X, p, t, parallel, inside);
    EXPECT_TRUE(parallel && !inside);
}

TEST(ZelDistances, PolygonsShareASegmentOrNothing)
{
    const ZelMathPointf square[] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}};
    // The upright rectangle cuts the plane of the square along y, so the shared segment runs from
    // max(0, low) to min(2, high): low 1 and high 3 give 1 to 2. If low is 2, just a point is
    // left, which doesn't count.
    struct Case {
        float x, low, high, bottom, top; // the other polygon stands upright at x
        int shares;
        float start, end;
    } const cases[] = {
        {1, 1, 3, -1, 1, 1, 1, 2}, {1, -1, 3, -1, 1, 1, 0, 2}, {1, 3, 5, -1, 1, 0, 0, 0}, {1, 2, 3, -1, 1, 0, 0, 0},
        {5, 0, 2, -1, 1, 0, 0, 0}, {1, 0, 2, 1, 2, 0, 0, 0},   {1, 0, 1, 0, 1, 1, 0, 1}, // standing on the square
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(testing::Message() << "case " << &c - cases);
        const ZelMathPointf upright[] = {
            {c.x, c.low, c.bottom}, {c.x, c.high, c.bottom}, {c.x, c.high, c.top}, {c.x, c.low, c.top}};
        ZelMathPointf start, end;
        ASSERT_EQ(IntersectPolygones(square, upright, 4, 4, start, end), c.shares);
        if (!c.shares) continue;
        // The ends may come in either order, so they are sorted before they are compared.
        EXPECT_EQ(std::min(start.y, end.y), c.start);
        EXPECT_EQ(std::max(start.y, end.y), c.end);
    }

    // A corner that only touches the other polygon isn't an overlap.
    const ZelMathPointf corner[] = {{1, 1, 0}, {1, 0, 1}, {1, 2, 1}};
    ZelMathPointf start, end;
    EXPECT_EQ(IntersectPolygones(square, corner, 4, 3, start, end), 0);
    EXPECT_EQ(IntersectPolygones(corner, square, 3, 4, start, end), 0);
    // With two vertices there is no polygon to share anything.
    EXPECT_EQ(IntersectPolygones(square, corner, 4, 2, start, end), 0);
}

TEST(CreateBoundingSphere, HoldsEveryPointAndHardlyMore)
{
    // The last argument counts floats and not points: 3 is one point, 6 are two. A count of 0 goes
    // with a null array and must still reset the sphere.
    float centre[3] = {9, 9, 9}, radius = 9;
    CreateBoundingSphere(centre, &radius, nullptr, 0);
    EXPECT_TRUE(radius == 0 && centre[0] == 0);
    const float pair[] = {1, 2, 3, 1, 2, 7}, close[] = {1, 0, 0, 1, 0.0001f, 0};
    CreateBoundingSphere(centre, &radius, pair, 3);
    EXPECT_TRUE(radius == 0 && centre[2] == 3);
    // The points (1, 2, 3) and (1, 2, 7) are 4 apart, which gives radius 2 around z = 5.
    CreateBoundingSphere(centre, &radius, pair, 6);
    EXPECT_TRUE(radius == 2 && centre[2] == 5);
    CreateBoundingSphere(centre, &radius, close, 6); // the unit may be a metre
    EXPECT_FLOAT_EQ(radius, 0.00005f);

    std::mt19937 random(5);
    std::normal_distribution<float> part(10, 3);
    std::vector<float> points(3000);
    for (float& x : points) x = part(random);
    CreateBoundingSphere(centre, &radius, points.data(), 3000);
    // Captures by reference, so the later call sees the updated centre and the added point.
    const auto furthest = [&] {
        float most = 0;
        for (size_t i = 0; i < points.size(); i += 3)
            most = std::max(
                most,
                ZelMathPointf(points[i], points[i + 1], points[i + 2]).DistanceTo({centre[0], centre[1], centre[2]}));
        return most;
    };
    // The factor leaves room for float rounding. The limit of 20 keeps a sphere that is merely
    // huge from passing.
    EXPECT_LE(furthest(), radius * 1.00001f);
    EXPECT_LT(radius, 20);

    // The update gets the whole array again, with one point far outside the old sphere at its end.
    points.insert(points.end(), {100, 0, 0});
    UpdateBoundingSphere(centre, &radius, points.data(), int(points.size()));
    EXPECT_LE(furthest(), radius * 1.00001f);
}

// One wrong order, sense or transposition between the two kinds of matrices shows here.
TEST(ZelMathTransformation, AndTheKernelsMatricesMakeTheSameMoves)
{
    std::mt19937 random(9);
    std::uniform_real_distribution<double> part(-1, 1);
    const auto vector = [&] { return ZelMathVector(part(random), part(random), part(random)); };
    for (int i = 0; i < 200; ++i) {
        const ZelMathVector axis = vector(), centre = vector(), shift = vector(), p = vector();
        // Reaches from -4 to 4 and so goes beyond half a turn both ways.
        const double angle = 4 * part(random);
        const ZelMathPoint origin(centre.x, centre.y, centre.z), point(p.x, p.y, p.z);
        const ZelMathTransformation a(ZelMathLine(origin, ZelMathDirection(axis)), angle), b(shift);
        const Zel4x4Matrix ka(a * ZelMathOIJK), kb(b * ZelMathOIJK);

        // The products read in opposite orders: in a * b the right factor acts first, in kb * ka
        // the left one. Both shift the point and then turn it.
        const ZelMathPoint expected = (a * b) * point;
        EXPECT_LT(expected.DistanceTo(ZelMathPoint((kb * ka) * ZelMathPointf(point))), 1e-5);
        EXPECT_LT(expected.DistanceTo(ZelMathPoint(Zel4x4Matrix((a * b) * ZelMathOIJK) * ZelMathPointf(point))), 1e-5);

        // The vector's direction is the axis and its length the angle. The minus sign is needed
        // because the kernel's matrices turn clockwise where the other kind turns
        // counterclockwise.
        const Zel4x4Matrix turned(ZelMathVectorf(-angle * ZelMathDirection(axis)), ZelMathPointf(origin));
        EXPECT_LT((a * point).DistanceTo(ZelMathPoint(turned * ZelMathPointf(point))), 1e-5);

        ZelMathTransformation back;
        Zel4x4Matrix kernelBack;
        ASSERT_EQ((a * b).GetInverse(back), S_OK);
        (kb * ka).GetInvertedMatrix(kernelBack);
        // This way back stays in doubles and can be held to 1e-12; the kernel's passes through
        // floats and gets 1e-5.
        EXPECT_LT((back * expected).DistanceTo(point), 1e-12);
        EXPECT_LT(point.DistanceTo(ZelMathPoint(kernelBack * ZelMathPointf(expected))), 1e-5);
    }
}
}
