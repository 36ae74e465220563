#pragma once

namespace zel {
// A transformation in double precision, so that large coordinates cancel before the GPU sees them. The 16 values are in
// GL's order: points are columns, and the value of row r and column c is at [4 * c + r].
struct OpenGLMatrix {
    double m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    OpenGLMatrix() = default;
    template<class Number> static OpenGLMatrix From(const Number* values)
    {
        OpenGLMatrix matrix;
        for (int i = 0; i < 16; ++i) matrix.m[i] = double(values[i]);
        return matrix;
    }
    // Its translation anew from the eye's place, since a matrix in single precision has it rounded.
    static OpenGLMatrix FromView(const float* toEye, const float* eye)
    {
        OpenGLMatrix view = From(toEye);
        for (int r = 0; r < 3; ++r)
            view.m[12 + r] =
                -(view.m[r] * double(eye[0]) + view.m[4 + r] * double(eye[1]) + view.m[8 + r] * double(eye[2]));
        return view;
    }

    double GetDeterminant() const // below 0: it mirrors
    {
        const double *const x = m, *const y = m + 4, *const z = m + 8;
        return x[0] * (y[1] * z[2] - y[2] * z[1]) + x[1] * (y[2] * z[0] - y[0] * z[2]) +
               x[2] * (y[0] * z[1] - y[1] * z[0]);
    }

    // Of points that stay apart: nothing is divided by the fourth coordinate. Without one it is full of infinities.
    OpenGLMatrix GetInverse() const
    {
        OpenGLMatrix inverse;
        for (int r = 0; r < 3; ++r)
            for (int c = 0; c < 3; ++c) {
                const int p = (r + 1) % 3, q = (r + 2) % 3, s = (c + 1) % 3, t = (c + 2) % 3;
                inverse.m[4 * r + c] = (m[4 * s + p] * m[4 * t + q] - m[4 * t + p] * m[4 * s + q]) / GetDeterminant();
            }
        for (int r = 0; r < 3; ++r)
            inverse.m[12 + r] = -(inverse.m[r] * m[12] + inverse.m[4 + r] * m[13] + inverse.m[8 + r] * m[14]);
        return inverse;
    }

    void CopyTo(float (&values)[16]) const
    {
        for (int i = 0; i < 16; ++i) values[i] = float(m[i]);
    }

    // First the right one is applied.
    friend OpenGLMatrix operator*(const OpenGLMatrix& a, const OpenGLMatrix& b)
    {
        OpenGLMatrix product;
        for (int c = 0; c < 16; c += 4)
            for (int r = 0; r < 4; ++r)
                product.m[c + r] =
                    a.m[r] * b.m[c] + a.m[4 + r] * b.m[c + 1] + a.m[8 + r] * b.m[c + 2] + a.m[12 + r] * b.m[c + 3];
        return product;
    }
};
}
