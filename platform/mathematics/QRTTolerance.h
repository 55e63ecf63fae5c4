#pragma once

/// The one set of tolerances. Lengths are model units (millimetres).
/// A tolerance scale multiplies lengths; areas and determinants take its square, angles and ratios none.
struct QRTTolerance
{
    double length = 1e-6;         ///< a shorter length is none
    double squaredLength = 1e-12; ///< the same for squares: squared lengths, squared normals of triangles
    double angle = 1e-6;          ///< two directions are parallel, or square to each other
    double ratio = 1e-6;          ///< two plain numbers are equal
    double determinant = 1e-20;   ///< a matrix has no inverse
    double rotation = 1e-10;      ///< a rotation vector or angle turns nothing
    double intersection = 1e-10;  ///< lines or planes are too parallel to meet
    double merge = 1e-3;          ///< model points, or two placements of one part, are the same
    double squaredMerge = 1e-6;   ///< the same for squared lengths
};

inline constexpr QRTTolerance QRTDefaultTolerance;

constexpr const QRTTolerance& QRTGetDefaultTolerance()
{
    return QRTDefaultTolerance;
}
