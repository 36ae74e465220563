/*
 * Holds the rules of the kernel's affine matrices: which way rotations turn, which factor of a
 * product acts first, and how scaling and determinant follow from the elements. It also covers
 * inversion at extreme scales and of singular matrices, and streaming. Both matrix classes share a
 * base with 16 elements, which the helpers here compare one by one. Many checks move a point and
 * compare where it lands, so they don't depend on the layout of the elements.
 */
#include "kernel/core/Zel3x3Matrix.h"
#include "kernel/core/Zel4x4Matrix.h"
#include "kernel/streaming/ZelStreamer.h"

#include <gtest/gtest.h>

using namespace zel;

namespace {

const ZelMathPointf origin;
const float quarter = float(ZelPIBY2);

Zel4x4Matrix makeScale(float x, float y, float z) { return {{x, 0, 0}, {0, y, 0}, {0, 0, z}, {0, 0, 0}}; }

Zel4x4Matrix makeRotation(const ZelMathDirectionf& axis, const ZelMathPointf& centre, float angle)
{
    Zel4x4Matrix matrix;
    matrix.SetRotation(axis, centre, angle);
    return matrix;
}

void expectSamePoint(const ZelMathPointf& a, const ZelMathPointf& b) { EXPECT_LT(a.DistanceTo(b), 1e-5f); }

// Takes the common base, so it serves the 3x3 and the 4x4 matrices alike. A tolerance of 0 demands
// equal values.
void expectSameElements(const AffineMatrix& a, const AffineMatrix& b, float tolerance = 1e-5f)
{
    for (int i = 0; i < 16; ++i) EXPECT_NEAR(a.Data()[i], b.Data()[i], tolerance) << "element " << i;
}

} // namespace

TEST(Zel4x4Matrix, PositiveAnglesTurnClockwiseSeenFromTheTipOfTheAxis)
{
    const ZelMathDirectionf x(1, 0, 0), z(0, 0, 1);
    expectSamePoint(makeRotation(z, origin, quarter) * ZelMathPointf(1, 0, 0), {0, -1, 0});
    expectSamePoint(makeRotation(-z, origin, quarter) * ZelMathPointf(1, 0, 0), {0, 1, 0});
    // Seen from the centre the point is (0, -1, 1). A clockwise quarter turn about x makes it (0,
    // 1, 1), and adding the centre gives (0, 2, 1).
    expectSamePoint(makeRotation(x, {0, 1, 0}, quarter) * ZelMathPointf(0, 0, 1), {0, 2, 1});
    expectSamePoint(makeRotation({1, 1, 1}, {1, 0, 0}, 2) * ZelMathPointf(3, 2, 2), {3, 2, 2}); // lies on the axis
    EXPECT_EQ(makeRotation({1, 1, 1}, {1, 0, 0}, 2).scaling, 1);
    // A rotation vector this short must give the exact identity, without a trace of the centre in
    // the translation.
    EXPECT_TRUE(Zel4x4Matrix(ZelMathVectorf(1e-7f, 0, 0), ZelMathPointf(5, 6, 7)).IsIdentity());
}

TEST(Zel4x4Matrix, TheLeftFactorActsFirst)
{
    const Zel4x4Matrix rotation = makeRotation({0, 0, 1}, origin, quarter);
    const Zel4x4Matrix translation(ZelMathVectorf(1, 0, 0));
    // Turning (1, 0, 0) gives (0, -1, 0) and the shift then (1, -1, 0). The other way round the
    // shift gives (2, 0, 0), which turns into (0, -2, 0).
    expectSamePoint((rotation * translation) * ZelMathPointf(1, 0, 0), {1, -1, 0});
    expectSamePoint((translation * rotation) * ZelMathPointf(1, 0, 0), {0, -2, 0});
    expectSameElements(Zel4x4Matrix({1, 0, 0}, {0, 0, quarter}, origin), rotation * translation);

    Zel4x4Matrix square = rotation;
    // Both operands are the same object, so the product mustn't read elements it has already
    // overwritten.
    square *= square;
    expectSamePoint(square * ZelMathPointf(1, 0, 0), {-1, 0, 0});
}

