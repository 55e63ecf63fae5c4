#pragma once

/// How large differences must be to count. Lengths are those of the model, in millimetres. A tolerance scale multiplies lengths,
/// and its square multiplies areas and determinants.
struct QRTTolerance
{
    double length = 1e-6;         ///< a shorter length counts as 0
    double squaredLength = 1e-12; ///< a smaller square of a length counts as 0
    double angle = 1e-6;          ///< directions that differ by less are parallel
    double ratio = 1e-6;          ///< numbers that differ by less are equal
    double determinant = 1e-20;   ///< a matrix with a smaller determinant has no inverse
    double rotation = 1e-10;      ///< a smaller angle turns nothing
    double intersection = 1e-10;  ///< lines and planes that are more nearly parallel don't meet
    double merge = 1e-3;          ///< points of the model that lie nearer to each other are the same
    double squaredMerge = 1e-6;   ///< the square of `merge`
};

inline constexpr QRTTolerance QRTDefaultTolerance;

constexpr const QRTTolerance& QRTGetDefaultTolerance()
{
    return QRTDefaultTolerance;
}
