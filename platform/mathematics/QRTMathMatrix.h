#pragma once

#include "mathematics/QRTMathDirection.h"

/// Nine numbers that turn columns: `matrix * vector`. All 0 when new.
class QRTMath3x3Matrix
{
public:
    constexpr QRTMath3x3Matrix() = default;
    constexpr explicit QRTMath3x3Matrix(const double* rows)
    {
        for (int i = 0; i < 9; ++i)
            _rows[i / 3][i % 3] = rows[i];
    }
    /// The three columns.
    constexpr QRTMath3x3Matrix(const QRTMathVector& first, const QRTMathVector& second, const QRTMathVector& third)
        : _rows{{first.x, second.x, third.x}, {first.y, second.y, third.y}, {first.z, second.z, third.z}}
    {}

    constexpr double& operator()(int row, int column) { return _rows[row][column]; } ///< from 0
    constexpr double operator()(int row, int column) const { return _rows[row][column]; }
    constexpr QRTMathVector GetColumn(int column) const
    {
        return {_rows[0][column], _rows[1][column], _rows[2][column]};
    }
    constexpr double GetDeterminant() const { return GetColumn(0) * (GetColumn(1) ^ GetColumn(2)); }

    QRTMath3x3Matrix& operator/=(double divisor);
    friend QRTMath3x3Matrix operator*(const QRTMath3x3Matrix& a, const QRTMath3x3Matrix& b)
    {
        return {a * b.GetColumn(0), a * b.GetColumn(1), a * b.GetColumn(2)};
    }
    friend constexpr QRTMathVector operator*(const QRTMath3x3Matrix& m, const QRTMathVector& v)
    {
        return {m._rows[0][0] * v.x + m._rows[0][1] * v.y + m._rows[0][2] * v.z,
                m._rows[1][0] * v.x + m._rows[1][1] * v.y + m._rows[1][2] * v.z,
                m._rows[2][0] * v.x + m._rows[2][1] * v.y + m._rows[2][2] * v.z};
    }

    double InfiniteNorm() const; ///< largest sum of absolute values in a row

    /// Computes the eigenvalues and eigenvectors of a symmetric matrix. Answers 3, or 0 when the matrix isn't finite. The values
    /// ascend. The vectors have length 1 and are square to each other, also for equal or zero values; the largest component of
    /// each is positive.
    int EigenVectors(double values[3], QRTMathDirection vectors[3]) const;

private:
    double _rows[3][3] = {};
};

class QRTMath2x2Matrix
{
public:
    constexpr QRTMath2x2Matrix() = default;
    constexpr explicit QRTMath2x2Matrix(const double* rows) : _rows{{rows[0], rows[1]}, {rows[2], rows[3]}} {}
    constexpr QRTMath2x2Matrix(const QRTMathVector2D& first, const QRTMathVector2D& second)
        : _rows{{first.x, second.x}, {first.y, second.y}}
    {}

    constexpr double& operator()(int row, int column) { return _rows[row][column]; }
    constexpr double operator()(int row, int column) const { return _rows[row][column]; }
    constexpr QRTMathVector2D GetColumn(int column) const { return {_rows[0][column], _rows[1][column]}; }
    constexpr double GetDeterminant() const { return GetColumn(0) ^ GetColumn(1); }

    QRTMath2x2Matrix& operator/=(double divisor);
    friend QRTMath2x2Matrix operator*(const QRTMath2x2Matrix& a, const QRTMath2x2Matrix& b)
    {
        return {a * b.GetColumn(0), a * b.GetColumn(1)};
    }
    friend constexpr QRTMathVector2D operator*(const QRTMath2x2Matrix& m, const QRTMathVector2D& v)
    {
        return {m._rows[0][0] * v.x + m._rows[0][1] * v.y, m._rows[1][0] * v.x + m._rows[1][1] * v.y};
    }

private:
    double _rows[2][2] = {};
};