TEST(Zel4x4Matrix, ScalingIsTheCubeRootOfTheDeterminantAndOneForRigidMoves)
{
    EXPECT_FLOAT_EQ(makeScale(2, 2, 2).determinant, 8);
    EXPECT_FLOAT_EQ(makeScale(2, 2, 2).scaling, 2);
    // A mirror has determinant -1, yet its scaling is 1: the sign is dropped. Deviations as small
    // as 5e-7 also snap to exactly 1, while 1e-5 has to stay visible.
    EXPECT_EQ(makeScale(-1, 1, 1).scaling, 1);
    EXPECT_EQ(makeScale(1.0000005f, 1, 1).scaling, 1);
    EXPECT_NE(makeScale(1.00001f, 1, 1).scaling, 1);
    EXPECT_EQ(makeScale(1, 0, 1).scaling, 0);
}

TEST(Zel4x4Matrix, InvertsTinyAndHugeScalesAndLeavesTheOutputOfASingularMatrixAlone)
{
    // The determinants run from about 1e-15 to 1e15, so no fixed threshold on them can tell a
    // singular matrix from a small one.
    for (float scale : {1e-5f, 0.001f, 1.0f, 1e5f}) {
        Zel4x4Matrix matrix = makeRotation({1, 2, 3}, {4, 5, 6}, 1) * makeScale(scale, scale, scale);
        // The shift grows with the scale, so the inverse's translation stays at a size of about 4
        // and one tolerance fits all the scales.
        matrix.SetTranslation({scale, 2 * scale, 3 * scale});
        Zel4x4Matrix inverse;
        matrix.GetInvertedMatrix(inverse);
        expectSameElements(matrix * inverse, Zel4x4Matrix());
        EXPECT_NEAR(inverse.scaling * scale, 1, 1e-4f);
    }

    const Zel4x4Matrix before(ZelMathVectorf(1, 2, 3));
    const ZelMathVectorf u(1, 2, 3), v(0.1f, 0.7f, 0.3f);
    // The third vector of the last matrix is the sum of the first two. Its determinant is 0 in
    // theory, but rounding may leave a small remainder that must still count as singular.
    for (const Zel4x4Matrix& singular : {makeScale(1, 0, 1), makeScale(0, 0, 0), Zel4x4Matrix(u, v, u + v, u)}) {
        Zel4x4Matrix inverse = before;
        singular.GetInvertedMatrix(inverse);
        expectSameElements(inverse, before, 0);
    }

    // Source and output are one object here, so the result mustn't be written before the elements
    // have been read.
    Zel4x4Matrix own = makeScale(4, 4, 4);
    own.GetInvertedMatrix(own);
    expectSameElements(own, makeScale(0.25f, 0.25f, 0.25f));
}

TEST(Zel4x4Matrix, OnlyTheExactIdentityIsTheIdentity)
{
    Zel4x4Matrix matrix;
    // Negative zero equals zero, so the elements have to be compared as numbers and not as bytes.
    matrix.m[0][1] = -0.0f;
    EXPECT_TRUE(matrix.IsIdentity());
    matrix.m[3][3] = 1.0000001f;
    EXPECT_FALSE(matrix.IsIdentity());
}

