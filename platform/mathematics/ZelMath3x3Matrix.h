#pragma once

#include "platform/mathematics/ZelMathVector.h"

class ZelMath3x3Matrix {
public:
    ZelMath3x3Matrix() = default; // all zero
    // Row by row.
    ZelMath3x3Matrix(double a00, double a01, double a02, double a10, double a11, double a12, double a20, double a21,
                     double a22);
    // Right-handed rotation about an axis of any length; the identity about a null one.
    ZelMath3x3Matrix(const ZelMathVector& axis, double angle);

    double& operator()(int row, int column) { return m_rows[row][column]; }
    double operator()(int row, int column) const { return m_rows[row][column]; }

    double InfiniteNorm() const; // largest sum of magnitudes in a row

    // Three orthonormal vectors of a symmetric matrix with their values, ascending. The vectors may form a left-handed
    // frame. A matrix that isn't finite has none: count is then 0 and the vectors are x, y and z.
    void EigenVectors(int& count, double* values, ZelMathVector* vectors) const;

    friend ZelMathVector operator*(const ZelMath3x3Matrix& matrix, const ZelMathVector& v);
    friend ZelMath3x3Matrix operator/(const ZelMath3x3Matrix& matrix, double divisor);

private:
    double m_rows[3][3] = {};
};
