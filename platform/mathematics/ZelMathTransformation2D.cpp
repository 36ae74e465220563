/*
 * Builds, inverts and chains affine moves of the plane, each held as a matrix and a translation.
 * The matrix columns are the images of (1, 0) and (0, 1), and both the inverse and the product are
 * worked out from such images. Vectors go through the matrix alone, while points also get the
 * translation.
 */
#include "platform/mathematics/ZelMathTransformation2D.h"

#include "platform/mathematics/ZelMathAxis2D.h"

ZelMathTransformation2D::ZelMathTransformation2D(const ZelMathPoint2D& centre, double angle, int)
{
    const double c = std::cos(angle), s = std::sin(angle);
    const ZelMathVector2D toCentre = centre - ZelMathO2D;
    m_matrix = {{c, s}, {-s, c}};
    // This keeps the centre in place: for centre (1, 0) and a quarter turn the matrix gives (0,
    // 1), the translation is (1, -1), and their sum is (1, 0) again.
    m_translation = toCentre - m_matrix * toCentre;
}

ZelMathTransformation2D::ZelMathTransformation2D(const ZelMathAxis2D& from, const ZelMathAxis2D& to)
{
    const auto fromCanonical = [](const ZelMathAxis2D& axis) {
        ZelMathVector2D x, y;
        axis.GetDirections(x, y);
        return ZelMathTransformation2D({x, y}, axis.GetOrigin() - ZelMathO2D);
    };
    ZelMathTransformation2D toCanonical;
    if (fromCanonical(from).GetInverse(toCanonical) == S_OK)
        *this = fromCanonical(to) * toCanonical;
    else
        m_translation = to.GetOrigin() - from.GetOrigin();
}

HRESULT ZelMathTransformation2D::GetInverse(ZelMathTransformation2D& inverse) const
{
    const ZelMathVector2D x = *this * ZelMathVector2D(1, 0), y = *this * ZelMathVector2D(0, 1);
    const double determinant = m_matrix.Determinant();
    // The bound grows with the column lengths, so a mere scaling by 1e-9 still passes (1e-18
    // against 1e-30). Written as a negation, it also rejects null columns and NaN.
    if (!(std::abs(determinant) > 1e-12 * x.Norm() * y.Norm())) return E_FAIL;

    const ZelMath2x2Matrix matrix({y.y / determinant, -x.y / determinant}, {-y.x / determinant, x.x / determinant});
    inverse = {matrix, matrix * (m_translation * -1)};
    return S_OK;
}

ZelMathVector2D operator*(const ZelMathTransformation2D& t, const ZelMathVector2D& v) { return t.m_matrix * v; }

ZelMathPoint2D operator*(const ZelMathTransformation2D& t, const ZelMathPoint2D& p)
{
    const ZelMathVector2D moved = t * (p - ZelMathO2D) + t.m_translation;
    return {moved.x, moved.y};
}

ZelMathAxis2D operator*(const ZelMathTransformation2D& t, const ZelMathAxis2D& axis)
{
    ZelMathVector2D x, y;
    axis.GetDirections(x, y);
    return {t * axis.GetOrigin(), t * x, t * y};
}

ZelMathTransformation2D operator*(const ZelMathTransformation2D& second, const ZelMathTransformation2D& first)
{
    const ZelMath2x2Matrix matrix(second * (first * ZelMathVector2D(1, 0)), second * (first * ZelMathVector2D(0, 1)));
    return {matrix, second * first.m_translation + second.m_translation};
}