TEST(Zel4x4Matrix, GivesTheThirdColumnOfTheInverseTransposeAsAPlane)
{
    const auto expectPlane = [](const Zel4x4Matrix& matrix, std::initializer_list<float> expected) {
        float plane[4];
        matrix.ComputeInverseTransposeThirdColumnNormalized(plane);
        for (int i = 0; i < 4; ++i) EXPECT_NEAR(plane[i], expected.begin()[i], 1e-6f) << i;
    };
    expectPlane(makeScale(2, 3, -5), {0, 0, -1, 0});
    // A singular matrix has no inverse and gets the fixed answer (0, 0, 0, 1).
    expectPlane(makeScale(1, 0, 1), {0, 0, 0, 1});
    // The inverse maps the x axis to z: its row 2 is (1, 0, 0).
    expectPlane({{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {7, 8, 9}}, {1, 0, 0, 0});
    Zel4x4Matrix projective;
    // The inverse's row 2 is (0, 0, 1, -2). The first three numbers set the length to divide by,
    // here 1, so the fourth stays -2.
    projective.m[2][3] = 2;
    expectPlane(projective, {0, 0, 1, -2});
}

TEST(Zel4x4Matrix, DirectionsStayOfUnitLength)
{
    // A direction is normalised again after the scaling, whereas a vector keeps its new length of
    // 3.
    const ZelMathDirectionf image = makeScale(3, 3, 3) * ZelMathDirectionf(0, 1, 0);
    EXPECT_EQ(image, ZelMathDirectionf(0, 1, 0));
    EXPECT_EQ((makeScale(3, 3, 3) * ZelMathVectorf(0, 1, 0)).y, 3);
}

TEST(Zel3x3Matrix, MovesThePlane)
{
    // The arguments are the images of the x and y axes and then the shift: (1, 0) goes to (0, 1) +
    // (5, 6) = (5, 7).
    const Zel3x3Matrix turn({0, 1}, {-1, 0}, {5, 6});
    EXPECT_EQ(turn * ZelMathPoint2Df(1, 0), ZelMathPoint2Df(5, 7));
    EXPECT_EQ(turn.scaling, 1);
    EXPECT_EQ((turn * Zel3x3Matrix(ZelMathVector2Df(1, 1))) * ZelMathPoint2Df(1, 0), ZelMathPoint2Df(6, 8));
    expectSameElements(turn * turn.GetInvertedMatrix(), Zel3x3Matrix());

    // In the plane the scaling is the square root of the determinant: 9 gives 3.
    const float rows[2][2] = {{3, 0}, {0, 3}};
    EXPECT_FLOAT_EQ(Zel3x3Matrix(rows, {0, 0}).scaling, 3);
    // The second axis is twice the first, so there is no inverse, and the version that returns its
    // result answers with the identity.
    const Zel3x3Matrix flat({1, 1}, {2, 2}, {5, 6});
    EXPECT_TRUE(flat.GetInvertedMatrix().IsIdentity());
}

TEST(Zel3x3Matrix, NewComponentsKeepTheThirdRow)
{
    Zel3x3Matrix matrix;
    matrix.m[2][2] = 2;
    matrix.SetComponents({3, 0}, {0, 3}, {1, 1});
    EXPECT_EQ(matrix.m[2][2], 2);
    // The third row counts too: 3 * 3 * 2 = 18.
    EXPECT_FLOAT_EQ(matrix.determinant, 18);
}

TEST(AffineMatrix, StreamsItsElementsAlone)
{
    const Zel4x4Matrix scaled = makeScale(2, 2, 2) * Zel4x4Matrix(ZelMathVectorf(1, 2, 3));
    ZelStreamer streamer;
    scaled.Stream(streamer);
    Zel3x3Matrix({0, 3}, {-3, 0}, {5, 6}).Stream(streamer);
    // Two matrices of 16 floats of 4 bytes. Scaling and determinant aren't stored, so UnStream has
    // to work them out again.
    EXPECT_EQ(streamer.GetSize(), 128);

    // Goes back to the start, so that the two matrices are read in the order they were written.
    streamer.Reset();
    Zel4x4Matrix read;
    read.UnStream(streamer);
    expectSameElements(read, scaled, 0);
    EXPECT_FLOAT_EQ(read.scaling, 2);
    Zel3x3Matrix flat;
    flat.UnStream(streamer);
    EXPECT_FLOAT_EQ(flat.scaling, 3);

    read.UnStream(streamer); // nothing left
    EXPECT_TRUE(streamer.IsCorrupted());
    // A failed read doesn't leave the old scaling of 2 behind.
    EXPECT_EQ(read.scaling, 0);
}
