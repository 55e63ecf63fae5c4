#pragma once

#include "mathematics/QRTMathVector.h"

#include <type_traits>

/// A vector in space whose length is 1. It can be used wherever a vector can. Constructors make the length 1; a null vector becomes
/// the first axis. If you write x, y and z yourself, the length isn't changed.
template <class T>
class QRTDirection3 : public QRTVector3<T>
{
public:
    constexpr QRTDirection3() : QRTVector3<T>(1, 0, 0) {}
    QRTDirection3(T x, T y, T z) : QRTDirection3(QRTVector3<T>(x, y, z)) {}

    /// The length becomes 1 before the numbers become floats, so that tiny vectors have a direction too.
    template <class U>
    explicit QRTDirection3(const QRTVector3<U>& vector)
    {
        QRTVector3<std::common_type_t<T, U>> unit(vector);
        unit.Normalize();
        const auto squared = unit.SquaredLength();
        *this = squared > 0.5 && squared < 2 ? Stored(T(unit.x), T(unit.y), T(unit.z)) : QRTDirection3();
    }

    /// Takes the components as they are. They may all be 0, to tell that there is no direction.
    static constexpr QRTDirection3 Stored(T x, T y, T z)
    {
        QRTDirection3 direction;
        direction.x = x;
        direction.y = y;
        direction.z = z;
        return direction;
    }

    friend constexpr QRTDirection3 operator-(const QRTDirection3& d) { return Stored(-d.x, -d.y, -d.z); }
};

/// A vector in a plane whose length is 1.
template <class T>
class QRTDirection2 : public QRTVector2<T>
{
public:
    constexpr QRTDirection2() : QRTVector2<T>(1, 0) {}
    QRTDirection2(T x, T y) : QRTDirection2(QRTVector2<T>(x, y)) {}

    template <class U>
    explicit QRTDirection2(const QRTVector2<U>& vector)
    {
        QRTVector2<std::common_type_t<T, U>> unit(vector);
        unit.Normalize();
        const auto squared = unit.SquaredLength();
        *this = squared > 0.5 && squared < 2 ? Stored(T(unit.x), T(unit.y)) : QRTDirection2();
    }

    static constexpr QRTDirection2 Stored(T x, T y)
    {
        QRTDirection2 direction;
        direction.x = x;
        direction.y = y;
        return direction;
    }

    friend constexpr QRTDirection2 operator-(const QRTDirection2& d) { return Stored(-d.x, -d.y); }
};
