#include "kernel/core/Zel4x4Matrix.h"

#include "platform/mathematics/ZelMathAxis.h"

Zel4x4Matrix::Zel4x4Matrix(const ZelMathAxis& axis)
{
    ZelMathVector u, v, w;
    axis.GetDirections(u, v, w);
    SetComponents(ZelMathVectorf(u), ZelMathVectorf(v), ZelMathVectorf(w), ZelMathPointf(axis.GetOrigin()));
}

Zel4x4Matrix::Zel4x4Matrix(const ZelMathVectorf& u, const ZelMathVectorf& v, const ZelMathVectorf& w,
                           const ZelMathVectorf& t)
{
    SetComponents(u, v, w, {t.x, t.y, t.z});
}

Zel4x4Matrix::Zel4x4Matrix(const float** rows, const ZelMathVectorf& translation)
{
    const auto row = [rows](int i) { return ZelMathVectorf(rows[i][0], rows[i][1], rows[i][2]); };
    SetComponents(row(0), row(1), row(2), {translation.x, translation.y, translation.z});
}

Zel4x4Matrix::Zel4x4Matrix(const ZelMathVectorf& translation) { SetTranslation(translation); }

Zel4x4Matrix::Zel4x4Matrix(const ZelMathVectorf& rotation, const ZelMathPointf& centre)
{
    const float angle = rotation.Norm();
    if (angle > ZelGetDefaultTolerance().small) SetRotation(ZelMathDirectionf(rotation), centre, angle);
}

Zel4x4Matrix::Zel4x4Matrix(const ZelMathVectorf& translation, const ZelMathVectorf& rotation,
                           const ZelMathPointf& centre)
    : Zel4x4Matrix(rotation, centre)
{
    *this *= Zel4x4Matrix(translation);
}

ZelMathPointf Zel4x4Matrix::operator*(const ZelMathPointf& p) const
{
    return {p.x * m[0][0] + p.y * m[1][0] + p.z * m[2][0] + m[3][0],
            p.x * m[0][1] + p.y * m[1][1] + p.z * m[2][1] + m[3][1],
            p.x * m[0][2] + p.y * m[1][2] + p.z * m[2][2] + m[3][2]};
}

ZelMathVectorf Zel4x4Matrix::operator*(const ZelMathVectorf& v) const
{
    return {v.x * m[0][0] + v.y * m[1][0] + v.z * m[2][0], v.x * m[0][1] + v.y * m[1][1] + v.z * m[2][1],
            v.x * m[0][2] + v.y * m[1][2] + v.z * m[2][2]};
}

ZelMathDirectionf Zel4x4Matrix::operator*(const ZelMathDirectionf& direction) const
{
    const ZelMathVectorf& vector = direction;
    return ZelMathDirectionf(*this * vector);
}

Zel4x4Matrix Zel4x4Matrix::operator*(const Zel4x4Matrix& next) const
{
    Zel4x4Matrix product;
    product.SetProduct(*this, next);
    product.ComputeFactors();
    return product;
}

Zel4x4Matrix& Zel4x4Matrix::operator*=(const Zel4x4Matrix& next)
{
    SetProduct(*this, next);
    determinant *= next.determinant;
    scaling *= next.scaling;
    return *this;
}

void Zel4x4Matrix::SetTranslation(const ZelMathVectorf& t, const float) { m[3][0] = t.x, m[3][1] = t.y, m[3][2] = t.z; }

void Zel4x4Matrix::GetTranslation(ZelMathVectorf& translation) const { translation = {m[3][0], m[3][1], m[3][2]}; }

void Zel4x4Matrix::SetRotation(const ZelMathDirectionf& axis, const ZelMathPointf& centre, const float& angle)
{
    // A frame whose third axis is the axis of rotation; the rotation turns about z in there.
    Zel4x4Matrix frame;
    float turn = angle;
    const float r = float(std::sqrt(double(axis.x * axis.x + axis.y * axis.y)));
    if (r < ZelGetDefaultTolerance().small) {
        if (axis.z <= 0) turn = -turn;
    } else {
        frame.SetRow(0, -axis.y / r, axis.x / r, 0, 0);
        frame.SetRow(1, -axis.x * axis.z / r, -axis.y * axis.z / r, r, 0);
        frame.SetRow(2, axis.x, axis.y, axis.z, 0);
    }
    frame.SetRow(3, centre.x, centre.y, centre.z, 1);
    frame.ComputeFactors();

    Zel4x4Matrix rotation;
    const float cosine = float(std::cos(double(turn))), sine = float(std::sin(double(turn)));
    rotation.SetRow(0, cosine, -sine, 0, 0);
    rotation.SetRow(1, sine, cosine, 0, 0);

    Zel4x4Matrix result;
    frame.GetInvertedMatrix(result);
    result.SetProduct(result, rotation);
    SetProduct(result, frame);
    ComputeFactors();
}

void Zel4x4Matrix::GetComponents(ZelMathDirectionf& u, ZelMathDirectionf& v, ZelMathDirectionf& w,
                                 ZelMathPointf& origin) const
{
    u = ZelMathDirectionf::Raw(m[0][0], m[0][1], m[0][2]);
    v = ZelMathDirectionf::Raw(m[1][0], m[1][1], m[1][2]);
    w = ZelMathDirectionf::Raw(m[2][0], m[2][1], m[2][2]);
    origin = {m[3][0], m[3][1], m[3][2]};
}

void Zel4x4Matrix::GetComponents(ZelMathVectorf& u, ZelMathVectorf& v, ZelMathVectorf& w, ZelMathPointf& origin) const
{
    u = {m[0][0], m[0][1], m[0][2]};
    v = {m[1][0], m[1][1], m[1][2]};
    w = {m[2][0], m[2][1], m[2][2]};
    origin = {m[3][0], m[3][1], m[3][2]};
}

void Zel4x4Matrix::SetComponents(const ZelMathVectorf& u, const ZelMathVectorf& v, const ZelMathVectorf& w,
                                 const ZelMathPointf& origin)
{
    SetRow(0, u.x, u.y, u.z, 0);
    SetRow(1, v.x, v.y, v.z, 0);
    SetRow(2, w.x, w.y, w.z, 0);
    SetRow(3, origin.x, origin.y, origin.z, 1);
    ComputeFactors();
}

void Zel4x4Matrix::GetInvertedMatrix(Zel4x4Matrix& inverse) const { Invert(inverse); }

void Zel4x4Matrix::ComputeScaling() { SetScaling(1.0 / 3.0); }

void Zel4x4Matrix::ComputeInverseTransposeThirdColumnNormalized(float* plane) const
{
    // Cofactors of column 2: over the determinant they are row 2 of the inverse.
    const auto minor = [this](int a, int b, int c) {
        const float *x = m[a], *y = m[b], *z = m[c];
        return double(x[0]) * (double(y[1]) * z[3] - double(y[3]) * z[1]) -
               double(x[1]) * (double(y[0]) * z[3] - double(y[3]) * z[0]) +
               double(x[3]) * (double(y[0]) * z[1] - double(y[1]) * z[0]);
    };
    const double cofactors[4] = {minor(1, 2, 3), -minor(0, 2, 3), minor(0, 1, 3), -minor(0, 1, 2)};
    double full = 0;
    for (int j = 0; j < 4; ++j) full += m[j][2] * cofactors[j];

    const double length = std::hypot(cofactors[0], cofactors[1], cofactors[2]);
    const bool usable = full != 0 && length != 0;
    for (int j = 0; j < 4; ++j) plane[j] = usable ? float(cofactors[j] / std::copysign(length, full)) : float(j == 3);
}
