#pragma once

#include "mathematics/QRTMathVector.h"

#include <type_traits>

/// A unit vector in space. Every vector operation takes it, and the results are vectors.
/// Constructors normalise: a triple of squared length 1 is kept bit for bit, a null or non-finite one becomes the first
/// axis. Copying and writing x, y, z normalise nothing.
template <class T>
class QRTDirection3 : public QRTVector3<T>
{
public:
    constexpr QRTDirection3() : QRTVector3<T>(1, 0, 0) {}
    QRTDirection3(T x, T y, T z) : QRTDirection3(QRTVector3<T>(x, y, z)) {}

    /// Normalises before it rounds, so that a tiny double vector has a float direction too.
    template <class U>
    explicit QRTDirection3(const QRTVector3<U>& vector)
    {
        QRTVector3<std::common_type_t<T, U>> unit(vector);
        unit.Normalize();
        const auto squared = unit.SquaredLength();
        *this = squared > 0.5 && squared < 2 ? Stored(T(unit.x), T(unit.y), T(unit.z)) : QRTDirection3();
    }

    /// Keeps the components as they are: for what was a direction before, and for a null one that means "none".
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

/// A unit vector in a plane.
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
