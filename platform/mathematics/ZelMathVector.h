// Vectors, directions and points in space. Names ending in f hold floats; a float widens to double by itself, the
// other way needs a written conversion. Operators work in their own precision, one rounding for each step.
#pragma once

#include "platform/mathematics/ZelMathTolerance.h"

#include <cmath>
#include <limits>
#include <type_traits>

template<class T> class ZelMathPoint3;

template<class T> class ZelMathVector3 {
public:
    T x = 0, y = 0, z = 0;

    constexpr ZelMathVector3() = default;
    constexpr ZelMathVector3(T x, T y, T z) : x(x), y(y), z(z) {}
    constexpr ZelMathVector3(const ZelMathPoint3<T>& from, const ZelMathPoint3<T>& to)
        : x(to.x - from.x), y(to.y - from.y), z(to.z - from.z)
    {
    }
    explicit constexpr ZelMathVector3(const ZelMathPoint3<T>& position) : x(position.x), y(position.y), z(position.z) {}
    template<class U> explicit(sizeof(U) > sizeof(T)) constexpr ZelMathVector3(const ZelMathVector3<U>& v)
        : x(T(v.x)), y(T(v.y)), z(T(v.z))
    {
    }

    const T* Data() const { return &x; }
    T* Data() { return &x; }

    T Norm() const { return std::sqrt(SquareNorm()); }
    constexpr T SquareNorm() const { return *this * *this; }

    // A vector without a usable length becomes (1, 0, 0); normalising again changes no bit.
    void Normalize();

    // 0 to pi; 0 for a null vector.
    T AngleTo(const ZelMathVector3& other) const;
    // In (-pi, pi], right-handed about the reference.
    T AngleTo(const ZelMathVector3& other, const ZelMathVector3& reference) const;
    // Either sense counts, and a null vector is parallel to everything.
    int IsParallel(const ZelMathVector3& other) const;

    constexpr ZelMathVector3& operator+=(const ZelMathVector3& v) { return *this = *this + v; }

    friend constexpr ZelMathVector3 operator+(const ZelMathVector3& a, const ZelMathVector3& b)
    {
        return {a.x + b.x, a.y + b.y, a.z + b.z};
    }
    friend constexpr ZelMathVector3 operator-(const ZelMathVector3& a, const ZelMathVector3& b)
    {
        return {a.x - b.x, a.y - b.y, a.z - b.z};
    }
    friend constexpr ZelMathVector3 operator-(const ZelMathVector3& v) { return {-v.x, -v.y, -v.z}; }
    friend constexpr ZelMathVector3 operator*(const ZelMathVector3& v, T k) { return {v.x * k, v.y * k, v.z * k}; }
    friend constexpr ZelMathVector3 operator*(T k, const ZelMathVector3& v) { return v * k; }
    friend constexpr ZelMathVector3 operator/(const ZelMathVector3& v, T k) { return {v.x / k, v.y / k, v.z / k}; }

    // Dot product.
    friend constexpr T operator*(const ZelMathVector3& a, const ZelMathVector3& b)
    {
        return a.x * b.x + a.y * b.y + a.z * b.z;
    }
    // Cross product. It binds looser than + and *: always write it in brackets.
    friend constexpr ZelMathVector3 operator^(const ZelMathVector3& a, const ZelMathVector3& b)
    {
        return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
    }
    friend constexpr bool operator==(const ZelMathVector3&, const ZelMathVector3&) = default;
};

// A vector of unit length, for as long as nobody writes into its components.
template<class T> class ZelMathDirection3 : public ZelMathVector3<T> {
public:
    constexpr ZelMathDirection3() : ZelMathVector3<T>(1, 0, 0) {}
    ZelMathDirection3(T x, T y, T z) : ZelMathVector3<T>(x, y, z) { this->Normalize(); }
    explicit ZelMathDirection3(const ZelMathVector3<T>& v) : ZelMathVector3<T>(v) { this->Normalize(); }
    template<class U> explicit(sizeof(U) > sizeof(T)) ZelMathDirection3(const ZelMathDirection3<U>& d)
        : ZelMathVector3<T>(d)
    {
        if constexpr (sizeof(T) > sizeof(U)) this->Normalize();
    }

    // The three numbers as given, also (0, 0, 0).
    static constexpr ZelMathDirection3 Raw(T x, T y, T z)
    {
        ZelMathDirection3 direction;
        direction.x = x;
        direction.y = y;
        direction.z = z;
        return direction;
    }
    friend constexpr ZelMathDirection3 operator-(const ZelMathDirection3& d) { return Raw(-d.x, -d.y, -d.z); }
};

