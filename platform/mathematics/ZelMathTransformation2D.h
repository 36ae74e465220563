// An affine move in a plane. In a product the factor on the right is applied first.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMath2x2Matrix.h"

class ZelMathAxis2D;

class ZelMathTransformation2D {
public:
    ZelMathTransformation2D() = default; // identity
    explicit ZelMathTransformation2D(const ZelMathVector2D& translation) : m_translation(translation) {}
    ZelMathTransformation2D(const ZelMath2x2Matrix& matrix, const ZelMathVector2D& translation)
        : m_matrix(matrix), m_translation(translation)
    {
    }
    // Rotation, from x towards y for a positive angle. It is the only kind, whatever number callers give it.
    ZelMathTransformation2D(const ZelMathPoint2D& centre, double angle, int kind = 2);
    // Carries the first axis system onto the second. When the first spans no plane, only the origins are matched.
    ZelMathTransformation2D(const ZelMathAxis2D& from, const ZelMathAxis2D& to);

    const ZelMath2x2Matrix& GetMatrix() const { return m_matrix; }
    const ZelMathVector2D& GetTranslation() const { return m_translation; }
    HRESULT GetInverse(ZelMathTransformation2D& inverse) const; // E_FAIL when singular: inverse is left as it is

    friend ZelMathPoint2D operator*(const ZelMathTransformation2D&, const ZelMathPoint2D&);
    friend ZelMathVector2D operator*(const ZelMathTransformation2D&, const ZelMathVector2D&); // isn't translated
    friend ZelMathAxis2D operator*(const ZelMathTransformation2D&, const ZelMathAxis2D&);
    friend ZelMathTransformation2D operator*(const ZelMathTransformation2D& second,
                                             const ZelMathTransformation2D& first);

private:
    ZelMath2x2Matrix m_matrix{{1, 0}, {0, 1}};
    ZelMathVector2D m_translation;
};
