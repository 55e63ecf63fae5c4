/*
 * Holds an origin with its directions, in space and in a plane, as plain values. Nothing is
 * computed from them: constructors and setters store what they get, and neither square the
 * directions to each other nor check their handedness. Code that needs a square system has to see
 * to that before it stores the directions.
 */
#pragma once

#include "mathematics/QRTMathDirection.h"

/// A place in space: an origin and three directions. The directions needn't be square to each other.
class QRTMathAxis
{
public:
    constexpr QRTMathAxis() = default; ///< the origin with x, y and z
    constexpr QRTMathAxis(const QRTMathPoint& origin, const QRTMathDirection& first, const QRTMathDirection& second,
                          const QRTMathDirection& third)
        : _origin(origin), _first(first), _second(second), _third(third)
    {}

    // The getters answer references into this object, so a later setter changes what a kept
    // reference shows.
    constexpr const QRTMathPoint& GetOrigin() const { return _origin; }
    constexpr const QRTMathDirection& GetFirstDirection() const { return _first; }
    constexpr const QRTMathDirection& GetSecondDirection() const { return _second; }
    constexpr const QRTMathDirection& GetThirdDirection() const { return _third; }

    void SetOrigin(const QRTMathPoint& origin) { _origin = origin; }
    void SetDirections(const QRTMathDirection& first, const QRTMathDirection& second, const QRTMathDirection& third)
    {
        _first = first;
        _second = second;
        _third = third;
    }

private:
    QRTMathPoint _origin;
    // A new direction is already the first axis, so only the others need a value of their own.
    QRTMathDirection _first;
    QRTMathDirection _second = QRTMathDirection::Stored(0, 1, 0);
    QRTMathDirection _third = QRTMathDirection::Stored(0, 0, 1);
};

inline constexpr QRTMathAxis QRTMathOIJK;

// The same for a plane: an origin and two directions, which are x and y when new.
class QRTMathAxis2D
{
public:
    constexpr QRTMathAxis2D() = default;
    constexpr QRTMathAxis2D(const QRTMathPoint2D& origin, const QRTMathDirection2D& first,
                            const QRTMathDirection2D& second)
        : _origin(origin), _first(first), _second(second)
    {}

    constexpr const QRTMathPoint2D& GetOrigin() const { return _origin; }
    constexpr const QRTMathDirection2D& GetFirstDirection() const { return _first; }
    constexpr const QRTMathDirection2D& GetSecondDirection() const { return _second; }

    void SetOrigin(const QRTMathPoint2D& origin) { _origin = origin; }
    // Replaces both directions and leaves the origin, so the system turns about its own origin.
    void SetDirections(const QRTMathDirection2D& first, const QRTMathDirection2D& second)
    {
        _first = first;
        _second = second;
    }

private:
    QRTMathPoint2D _origin;
    QRTMathDirection2D _first;
    QRTMathDirection2D _second = QRTMathDirection2D::Stored(0, 1);
};
