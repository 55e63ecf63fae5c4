#pragma once

#include <cmath>
#include <cstring>

class QRTStreamer;

/// The sixteen floats that both matrix classes are made of, row by row. Points and vectors are rows: p' = p * M.
///
///     m0  m1  m2  m3      image of the x axis
///     m4  m5  m6  m7      image of the y axis
///     m8  m9  m10 m11     image of the z axis
///     m12 m13 m14 m15     translation
struct QRTMatrixElements
{
    /// Four floats that are computed at once.
    using Row = float __attribute__((vector_size(4 * sizeof(float))));

    float m[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    Row GetRow(int row) const
    {
        Row values;
        std::memcpy(&values, m + 4 * row, sizeof values);
        return values;
    }
    void SetRow(int row, Row values) { std::memcpy(m + 4 * row, &values, sizeof values); }
    void SetRow(int row, float x, float y, float z, float w) { SetRow(row, Row{x, y, z, w}); }

    Row TransformVector(float x, float y, float z) const { return x * GetRow(0) + y * GetRow(1) + z * GetRow(2); }
    Row TransformPoint(float x, float y, float z) const { return TransformVector(x, y, z) + GetRow(3); }

    /// Applies `first`, then `second`. The operands are copied in registers, so the result may be one of them.
    static QRTMatrixElements Product(const QRTMatrixElements& first, const QRTMatrixElements& second)
    {
        const Row x = second.GetRow(0), y = second.GetRow(1), z = second.GetRow(2), w = second.GetRow(3);
        QRTMatrixElements product;
        for (int row = 0; row < 4; ++row) {
            const float* const a = first.m + 4 * row;
            product.SetRow(row, a[0] * x + a[1] * y + a[2] * z + a[3] * w);
        }
        return product;
    }

    /// The determinant of the upper left 3x3 block.
    float Determinant() const
    {
        return m[0] * (m[5] * m[10] - m[6] * m[9]) - m[4] * (m[1] * m[10] - m[2] * m[9]) +
               m[8] * (m[1] * m[6] - m[2] * m[5]);
    }

    bool IsIdentity() const ///< true: each element is exactly that of the identity
    {
        const QRTMatrixElements identity;
        bool equal = true;
        for (int i = 0; i < 16; ++i)
            equal &= m[i] == identity.m[i];
        return equal;
    }

    /// Computes the inverse of an affine matrix, whose determinant the caller knows. False: the matrix is flat, and `inverse`
    /// stays as it is.
    bool Invert(float determinant, QRTMatrixElements& inverse) const;

    void Stream(QRTStreamer& stream) const;
    void UnStream(QRTStreamer& stream);
};
