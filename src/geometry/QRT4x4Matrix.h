#pragma once

#include "geometry/QRTMatrixElements.h"
#include "mathematics/QRTMathDirection.h"
#include "system/QRTBaseUnknown.h"

/// The place of a part or group in a 3D scene: it turns, scales and moves points. `A * B` applies A first, so the place of a part
/// in the scene is part * group. QRTMatrixElements.h shows the order of the elements.
///
/// A matrix also knows its determinant, and by how much it scales. Only SetElement leaves these two as they were: call
/// UpdateScaling after it.
class QRT4x4Matrix : public QRTBaseUnknown
{
    QRTDeclareClass(QRT4x4Matrix, QRTBaseUnknown)

public:
    QRT4x4Matrix() = default; ///< leaves all points where they are
    QRT4x4Matrix(const QRTMathVectorf& x, const QRTMathVectorf& y, const QRTMathVectorf& z,
                 const QRTMathVectorf& origin)
    {
        SetRows(x, y, z, origin);
    }
    QRT4x4Matrix(const float* const axes[3], const QRTMathVectorf& origin)
        : QRT4x4Matrix(QRTMathVectorf(axes[0]), QRTMathVectorf(axes[1]), QRTMathVectorf(axes[2]), origin)
    {}
    explicit QRT4x4Matrix(const QRTMathAxis& axis);
    explicit QRT4x4Matrix(const QRTMathVectorf& translation) { SetTranslation(translation); }

    /// Turns about an axis through `centre`, then moves by `translation`. The direction of `rotation` is that of the axis, and its
    /// length is the angle in radians. The angle counts by the left hand: 90° about z take x to -y. Negate it for the usual sense.
    QRT4x4Matrix(const QRTMathVectorf& rotation, const QRTMathPointf& centre);
    QRT4x4Matrix(const QRTMathVectorf& translation, const QRTMathVectorf& rotation, const QRTMathPointf& centre);

    // Conversions from and to the transformation in doubles
    explicit QRT4x4Matrix(const QRTMathTransformation& transformation);
    QRTMathTransformation GetTransformation() const;

    // Products of matrices, of which the left one acts first
    QRT4x4Matrix operator*(const QRT4x4Matrix& next) const
    {
        return QRT4x4Matrix(QRTMatrixElements::Product(_elements, next._elements));
    }
    QRT4x4Matrix& operator*=(const QRT4x4Matrix& next)
    {
        multiply(*this, next);
        return *this;
    }
    void multiply(const QRT4x4Matrix& first, const QRT4x4Matrix& next) ///< this = first * next
    {
        _elements = QRTMatrixElements::Product(first._elements, next._elements);
        _determinant = first._determinant * next._determinant;
        _scaling = first._scaling * next._scaling;
    }

    // What the matrix makes of points, vectors and directions
    QRTMathPointf operator*(const QRTMathPointf& point) const
    {
        const auto image = _elements.TransformPoint(point.x, point.y, point.z);
        return {image[0], image[1], image[2]};
    }
    QRTMathVectorf operator*(const QRTMathVectorf& vector) const
    {
        const auto image = _elements.TransformVector(vector.x, vector.y, vector.z);
        return {image[0], image[1], image[2]};
    }
    QRTMathDirectionf operator*(const QRTMathDirectionf& direction) const ///< its length is 1
    {
        const auto image = _elements.TransformVector(direction.x, direction.y, direction.z);
        return {image[0], image[1], image[2]};
    }
    void multiply(QRTMathPointf& point) const { point = *this * point; }
    void multiply(QRTMathVectorf& vector) const { vector = *this * vector; }
    void multiply(QRTMathDirectionf& direction) const ///< its length stays 1
    {
        const auto image = _elements.TransformVector(direction.x, direction.y, direction.z);
        direction = QRTMathDirectionf::Stored(image[0], image[1], image[2]);
        if (_scaling != 1)
            direction.Normalize();
    }

    // Components: what the matrix makes of the three axes and of the origin
    void GetComponents(QRTMathVectorf& x, QRTMathVectorf& y, QRTMathVectorf& z, QRTMathPointf& origin) const
    {
        x = QRTMathVectorf(_elements.m);
        y = QRTMathVectorf(_elements.m + 4);
        z = QRTMathVectorf(_elements.m + 8);
        origin = QRTMathPointf(_elements.m + 12);
    }
    void SetComponents(const QRTMathVectorf& x, const QRTMathVectorf& y, const QRTMathVectorf& z,
                       const QRTMathPointf& origin)
    {
        SetRows(x, y, z, QRTMathVectorf(origin));
    }
    void GetTranslation(QRTMathVectorf& translation) const { translation = QRTMathVectorf(_elements.m + 12); }
    void SetTranslation(const QRTMathVectorf& translation, float = 1)
    {
        _elements.SetRow(3, translation.x, translation.y, translation.z, _elements.m[15]);
    }
    void SetElement(int row, int column, float value) ///< rows and columns count from 0 to 3
    {
        if (0 <= row && row <= 3 && 0 <= column && column <= 3)
            _elements.m[4 * row + column] = value;
    }
    const float* GetMatrix() const { return _elements.m; } ///< the sixteen elements
    float* GetMatrix() { return _elements.m; }

    float GetDeterminant() const { return _determinant; }
    float GetScaling() const { return _scaling; }
    float GetLargestScaling() const;                          ///< the factor by which the length grows that grows most
    int IsIdentity() const { return _elements.IsIdentity(); } ///< 1: all elements are exactly those of the identity

    /// A matrix that makes everything flat has no inverse, and `inverse` stays as it is.
    void GetInvertedMatrix(QRT4x4Matrix& inverse) const
    {
        if (_elements.Invert(_determinant, inverse._elements))
            inverse.UpdateScaling();
    }
    /// Third column of the inverse transpose, as a plane with a unit normal; (0, 0, 0, 1) when there is none.
    void ComputeInverseTransposeThirdColumnNormalized(float column[4]) const;

    virtual void Stream(QRTStreamer& stream, int = 0) const;
    virtual void UnStream(QRTStreamer& stream);

private:
    explicit QRT4x4Matrix(const QRTMatrixElements& elements) : _elements(elements) { UpdateScaling(); }

    void SetRows(const QRTMathVectorf& x, const QRTMathVectorf& y, const QRTMathVectorf& z,
                 const QRTMathVectorf& origin)
    {
        _elements.SetRow(0, x.x, x.y, x.z, 0);
        _elements.SetRow(1, y.x, y.y, y.z, 0);
        _elements.SetRow(2, z.x, z.y, z.z, 0);
        _elements.SetRow(3, origin.x, origin.y, origin.z, 1);
        UpdateScaling();
    }
    void SetRotation(const QRTMathDirectionf& axis, const QRTMathPointf& centre, float angle);
    void UpdateScaling() ///< computes determinant and scaling again
    {
        _determinant = _elements.Determinant();
        const float size = std::abs(_determinant);
        _scaling = 0.999999f <= size && size <= 1.000001f ? 1 : static_cast<float>(std::pow(double{size}, 1.0 / 3));
    }

    QRTMatrixElements _elements;
    float _determinant = 1;
    float _scaling = 1;
};
