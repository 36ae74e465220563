/*
 * Does the arithmetic on the 4x4 elements and keeps two values derived from them, determinant and
 * scaling. The scaling is computed from the stored determinant, so after a change of elements the
 * determinant has to be renewed first. UnStream and Invert do both, while SetProduct leaves both
 * to its caller.
 */
#include "kernel/core/AffineMatrix.h"

#include "kernel/streaming/ZelStreamer.h"
#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>

using namespace zel;

void AffineMatrix::Stream(ZelStreamer& streamer, int) const { streamer.WriteFloat(Data(), 16); }

void AffineMatrix::UnStream(ZelStreamer& streamer)
{
    streamer.ReadFloat(Data(), 16);
    ComputeDeterminant();
    ComputeScaling();
}

void AffineMatrix::ComputeDeterminant()
{
    determinant = m[0][0] * (m[1][1] * m[2][2] - m[1][2] * m[2][1]) -
                  m[1][0] * (m[0][1] * m[2][2] - m[0][2] * m[2][1]) + m[2][0] * (m[0][1] * m[1][2] - m[1][1] * m[0][2]);
}

void AffineMatrix::SetScaling(double exponent)
{
    constexpr float tolerance = 1e-6f;
    const float size = std::fabs(determinant);
    // Reflections count too, as the sign is gone. Otherwise the exponent turns volume into length:
    // a uniform scale of 2 has determinant 8, and 8 to the power 1/3 is 2 again.
    const bool rigid = size >= 1 - tolerance && size <= 1 + tolerance;
    scaling = rigid ? 1 : float(std::pow(double(size), exponent));
}

int AffineMatrix::IsIdentity() const
{
    // Diagonal elements are those at multiples of 5. The translation comes up early, at 14, 13 and
    // 12.
    for (int i = 15; i >= 0; --i) // most matrices move what they place, which the last row tells
        if (m[i / 4][i % 4] != (i % 5 == 0 ? 1 : 0)) return 0;
    return 1;
}

void AffineMatrix::SetProduct(const AffineMatrix& a, const AffineMatrix& b)
{
    // Gathered aside, because writing straight into this matrix would spoil a factor that is the
    // same object.
    float product[4][4];
    for (int i = 0; i < 4; ++i)
        for (int j = 0; j < 4; ++j)
            product[i][j] =
                a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j] + a.m[i][3] * b.m[3][j];
    for (int i = 0; i < 4; ++i) SetRow(i, product[i][0], product[i][1], product[i][2], product[i][3]);
}

bool AffineMatrix::Invert(AffineMatrix& out) const
{
    // The determinant shrinks with the cube of a uniform scale, so it is judged against the lengths of the rows.
    double volume = 1;
    for (int i = 0; i < 3; ++i) volume *= std::hypot(double(m[i][0]), double(m[i][1]), double(m[i][2]));
    // Written as a negated comparison so that NaN is refused as well. A uniform scale of 0.01
    // passes, as determinant and volume are both about 1e-6.
    if (!(std::fabs(double(determinant)) > ZelGetDefaultTolerance().small * volume)) return false;

    const float k = 1 / determinant;
    const auto& a = m;
    const float inverse[3][3] = {
        {(a[1][1] * a[2][2] - a[2][1] * a[1][2]) * k, (a[0][2] * a[2][1] - a[2][2] * a[0][1]) * k,
         (a[0][1] * a[1][2] - a[1][1] * a[0][2]) * k},
        {(a[1][2] * a[2][0] - a[2][2] * a[1][0]) * k, (a[0][0] * a[2][2] - a[2][0] * a[0][2]) * k,
         (a[0][2] * a[1][0] - a[1][2] * a[0][0]) * k},
        {(a[1][0] * a[2][1] - a[2][0] * a[1][1]) * k, (a[0][1] * a[2][0] - a[2][1] * a[0][0]) * k,
         (a[0][0] * a[1][1] - a[0][1] * a[1][0]) * k}};
    float origin[3];
    for (int j = 0; j < 3; ++j)
        origin[j] = -(a[3][0] * inverse[0][j] + a[3][1] * inverse[1][j] + a[3][2] * inverse[2][j]);

    // Written only after the last read of the elements, so out may be this matrix.
    for (int i = 0; i < 3; ++i) out.SetRow(i, inverse[i][0], inverse[i][1], inverse[i][2], 0);
    out.SetRow(3, origin[0], origin[1], origin[2], 1);
    out.ComputeDeterminant();
    out.ComputeScaling();
    return true;
}
