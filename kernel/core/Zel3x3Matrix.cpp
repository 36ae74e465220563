#include "kernel/core/Zel3x3Matrix.h"

#include "platform/mathematics/ZelMathAxis2D.h"

Zel3x3Matrix::Zel3x3Matrix(const ZelMathAxis2D& axis)
{
    ZelMathVector2D u, v;
    axis.GetDirections(u, v);
    const ZelMathPoint2Df origin(axis.GetOrigin());
    SetComponents({float(u.x), float(u.y)}, {float(v.x), float(v.y)}, origin);
}

Zel3x3Matrix::Zel3x3Matrix(const ZelMathVector2Df& u, const ZelMathVector2Df& v, const ZelMathPoint2Df& origin)
{
    SetComponents(u, v, origin);
}

Zel3x3Matrix::Zel3x3Matrix(const float (*rows)[2], const ZelMathPoint2Df& origin)
{
    SetComponents({rows[0][0], rows[0][1]}, {rows[1][0], rows[1][1]}, origin);
}

Zel3x3Matrix::Zel3x3Matrix(const ZelMathVector2Df& translation) { SetTranslation(translation); }

ZelMathPoint2Df Zel3x3Matrix::operator*(const ZelMathPoint2Df& p) const
{
    return {p.x * m[0][0] + p.y * m[1][0] + m[3][0], p.x * m[0][1] + p.y * m[1][1] + m[3][1]};
}

ZelMathVector2Df Zel3x3Matrix::operator*(const ZelMathVector2Df& v) const
{
    return {v.x * m[0][0] + v.y * m[1][0], v.x * m[0][1] + v.y * m[1][1]};
}

ZelMathDirection2Df Zel3x3Matrix::operator*(const ZelMathDirection2Df& direction) const
{
    const ZelMathVector2Df& vector = direction;
    const ZelMathVector2Df image = *this * vector;
    return {image.x, image.y};
}

Zel3x3Matrix Zel3x3Matrix::operator*(const Zel3x3Matrix& next) const
{
    Zel3x3Matrix product;
    product.SetProduct(*this, next);
    product.ComputeDeterminant();
    product.ComputeScaling();
    return product;
}

Zel3x3Matrix& Zel3x3Matrix::operator*=(const Zel3x3Matrix& next)
{
    SetProduct(*this, next);
    determinant *= next.determinant;
    scaling *= next.scaling;
    return *this;
}

void Zel3x3Matrix::SetTranslation(const ZelMathVector2Df& t) { m[3][0] = t.x, m[3][1] = t.y, m[3][2] = 0; }

void Zel3x3Matrix::GetComponents(ZelMathVector2Df& u, ZelMathVector2Df& v, ZelMathPoint2Df& origin) const
{
    u = {m[0][0], m[0][1]};
    v = {m[1][0], m[1][1]};
    origin = {m[3][0], m[3][1]};
}

void Zel3x3Matrix::SetComponents(const ZelMathVector2Df& u, const ZelMathVector2Df& v, const ZelMathPoint2Df& origin)
{
    SetRow(0, u.x, u.y, 0, 0); // row 2 stays as it is
    SetRow(1, v.x, v.y, 0, 0);
    SetRow(3, origin.x, origin.y, 0, 1);
    ComputeDeterminant();
    ComputeScaling();
}

void Zel3x3Matrix::GetInvertedMatrix(Zel3x3Matrix& inverse) const { Invert(inverse); }

Zel3x3Matrix Zel3x3Matrix::GetInvertedMatrix() const
{
    Zel3x3Matrix inverse;
    Invert(inverse);
    return inverse;
}

void Zel3x3Matrix::ComputeScaling() { SetScaling(0.5); }
