#pragma once

#include "kernel/core/AffineMatrix.h"
#include "platform/mathematics/ZelMathVector2D.h"

class ZelMathAxis2D;

// Transformation of the 2D scene, stored like its 3D sister: rows 0 and 1 are the images of x and y, row 3 the
// origin's.
class Zel3x3Matrix final : public zel::AffineMatrix {
public:
    Zel3x3Matrix() = default;
    explicit Zel3x3Matrix(const ZelMathAxis2D& axis);
    Zel3x3Matrix(const ZelMathVector2Df& u, const ZelMathVector2Df& v, const ZelMathPoint2Df& origin);
    Zel3x3Matrix(const float (*rows)[2], const ZelMathPoint2Df& origin); // two rows of two
    explicit Zel3x3Matrix(const ZelMathVector2Df& translation);

    ZelMathPoint2Df operator*(const ZelMathPoint2Df& point) const;
    ZelMathVector2Df operator*(const ZelMathVector2Df& vector) const;
    ZelMathDirection2Df operator*(const ZelMathDirection2Df& direction) const; // of unit length again
    Zel3x3Matrix operator*(const Zel3x3Matrix& next) const;
    Zel3x3Matrix& operator*=(const Zel3x3Matrix& next);

    void SetTranslation(const ZelMathVector2Df& translation);
    ZelMathVector2Df GetTranslation() const { return {m[3][0], m[3][1]}; }
    void GetTranslation(ZelMathVector2Df& translation) const { translation = GetTranslation(); }
    void GetComponents(ZelMathVector2Df& u, ZelMathVector2Df& v, ZelMathPoint2Df& origin) const;
    void SetComponents(const ZelMathVector2Df& u, const ZelMathVector2Df& v, const ZelMathPoint2Df& origin);

    void GetInvertedMatrix(Zel3x3Matrix& inverse) const; // a singular matrix leaves it untouched
    Zel3x3Matrix GetInvertedMatrix() const;              // the identity for a singular matrix
    void ComputeScaling() override;
};
