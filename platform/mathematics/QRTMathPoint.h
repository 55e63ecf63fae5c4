/*
 * Gives points their coordinates, access by index, distances and the arithmetic that ties them to
 * vectors. The difference of two points is a vector, and a point moved by a vector is a point
 * again; two points can't be added. Distances go through that difference and leave the length to
 * the vector. The bodies are templates, so they need the complete vector types only when they are
 * used, and the vector header can follow at the end.
 */
#pragma once

#include "mathematics/QRTMathTypes.h"

#include <algorithm>
#include <cmath>

/// A point in space. It holds nothing but its coordinates, so an array of points is also an array of numbers.
template <class T>
class QRTPoint3
{
public:
    T x = 0, y = 0, z = 0;

    constexpr QRTPoint3() = default;
    constexpr QRTPoint3(T x, T y, T z) : x(x), y(y), z(z) {}
    // Reads three numbers, so the pointer must lead to at least that many.
    constexpr explicit QRTPoint3(const T* xyz) : x(xyz[0]), y(xyz[1]), z(xyz[2]) {}
    // Explicit, because going from double to float loses digits.
    template <class U>
    constexpr explicit QRTPoint3(const QRTPoint3<U>& twin) : x(T(twin.x)), y(T(twin.y)), z(T(twin.z))
    {}

    // Treats the object as an array, so x, y and z must stay its only members, in this order and
    // of one type. A virtual function or another member in front would shift every index.
    T* Data() { return reinterpret_cast<T*>(this); }
    const T* Data() const { return reinterpret_cast<const T*>(this); }
    // The index isn't checked: 0 is x, 1 is y and 2 is z.
    T& operator[](int i) { return Data()[i]; }
    T operator[](int i) const { return Data()[i]; }

    T DistanceTo(const QRTPoint3& other) const { return (*this - other).Length(); }
    // Enough to compare distances with each other, as the order is the same without the root.
    T SquaredDistanceTo(const QRTPoint3& other) const { return (*this - other).SquaredLength(); }

    /// The point whose coordinates are the smaller ones of both points. GetMaximum takes the larger ones.
    static constexpr QRTPoint3 GetMinimum(const QRTPoint3& a, const QRTPoint3& b)
    {
        // Taken for each coordinate on its own, so the result may be neither point: (1, 5, 0) and
        // (3, 2, 0) give (1, 2, 0). Where either number is NaN, that of `a` is taken, here and in
        // the maximum.
        return {std::min(a.x, b.x), std::min(a.y, b.y), std::min(a.z, b.z)};
    }
    static constexpr QRTPoint3 GetMaximum(const QRTPoint3& a, const QRTPoint3& b)
    {
        return {std::max(a.x, b.x), std::max(a.y, b.y), std::max(a.z, b.z)};
    }

    // Compares exactly, without a tolerance; a point with a NaN doesn't even equal itself.
    constexpr bool operator==(const QRTPoint3&) const = default;

    constexpr QRTPoint3& operator+=(const QRTVector3<T>& v) { return *this = *this + v; }
    constexpr QRTPoint3& operator-=(const QRTVector3<T>& v) { return *this = *this - v; }

    friend constexpr QRTVector3<T> operator-(const QRTPoint3& a, const QRTPoint3& b)
    {
        return {a.x - b.x, a.y - b.y, a.z - b.z};
    }
    friend constexpr QRTPoint3 operator+(const QRTPoint3& p, const QRTVector3<T>& v)
    {
        return {p.x + v.x, p.y + v.y, p.z + v.z};
    }
    friend constexpr QRTPoint3 operator-(const QRTPoint3& p, const QRTVector3<T>& v)
    {
        return {p.x - v.x, p.y - v.y, p.z - v.z};
    }
};

/// A point in a plane.
template <class T>
class QRTPoint2
{
public:
    T x = 0, y = 0;

    constexpr QRTPoint2() = default;
    constexpr QRTPoint2(T x, T y) : x(x), y(y) {}
    constexpr explicit QRTPoint2(const T* xy) : x(xy[0]), y(xy[1]) {}
    template <class U>
    constexpr explicit QRTPoint2(const QRTPoint2<U>& twin) : x(T(twin.x)), y(T(twin.y))
    {}

    // Depends on the layout as in space: x and y must remain the only members, in this order.
    T* Data() { return reinterpret_cast<T*>(this); }
    const T* Data() const { return reinterpret_cast<const T*>(this); }
    T& operator[](int i) { return Data()[i]; }
    // A constant point answers a copy of the number, so it can't be changed through the index.
    T operator[](int i) const { return Data()[i]; }

    T DistanceTo(const QRTPoint2& other) const { return (*this - other).Length(); }
    T SquaredDistanceTo(const QRTPoint2& other) const { return (*this - other).SquaredLength(); }

    static constexpr QRTPoint2 GetMinimum(const QRTPoint2& a, const QRTPoint2& b)
    {
        return {std::min(a.x, b.x), std::min(a.y, b.y)};
    }
    static constexpr QRTPoint2 GetMaximum(const QRTPoint2& a, const QRTPoint2& b)
    {
        return {std::max(a.x, b.x), std::max(a.y, b.y)};
    }

    // Exact here too: points that were computed in different ways may differ in their last digits.
    constexpr bool operator==(const QRTPoint2&) const = default;

    constexpr QRTPoint2& operator+=(const QRTVector2<T>& v) { return *this = *this + v; }
    constexpr QRTPoint2& operator-=(const QRTVector2<T>& v) { return *this = *this - v; }

    friend constexpr QRTVector2<T> operator-(const QRTPoint2& a, const QRTPoint2& b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr QRTPoint2 operator+(const QRTPoint2& p, const QRTVector2<T>& v) { return {p.x + v.x, p.y + v.y}; }
    friend constexpr QRTPoint2 operator-(const QRTPoint2& p, const QRTVector2<T>& v) { return {p.x - v.x, p.y - v.y}; }
};

// Whoever includes points gets vectors as well.
#include "mathematics/QRTMathVector.h"