template<class T> class ZelMathPoint3 {
public:
    T x = 0, y = 0, z = 0;

    constexpr ZelMathPoint3() = default;
    constexpr ZelMathPoint3(T x, T y, T z) : x(x), y(y), z(z) {}
    template<class U> explicit(sizeof(U) > sizeof(T)) constexpr ZelMathPoint3(const ZelMathPoint3<U>& p)
        : x(T(p.x)), y(T(p.y)), z(T(p.z))
    {
    }

    const T* Data() const { return &x; }
    T* Data() { return &x; }

    T DistanceTo(const ZelMathPoint3& other) const { return (*this - other).Norm(); }
    constexpr T SquareDistanceTo(const ZelMathPoint3& other) const { return (*this - other).SquareNorm(); }

    constexpr ZelMathPoint3& operator+=(const ZelMathVector3<T>& v) { return *this = *this + v; }

    friend constexpr ZelMathVector3<T> operator-(const ZelMathPoint3& a, const ZelMathPoint3& b) { return {b, a}; }
    friend constexpr ZelMathPoint3 operator+(const ZelMathPoint3& p, const ZelMathVector3<T>& v)
    {
        return {p.x + v.x, p.y + v.y, p.z + v.z};
    }
    friend constexpr ZelMathPoint3 operator-(const ZelMathPoint3& p, const ZelMathVector3<T>& v)
    {
        return {p.x - v.x, p.y - v.y, p.z - v.z};
    }

    // Sums and multiples make weighted means: 0.5f * (a + b).
    friend constexpr ZelMathPoint3 operator+(const ZelMathPoint3& a, const ZelMathPoint3& b)
    {
        return {a.x + b.x, a.y + b.y, a.z + b.z};
    }
    friend constexpr ZelMathPoint3 operator*(T k, const ZelMathPoint3& p) { return {k * p.x, k * p.y, k * p.z}; }

    // The constant of the plane through a point.
    friend constexpr T operator*(const ZelMathVector3<T>& normal, const ZelMathPoint3& p)
    {
        return normal.x * p.x + normal.y * p.y + normal.z * p.z;
    }
    friend constexpr bool operator==(const ZelMathPoint3&, const ZelMathPoint3&) = default;
};

using ZelMathPointf = ZelMathPoint3<float>;
using ZelMathPoint = ZelMathPoint3<double>;
using ZelMathVectorf = ZelMathVector3<float>;
using ZelMathVector = ZelMathVector3<double>;
using ZelMathDirectionf = ZelMathDirection3<float>;
using ZelMathDirection = ZelMathDirection3<double>;

inline constexpr ZelMathPointf ZelMathOf;
inline constexpr ZelMathVector ZelMathI{1, 0, 0}, ZelMathJ{0, 1, 0};

// Arrays of numbers are read as points and the other way round.
template<class V, class T> inline constexpr bool
    ZelIsThreeNumbers = sizeof(V) == 3 * sizeof(T) && std::is_standard_layout_v<V>&& std::is_trivially_copyable_v<V>;
static_assert(ZelIsThreeNumbers<ZelMathPointf, float> && ZelIsThreeNumbers<ZelMathPoint, double>);
static_assert(ZelIsThreeNumbers<ZelMathVectorf, float> && ZelIsThreeNumbers<ZelMathVector, double>);
static_assert(ZelIsThreeNumbers<ZelMathDirectionf, float> && ZelIsThreeNumbers<ZelMathDirection, double>);

template<class T> void ZelMathVector3<T>::Normalize()
{
    const double square = ZelMathVector3<double>(*this).SquareNorm();
    if (!std::isnormal(square)) {
        *this = {1, 0, 0};
        return;
    }
    // The band keeps a unit vector as it is: lights and views are compared exactly.
    if (std::abs(square - 1) <= 4 * double(std::numeric_limits<T>::epsilon())) return;
    const double norm = std::sqrt(square);
    *this = {T(x / norm), T(y / norm), T(z / norm)};
}

template<class T> T ZelMathVector3<T>::AngleTo(const ZelMathVector3& other) const
{
    if (*this == ZelMathVector3() || other == ZelMathVector3()) return 0;
    const ZelMathVector3<double> a(*this), b(other);
    return T(std::atan2((a ^ b).Norm(), a * b));
}

template<class T> T ZelMathVector3<T>::AngleTo(const ZelMathVector3& other, const ZelMathVector3& reference) const
{
    const T angle = AngleTo(other);
    const ZelMathVector3<double> a(*this), b(other);
    const bool turnsBack = (a ^ b) * ZelMathVector3<double>(reference) < 0;
    return turnsBack && angle < T(ZelPI) ? -angle : angle;
}

template<class T> int ZelMathVector3<T>::IsParallel(const ZelMathVector3& other) const
{
    const ZelMathVector3<double> a(*this), b(other);
    return (a ^ b).Norm() <= ZelEpsilon * a.Norm() * b.Norm();
}
