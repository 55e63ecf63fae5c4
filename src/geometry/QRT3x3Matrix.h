#pragma once

#include "geometry/QRTMatrixElements.h"
#include "mathematics/QRTMathDirection.h"
#include "mathematics/QRTTolerance.h"
#include "system/QRTBaseUnknown.h"

class QRT4x4Matrix;

/// The place of a group in a drawing: it turns, scales and moves points of a plane. As for QRT4x4Matrix, `A * B` applies A first.
class QRT3x3Matrix : public QRTBaseUnknown
{
public:
    QRT3x3Matrix() = default; ///< leaves all points where they are
    QRT3x3Matrix(const QRTMathVector2Df& x, const QRTMathVector2Df& y, const QRTMathPoint2Df& origin)
    {
        SetComponents(x, y, origin);
    }
    QRT3x3Matrix(const float axes[2][2], const QRTMathPoint2Df& origin)
        : QRT3x3Matrix(QRTMathVector2Df(axes[0]), QRTMathVector2Df(axes[1]), origin)
    {}
    explicit QRT3x3Matrix(const QRTMathAxis2D& axis);
    explicit QRT3x3Matrix(const QRTMathVector2Df& translation) { SetTranslation(translation); }

    // Conversions from and to the transformation in doubles
    explicit QRT3x3Matrix(const QRTMathTransformation2D& transformation);
    QRTMathTransformation2D GetTransformation() const;

    // Products of matrices, of which the left one acts first
    QRT3x3Matrix operator*(const QRT3x3Matrix& next) const
    {
        QRT3x3Matrix product;
        product._elements = QRTMatrixElements::Product(_elements, next._elements);
        product.UpdateScaling();
        return product;
    }
    QRT3x3Matrix& operator*=(const QRT3x3Matrix& next)
    {
        _elements = QRTMatrixElements::Product(_elements, next._elements);
        _determinant *= next._determinant;
        _scaling *= next._scaling;
        return *this;
    }

    // What the matrix makes of points, vectors and directions
    QRTMathPoint2Df operator*(const QRTMathPoint2Df& point) const
    {
        const float* const m = _elements.m;
        return {point.x * m[0] + point.y * m[4] + m[12], point.x * m[1] + point.y * m[5] + m[13]};
    }
    QRTMathVector2Df operator*(const QRTMathVector2Df& vector) const
    {
        const float* const m = _elements.m;
        return {vector.x * m[0] + vector.y * m[4], vector.x * m[1] + vector.y * m[5]};
    }
    QRTMathDirection2Df operator*(const QRTMathDirection2Df& direction) const ///< its length is 1
    {
        return QRTMathDirection2Df(*this * static_cast<const QRTMathVector2Df&>(direction));
    }

    void GetComponents(QRTMathVector2Df& x, QRTMathVector2Df& y, QRTMathPoint2Df& origin) const
    {
        x = QRTMathVector2Df(_elements.m);
        y = QRTMathVector2Df(_elements.m + 4);
        origin = QRTMathPoint2Df(_elements.m + 12);
    }
    void SetComponents(const QRTMathVector2Df& x, const QRTMathVector2Df& y, const QRTMathPoint2Df& origin)
    {
        _elements.SetRow(0, x.x, x.y, 0, 0);
        _elements.SetRow(1, y.x, y.y, 0, 0);
        _elements.SetRow(3, origin.x, origin.y, 0, 1);
        UpdateScaling();
    }
    QRTMathVector2Df GetTranslation() const { return QRTMathVector2Df(_elements.m + 12); }
    void GetTranslation(QRTMathVector2Df& translation) const { translation = GetTranslation(); }
    void SetTranslation(const QRTMathVector2Df& translation)
    {
        _elements.SetRow(3, translation.x, translation.y, 0, _elements.m[15]);
    }
    const float* GetMatrix() const { return _elements.m; } ///< its elements as those of a QRT4x4Matrix
    float* GetMatrix() { return _elements.m; }

    float GetDeterminant() const { return _determinant; }
    float GetScaling() const { return _scaling; }
    int IsIdentity() const { return _elements.IsIdentity(); } ///< 1: all elements are exactly those of the identity

    /// A matrix that makes everything flat has no inverse, and `inverse` stays as it is.
    void GetInvertedMatrix(QRT3x3Matrix& inverse) const
    {
        if (_elements.Invert(_determinant, inverse._elements))
            inverse.UpdateScaling();
    }
    QRT3x3Matrix GetInvertedMatrix() const ///< the identity where there is no inverse
    {
        QRT3x3Matrix inverse;
        GetInvertedMatrix(inverse);
        return inverse;
    }

    QRT4x4Matrix GetInSpace() const; ///< does the same in space to the plane z = 0

    virtual void Stream(QRTStreamer& stream, int = 0) const;
    virtual void UnStream(QRTStreamer& stream);

private:
    void UpdateScaling() ///< computes determinant and scaling again
    {
        constexpr float Tolerance = static_cast<float>(QRTGetDefaultTolerance().ratio);
        _determinant = _elements.Determinant();
        const float size = std::abs(_determinant);
        _scaling = 1 - Tolerance <= size && size <= 1 + Tolerance ? 1 : std::sqrt(size);
    }

    QRTMatrixElements _elements;
    float _determinant = 1;
    float _scaling = 1;
};
