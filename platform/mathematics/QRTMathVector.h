#pragma once

#include "mathematics/QRTMathPoint.h"

#include <limits>

/// The range of squared lengths whose root is exact. Squares of very short and very long vectors lie outside.
template <class T>
constexpr bool QRTIsOrdinarySquare(T squared)
{
    return squared > std::numeric_limits<T>::min() / std::numeric_limits<T>::epsilon() &&
           squared <= std::numeric_limits<T>::max();
}

/// A vector in space. `a * b` is the dot product, `a ^ b` the cross product; `^` binds more loosely than `+` and
/// `==`, so write the brackets. A factor of another type is rounded to float before it multiplies a float vector.
template <class T>
class QRTVector3
{
public:
    T x = 0, y = 0, z = 0;

    constexpr QRTVector3() = default;
    constexpr QRTVector3(T x, T y, T z) : x(x), y(y), z(z) {}
    constexpr explicit QRTVector3(const T* xyz) : x(xyz[0]), y(xyz[1]), z(xyz[2]) {}
    template <class U>
    constexpr explicit QRTVector3(const QRTVector3<U>& twin) : x(T(twin.x)), y(T(twin.y)), z(T(twin.z))
    {}
    /// The vector that leads from the origin to the point.
    template <class U>
    constexpr explicit QRTVector3(const QRTPoint3<U>& point) : x(T(point.x)), y(T(point.y)), z(T(point.z))
    {}

    T* Data() { return reinterpret_cast<T*>(this); }
    const T* Data() const { return reinterpret_cast<const T*>(this); }
    T& operator[](int i) { return Data()[i]; }
    T operator[](int i) const { return Data()[i]; }

    constexpr T SquaredLength() const { return x * x + y * y + z * z; }
    T Length() const
    {
        const T squared = SquaredLength();
        return QRTIsOrdinarySquare(squared) ? std::sqrt(squared) : ExtremeLength();
    }

    /// Makes the length 1. Null and infinite vectors stay as they are.
    void Normalize()
    {
        const T squared = SquaredLength();
        if (squared == 1)
            return;
        if (QRTIsOrdinarySquare(squared))
            *this /= std::sqrt(squared);
        else
            NormalizeExtreme();
    }

    /// 1 where both vectors point the same or the opposite way, within the tolerance `angle`, or where one of them is null or not
    /// finite.
    int IsParallel(const QRTVector3& other) const;

    /// The angle between both, from 0 to π. It is 0 where one of them is null.
    double AngleTo(const QRTVector3& other) const;
    /// The angle that turns this vector into the other one about the axis, above -π and up to π. It is negative where
    /// `axis * (this ^ other)` is below 0.
    double AngleTo(const QRTVector3& other, const QRTVector3& axis) const;

    constexpr bool operator==(const QRTVector3&) const = default;

    constexpr QRTVector3& operator+=(const QRTVector3& other) { return *this = *this + other; }
    constexpr QRTVector3& operator-=(const QRTVector3& other) { return *this = *this - other; }
    constexpr QRTVector3& operator*=(T factor) { return *this = *this * factor; }
    constexpr QRTVector3& operator/=(T divisor) { return *this = *this / divisor; }

    friend constexpr QRTVector3 operator-(const QRTVector3& v) { return {-v.x, -v.y, -v.z}; }
    friend constexpr QRTVector3 operator+(const QRTVector3& a, const QRTVector3& b)
    {
        return {a.x + b.x, a.y + b.y, a.z + b.z};
    }
    friend constexpr QRTVector3 operator-(const QRTVector3& a, const QRTVector3& b)
    {
        return {a.x - b.x, a.y - b.y, a.z - b.z};
    }
    friend constexpr QRTVector3 operator*(const QRTVector3& v, T factor)
    {
        return {v.x * factor, v.y * factor, v.z * factor};
    }
    friend constexpr QRTVector3 operator*(T factor, const QRTVector3& v) { return v * factor; }
    friend constexpr QRTVector3 operator/(const QRTVector3& v, T divisor)
    {
        return {v.x / divisor, v.y / divisor, v.z / divisor};
    }
    friend constexpr T operator*(const QRTVector3& a, const QRTVector3& b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
    friend constexpr QRTVector3 operator^(const QRTVector3& a, const QRTVector3& b)
    {
        return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
    }

private:
    T ExtremeLength() const; // squares vanish or overflow
    void NormalizeExtreme();
};

/// A vector in a plane. `a ^ b` is a number, positive where one turns counter-clockwise from a to b.
template <class T>
class QRTVector2
{
public:
    T x = 0, y = 0;

    constexpr QRTVector2() = default;
    constexpr QRTVector2(T x, T y) : x(x), y(y) {}
    constexpr explicit QRTVector2(const T* xy) : x(xy[0]), y(xy[1]) {}
    template <class U>
    constexpr explicit QRTVector2(const QRTVector2<U>& twin) : x(T(twin.x)), y(T(twin.y))
    {}
    template <class U>
    constexpr explicit QRTVector2(const QRTPoint2<U>& point) : x(T(point.x)), y(T(point.y))
    {}

    T* Data() { return reinterpret_cast<T*>(this); }
    const T* Data() const { return reinterpret_cast<const T*>(this); }
    T& operator[](int i) { return Data()[i]; }
    T operator[](int i) const { return Data()[i]; }

    constexpr T SquaredLength() const { return x * x + y * y; }
    T Length() const
    {
        const T squared = SquaredLength();
        return QRTIsOrdinarySquare(squared) ? std::sqrt(squared) : ExtremeLength();
    }
    void Normalize()
    {
        const T squared = SquaredLength();
        if (squared == 1)
            return;
        if (QRTIsOrdinarySquare(squared))
            *this /= std::sqrt(squared);
        else
            NormalizeExtreme();
    }

    int IsParallel(const QRTVector2& other) const;

    /// The angle from this vector to the other one, above -π and up to π. It is positive where one turns counter-clockwise, and 0
    /// where one of them is null.
    double AngleTo(const QRTVector2& other) const;

    constexpr bool operator==(const QRTVector2&) const = default;

    constexpr QRTVector2& operator+=(const QRTVector2& other) { return *this = *this + other; }
    constexpr QRTVector2& operator-=(const QRTVector2& other) { return *this = *this - other; }
    constexpr QRTVector2& operator*=(T factor) { return *this = *this * factor; }
    constexpr QRTVector2& operator/=(T divisor) { return *this = *this / divisor; }

    friend constexpr QRTVector2 operator-(const QRTVector2& v) { return {-v.x, -v.y}; }
    friend constexpr QRTVector2 operator+(const QRTVector2& a, const QRTVector2& b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr QRTVector2 operator-(const QRTVector2& a, const QRTVector2& b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr QRTVector2 operator*(const QRTVector2& v, T factor) { return {v.x * factor, v.y * factor}; }
    friend constexpr QRTVector2 operator*(T factor, const QRTVector2& v) { return v * factor; }
    friend constexpr QRTVector2 operator/(const QRTVector2& v, T divisor) { return {v.x / divisor, v.y / divisor}; }
    friend constexpr T operator*(const QRTVector2& a, const QRTVector2& b) { return a.x * b.x + a.y * b.y; }
    friend constexpr T operator^(const QRTVector2& a, const QRTVector2& b) { return a.x * b.y - a.y * b.x; }

private:
    T ExtremeLength() const;
    void NormalizeExtreme();
};
