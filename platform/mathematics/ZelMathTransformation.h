// An affine move in space. A point stands to its right, and in a product the factor on the right is applied first.
#pragma once

#include "platform/framework/ZelResult.h"
#include "platform/mathematics/ZelMathVector.h"

#include <exception>

class ZelMathAxis;
class ZelMathLine;
class ZelMathPlane;

class ZelMathInputError : public std::exception {};

class ZelMathTransformation {
public:
    ZelMathTransformation() = default; // identity
    explicit ZelMathTransformation(const ZelMathVector& translation);
    ZelMathTransformation(const ZelMathLine& axis, double angle); // right-handed rotation
    // Carries the first axis system onto the second. When the first spans no space, only the origins are matched.
    ZelMathTransformation(const ZelMathAxis& from, const ZelMathAxis& to);
    explicit ZelMathTransformation(const ZelMathPlane& mirror);

    void GetCoef(double coef[12]) const;                      // the images of x, y and z, then the translation
    HRESULT GetInverse(ZelMathTransformation& inverse) const; // E_FAIL when singular: inverse is left as it is

    friend ZelMathPoint operator*(const ZelMathTransformation&, const ZelMathPoint&);
    friend ZelMathVector operator*(const ZelMathTransformation&, const ZelMathVector&); // isn't translated
    // Throws ZelMathInputError when the image has a coordinate that isn't finite.
    friend ZelMathAxis operator*(const ZelMathTransformation&, const ZelMathAxis&);
    friend ZelMathPlane operator*(const ZelMathTransformation&, const ZelMathPlane&);
    friend ZelMathTransformation operator*(const ZelMathTransformation& second, const ZelMathTransformation& first);

private:
    ZelMathTransformation(const ZelMathVector& x, const ZelMathVector& y, const ZelMathVector& z,
                          const ZelMathVector& translation)
        : m_x(x), m_y(y), m_z(z), m_translation(translation)
    {
    }

    ZelMathVector m_x{1, 0, 0}, m_y{0, 1, 0}, m_z{0, 0, 1}, m_translation;
};
