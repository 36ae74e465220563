/*
 * Turns vectors about an axis, measures a matrix and splits a symmetric one into its principal
 * directions. The rotation constructor starts from the identity and overwrites it only once the
 * axis has proved usable. Elements are held by rows, and the map handed to Eigen has to state that
 * order.
 */
#include "platform/mathematics/ZelMath3x3Matrix.h"

#include <Eigen/Eigenvalues>

#include <algorithm>

ZelMath3x3Matrix::ZelMath3x3Matrix(double a00, double a01, double a02, double a10, double a11, double a12, double a20,
                                   double a21, double a22)
    : m_rows{{a00, a01, a02}, {a10, a11, a12}, {a20, a21, a22}}
{
}

ZelMath3x3Matrix::ZelMath3x3Matrix(const ZelMathVector& axis, double angle)
    : ZelMath3x3Matrix(1, 0, 0, 0, 1, 0, 0, 0, 1)
{
    const ZelMathDirection d(axis);
    // A null axis, or one with a NaN, fails this test and leaves the identity.
    if (!(d * axis > 0)) return;

    // A quarter turn about z has c = 0, s = 1, k = 1 and gives the rows (0, -1, 0), (1, 0, 0), (0,
    // 0, 1), which take x to y.
    const double c = std::cos(angle), s = std::sin(angle), k = 1 - c;
    *this = {k * d.x * d.x + c,       k * d.x * d.y - s * d.z, k * d.x * d.z + s * d.y,
             k * d.y * d.x + s * d.z, k * d.y * d.y + c,       k * d.y * d.z - s * d.x,
             k * d.z * d.x - s * d.y, k * d.z * d.y + s * d.x, k * d.z * d.z + c};
}

double ZelMath3x3Matrix::InfiniteNorm() const
{
    double norm = 0;
    for (const auto& row : m_rows) norm = std::max(norm, std::abs(row[0]) + std::abs(row[1]) + std::abs(row[2]));
    return norm;
}

void ZelMath3x3Matrix::EigenVectors(int& count, double* values, ZelMathVector* vectors) const
{
    count = 0;
    // Set first, so that both early returns below leave the outputs defined.
    for (int i = 0; i < 3; ++i) {
        values[i] = 0;
        vectors[i] = {double(i == 0), double(i == 1), double(i == 2)};
    }
    const Eigen::Map<const Eigen::Matrix<double, 3, 3, Eigen::RowMajor>> matrix(m_rows[0]);
    if (!matrix.allFinite()) return;

    // The solver reads the lower triangle alone; what stands above the diagonal has no effect.
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver(matrix);
    if (solver.info() != Eigen::Success) return;
    count = 3;
    for (int i = 0; i < 3; ++i) {
        const auto vector = solver.eigenvectors().col(i);
        values[i] = solver.eigenvalues()[i];
        vectors[i] = {vector[0], vector[1], vector[2]};
    }
}

ZelMathVector operator*(const ZelMath3x3Matrix& matrix, const ZelMathVector& v)
{
    const auto product = [&](const double* row) { return row[0] * v.x + row[1] * v.y + row[2] * v.z; };
    return {product(matrix.m_rows[0]), product(matrix.m_rows[1]), product(matrix.m_rows[2])};
}

ZelMath3x3Matrix operator/(const ZelMath3x3Matrix& matrix, double divisor)
{
    ZelMath3x3Matrix result = matrix;
    for (auto& row : result.m_rows)
        for (double& element : row) element /= divisor;
    return result;
}
