#pragma once

#include "kernel/core/AffineMatrix.h"
#include "platform/mathematics/ZelMathVector.h"

class ZelMathAxis;

// Transformation of the 3D scene. A positive angle turns clockwise seen from the tip of the axis.
class Zel4x4Matrix final : public zel::AffineMatrix {
    ZEL_CLASS(Zel4x4Matrix, ZelBaseUnknown)
    Zel4x4Matrix() = default;
    explicit Zel4x4Matrix(const ZelMathAxis& axis);
    Zel4x4Matrix(const ZelMathVectorf& u, const ZelMathVectorf& v, const ZelMathVectorf& w, const ZelMathVectorf& t);
    Zel4x4Matrix(const float** rows, const ZelMathVectorf& translation); // three rows of three
    explicit Zel4x4Matrix(const ZelMathVectorf& translation);
    Zel4x4Matrix(const ZelMathVectorf& rotation, const ZelMathPointf& centre); // by the vector's length, about it
    Zel4x4Matrix(const ZelMathVectorf& translation, const ZelMathVectorf& rotation, const ZelMathPointf& centre);

    ZelMathPointf operator*(const ZelMathPointf& point) const;
    ZelMathVectorf operator*(const ZelMathVectorf& vector) const;
    ZelMathDirectionf operator*(const ZelMathDirectionf& direction) const; // of unit length again
    Zel4x4Matrix operator*(const Zel4x4Matrix& next) const;                // first this one, then the next
    Zel4x4Matrix& operator*=(const Zel4x4Matrix& next);

    void SetTranslation(const ZelMathVectorf& translation, const float = 0);
    void GetTranslation(ZelMathVectorf& translation) const;
    void SetRotation(const ZelMathDirectionf& axis, const ZelMathPointf& centre, const float& angle);

    // Rows 0 to 3; directions get them as they are, too.
    void GetComponents(ZelMathDirectionf& u, ZelMathDirectionf& v, ZelMathDirectionf& w, ZelMathPointf& origin) const;
    void GetComponents(ZelMathVectorf& u, ZelMathVectorf& v, ZelMathVectorf& w, ZelMathPointf& origin) const;
    void SetComponents(const ZelMathVectorf& u, const ZelMathVectorf& v, const ZelMathVectorf& w,
                       const ZelMathPointf& origin);

    void GetInvertedMatrix(Zel4x4Matrix& inverse) const; // a singular matrix leaves it untouched
    void ComputeScaling() override;
    // Third column of the inverse transpose as a plane with a unit normal; (0, 0, 0, 1) when there is none.
    void ComputeInverseTransposeThirdColumnNormalized(float* plane) const;

private:
    void ComputeFactors()
    {
        ComputeDeterminant();
        ComputeScaling();
    }
};
