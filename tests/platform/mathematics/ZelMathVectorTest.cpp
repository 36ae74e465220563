#include "platform/mathematics/ZelMathVector.h"
#include "platform/mathematics/ZelMathVector2D.h"

#include <gtest/gtest.h>

#include <random>

namespace {
constexpr double NaN = std::numeric_limits<double>::quiet_NaN(), Infinity = std::numeric_limits<double>::infinity();

static_assert(!std::is_convertible_v<ZelMathVector, ZelMathVectorf> &&
              std::is_convertible_v<ZelMathPointf, ZelMathPoint>);

template<class T> void normaliseRandomVectors()
{
    std::mt19937 random(7);
    std::uniform_real_distribution<double> part(-1, 1), decade(-10, 10);
    for (int i = 0; i < 100000; ++i) {
        const double size = std::pow(10, decade(random));
        const ZelMathVector3<T> v(T(part(random) * size), T(part(random) * size), T(part(random) * size));
        const ZelMathDirection3<T> once(v), twice(once.x, once.y, once.z);
        ASSERT_NEAR(ZelMathVector(once).Norm(), 1, 2 * std::numeric_limits<T>::epsilon());
        ASSERT_EQ(once, twice) << i;
        ASSERT_GT(once * v, 0);
    }
}

TEST(ZelMathDirection, IsOfUnitLengthAndASecondNormalisationChangesNoBit)
{
    normaliseRandomVectors<float>();
    normaliseRandomVectors<double>();
}

TEST(ZelMathDirection, WithoutAUsableLengthIsX)
{
    const float nan = float(NaN);
    EXPECT_EQ(ZelMathDirectionf(3, 0, 4), ZelMathVectorf(0.6f, 0, 0.8f));
    EXPECT_EQ(ZelMathDirectionf(0, 1e-30f, 0), ZelMathVectorf(0, 1, 0));
    for (const ZelMathVectorf& v : {ZelMathVectorf(), ZelMathVectorf(0, nan, 0), ZelMathVectorf(0, float(Infinity), 0)})
        EXPECT_EQ(ZelMathDirectionf(v), ZelMathVectorf(1, 0, 0));
    EXPECT_EQ(ZelMathDirection(0, 1e-161, 1e-161), ZelMathI); // its squared length has lost its digits
    EXPECT_EQ(ZelMathDirectionf::Raw(0, 0, 0), ZelMathVectorf());
    EXPECT_EQ(ZelMathDirection2D(0, 0).x, 1);
    EXPECT_EQ(ZelMathDirection2D(0, -3).y, -1);
}

TEST(ZelMathVector, AnglesAreSignedOnlyAboutAReference)
{
    const ZelMathVector x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), null;
    EXPECT_EQ(x.AngleTo(y), ZelPIBY2);
    EXPECT_EQ(y.AngleTo(x), ZelPIBY2);
    EXPECT_EQ(x.AngleTo(y, z), ZelPIBY2);
    EXPECT_EQ(y.AngleTo(x, z), -ZelPIBY2);
    EXPECT_EQ(x.AngleTo(-x, z), ZelPI);
    EXPECT_EQ(x.AngleTo(ZelMathVector(-1, -1e-20, 0), z), ZelPI); // never -pi
    EXPECT_EQ(null.AngleTo(ZelMathVector(-1, -1, -1)), 0);
    EXPECT_EQ(ZelMathVector2D(0, 1).AngleTo({1, 0}), -ZelPIBY2);
    EXPECT_EQ(ZelMathVector2D(1, 0).AngleTo({-1, -0.0}), ZelPI);
    EXPECT_EQ(ZelMathVector2D(0, 0).AngleTo({-1, -0.0}), 0);

    EXPECT_TRUE(x.IsParallel(-5 * x + 4e-6 * y));
    EXPECT_FALSE(x.IsParallel(-5 * x + 6e-6 * y));
    EXPECT_TRUE(null.IsParallel(y));
}
}
