/*
 * Builds affine moves and applies them to points, vectors, frames and planes. A move is kept as
 * the images of x, y and z, the columns of its matrix, and a translation. The constructors rely on
 * the members starting as the identity: they send those three vectors through a rotation or
 * reflection to get the columns. Vectors skip the translation and points add it, and the products
 * for frames, planes and other moves are put together from these two.
 */
#include "platform/mathematics/ZelMathTransformation.h"

#include "platform/mathematics/ZelMath3x3Matrix.h"
#include "platform/mathematics/ZelMathAxis.h"
#include "platform/mathematics/ZelMathLine.h"
#include "platform/mathematics/ZelMathPlane.h"

#include <algorithm>

ZelMathTransformation::ZelMathTransformation(const ZelMathVector& translation) : m_translation(translation) {}

ZelMathTransformation::ZelMathTransformation(const ZelMathLine& axis, double angle)
{
    const ZelMath3x3Matrix rotation(axis.GetDirection(), angle);
    // The translation centre - rotation * centre holds the axis still. A quarter turn about z
    // through (1, 0, 0) gives (1, -1, 0), which is where the origin lands.
    const ZelMathVector centre(axis.GetOrigin());
    *this = {rotation * m_x, rotation * m_y, rotation * m_z, centre - rotation * centre};
}

ZelMathTransformation::ZelMathTransformation(const ZelMathAxis& from, const ZelMathAxis& to)
{
    const auto fromCanonical = [](const ZelMathAxis& axis) {
        ZelMathVector x, y, z;
        axis.GetDirections(x, y, z);
        return ZelMathTransformation(x, y, z, ZelMathVector(axis.GetOrigin()));
    };
    ZelMathTransformation toCanonical;
    // Undoes the first frame, then applies the second. If the first can't be undone, the columns
    // are still the identity and a pure shift remains.
    if (fromCanonical(from).GetInverse(toCanonical) == S_OK)
        *this = fromCanonical(to) * toCanonical;
    else
        m_translation = to.GetOrigin() - from.GetOrigin();
}

ZelMathTransformation::ZelMathTransformation(const ZelMathPlane& mirror)
{
    const ZelMathVector n = mirror.GetNormal();
    // Takes away twice the part along n, which must be a unit vector. For the plane z = 3 the
    // translation is 6 along z, so z = 5 goes to -5 + 6 = 1.
    const auto reflect = [&](const ZelMathVector& v) { return v - 2 * (v * n) * n; };
    *this = {reflect(m_x), reflect(m_y), reflect(m_z), 2 * (n * mirror.GetOrigin()) * n};
}

void ZelMathTransformation::GetCoef(double coef[12]) const
{
    // copy_n returns the end of what it wrote, which moves coef on by three for each column.
    for (const ZelMathVector* column : {&m_x, &m_y, &m_z, &m_translation}) coef = std::copy_n(column->Data(), 3, coef);
}

HRESULT ZelMathTransformation::GetInverse(ZelMathTransformation& inverse) const
{
    // Judged against the lengths: a small scale can be undone, a flattened space can't.
    const double determinant = m_x * (m_y ^ m_z);
    // A uniform scale of 1e-5 has determinant 1e-15, but so has the product of the lengths, and it
    // passes. A NaN fails.
    if (!(std::abs(determinant) > 1e-12 * m_x.Norm() * m_y.Norm() * m_z.Norm())) return E_FAIL;

    const ZelMathVector rowX = (m_y ^ m_z) / determinant, rowY = (m_z ^ m_x) / determinant,
                        rowZ = (m_x ^ m_y) / determinant, back = -m_translation;
    // The cross products are rows of the inverse, so they are transposed into columns here. The
    // result is built whole before it is assigned, so inverse may be this very object.
    inverse = {{rowX.x, rowY.x, rowZ.x},
               {rowX.y, rowY.y, rowZ.y},
               {rowX.z, rowY.z, rowZ.z},
               {rowX * back, rowY * back, rowZ * back}};
    return S_OK;
}

ZelMathVector operator*(const ZelMathTransformation& t, const ZelMathVector& v)
{
    return t.m_x * v.x + t.m_y * v.y + t.m_z * v.z;
}

ZelMathPoint operator*(const ZelMathTransformation& t, const ZelMathPoint& p)
{
    const ZelMathVector moved = t * ZelMathVector(p) + t.m_translation;
    return {moved.x, moved.y, moved.z};
}

ZelMathAxis operator*(const ZelMathTransformation& t, const ZelMathAxis& axis)
{
    ZelMathVector x, y, z;
    axis.GetDirections(x, y, z);
    const ZelMathAxis moved(t * axis.GetOrigin(), t * x, t * y, t * z);

    // Tested on the images, since finite input can still overflow in the products.
    moved.GetDirections(x, y, z);
    for (const ZelMathVector& v : {x, y, z, ZelMathVector(moved.GetOrigin())})
        if (!std::isfinite(v.x) || !std::isfinite(v.y) || !std::isfinite(v.z)) throw ZelMathInputError();
    return moved;
}

ZelMathPlane operator*(const ZelMathTransformation& t, const ZelMathPlane& plane)
{
    // Building the normal anew keeps it right under uneven scales.
    ZelMathDirection first, second;
    plane.GetDirections(first, second);
    // The constructor makes the images unit vectors again; if the move lays them on one line, it
    // keeps the longer and picks a new partner.
    return {t * plane.GetOrigin(), t * first, t * second};
}

ZelMathTransformation operator*(const ZelMathTransformation& second, const ZelMathTransformation& first)
{
    // The first translation goes through second as a vector, so that second's own translation is
    // added just once.
    return {second * first.m_x, second * first.m_y, second * first.m_z,
            second * first.m_translation + second.m_translation};
}
