// Vectors, directions and points in a plane.
#pragma once

#include "platform/mathematics/ZelMathVector.h"

template<class T> class ZelMathVector2 {
public:
    T x = 0, y = 0;

    constexpr ZelMathVector2() = default;
    constexpr ZelMathVector2(T x, T y) : x(x), y(y) {}

    const T* Data() const { return &x; }
    T Norm() const { return std::sqrt(*this * *this); }

    // In (-pi, pi], from x towards y; 0 for a null vector.
    T AngleTo(const ZelMathVector2& other) const
    {
        // The vectors are laid into space at z = 0 and the sign is taken about +z: from (1, 0) to
        // (0, -1) the cross product has z = -1, which gives -pi/2.
        return ZelMathVector3<T>(x, y, 0).AngleTo({other.x, other.y, 0}, {0, 0, 1});
    }

    friend constexpr ZelMathVector2 operator+(const ZelMathVector2& a, const ZelMathVector2& b)
    {
        return {a.x + b.x, a.y + b.y};
    }
    friend constexpr ZelMathVector2 operator-(const ZelMathVector2& a, const ZelMathVector2& b)
    {
        return {a.x - b.x, a.y - b.y};
    }
    friend constexpr ZelMathVector2 operator*(const ZelMathVector2& v, T k) { return {v.x * k, v.y * k}; }
    friend constexpr T operator*(const ZelMathVector2& a, const ZelMathVector2& b) { return a.x * b.x + a.y * b.y; }
};

// The constructor with two numbers gives unit length, but x and y can be written to afterwards,
// and Raw takes what it gets. Sums and multiples come back as plain vectors, since their length
// need not be 1.
template<class T> class ZelMathDirection2 : public ZelMathVector2<T> {
public:
    constexpr ZelMathDirection2() : ZelMathVector2<T>(1, 0) {}
    ZelMathDirection2(T x, T y)
    {
        // Normalize in space does the work: (3, 4) becomes (0.6, 0.8), (0, 0) becomes (1, 0), and
        // a vector whose length is 1 within rounding keeps its bits.
        const ZelMathDirection3<T> unit(x, y, 0);
        this->x = unit.x;
        this->y = unit.y;
    }
    // The two numbers as given.
    static constexpr ZelMathDirection2 Raw(T x, T y)
    {
        // Starts from the default constructor, since the one with two numbers would normalise
        // them.
        ZelMathDirection2 direction;
        direction.x = x;
        direction.y = y;
        return direction;
    }
};

template<class T> class ZelMathPoint2 {
public:
    T x = 0, y = 0;

    constexpr ZelMathPoint2() = default;
    constexpr ZelMathPoint2(T x, T y) : x(x), y(y) {}
    template<class U> explicit(sizeof(U) > sizeof(T)) constexpr ZelMathPoint2(const ZelMathPoint2<U>& p)
        : x(T(p.x)), y(T(p.y))
    {
    }

    const T* Data() const { return &x; }
    T* Data() { return &x; }

    friend constexpr ZelMathVector2<T> operator-(const ZelMathPoint2& a, const ZelMathPoint2& b)
    {
        return {a.x - b.x, a.y - b.y};
    }
    friend constexpr bool operator==(const ZelMathPoint2&, const ZelMathPoint2&) = default;
};

using ZelMathPoint2Df = ZelMathPoint2<float>;
using ZelMathPoint2D = ZelMathPoint2<double>;
using ZelMathVector2Df = ZelMathVector2<float>;
using ZelMathVector2D = ZelMathVector2<double>;
using ZelMathDirection2Df = ZelMathDirection2<float>;
using ZelMathDirection2D = ZelMathDirection2<double>;

inline constexpr ZelMathPoint2D ZelMathO2D;
inline constexpr ZelMathVector2D ZelMathI2D{1, 0};

// Data hands out the address of x for two numbers in a row, so y has to follow without padding.
static_assert(sizeof(ZelMathPoint2Df) == 8 && sizeof(ZelMathPoint2D) == 16);
