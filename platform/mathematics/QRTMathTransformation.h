#pragma once

#include "mathematics/QRTMathAxis.h"
#include "mathematics/QRTMathLine.h"
#include "mathematics/QRTMathMatrix.h"
#include "mathematics/QRTMathPlane.h"

/// Turns, scales and moves points in doubles. `A * B` applies B first, which is the other way round than for QRT4x4Matrix.
class QRTMathTransformation
{
public:
    constexpr QRTMathTransformation() = default; ///< leaves all points where they are
    explicit QRTMathTransformation(const QRTMathVector& translation) : _translation(translation) {}
    QRTMathTransformation(const QRTMath3x3Matrix& matrix, const QRTMathVector& translation)
        : _matrix(matrix), _translation(translation)
    {}
    QRTMathTransformation(const QRTMathLine& axis, double angle);
    explicit QRTMathTransformation(const QRTMathPlane& mirror); ///< reflects through the plane
    /// Moves points from the place `from` to the place `to`. Where the axes of `from` lie in a plane it does nothing.
    QRTMathTransformation(const QRTMathAxis& from, const QRTMathAxis& to);

    const QRTMath3x3Matrix& GetMatrix() const { return _matrix; }
    const QRTMathVector& GetTranslation() const { return _translation; }
    void GetCoef(double coef[12]) const; ///< what becomes of x, y and z, then the translation

    /// The transformation back. There is none where the determinant is nearly 0, and the answer does nothing then.
    QRTMathTransformation GetInverse() const;

    QRTMathTransformation operator*(const QRTMathTransformation& first) const;
    QRTMathPoint operator*(const QRTMathPoint& point) const;
    QRTMathVector operator*(const QRTMathVector& vector) const { return _matrix * vector; }
    QRTMathDirection operator*(const QRTMathDirection& direction) const;
    QRTMathLine operator*(const QRTMathLine& line) const;
    /// Moves a plane. Throws a QRTMathInputError where its directions become parallel.
    QRTMathPlane operator*(const QRTMathPlane& plane) const;
    /// Throws QRTMathInputError when the image is flat or not finite.
    QRTMathAxis operator*(const QRTMathAxis& axis) const;

private:
    QRTMath3x3Matrix _matrix{QRTMathVector(1, 0, 0), QRTMathVector(0, 1, 0), QRTMathVector(0, 0, 1)};
    QRTMathVector _translation;
};

/// Turns, scales and moves points of a plane in doubles. `A * B` applies B first.
class QRTMathTransformation2D
{
public:
    constexpr QRTMathTransformation2D() = default;
    explicit QRTMathTransformation2D(const QRTMathVector2D& translation) : _translation(translation) {}
    QRTMathTransformation2D(const QRTMath2x2Matrix& matrix, const QRTMathVector2D& translation)
        : _matrix(matrix), _translation(translation)
    {}
    QRTMathTransformation2D(const QRTMathPoint2D& centre, double angle);
    QRTMathTransformation2D(const QRTMathAxis2D& from, const QRTMathAxis2D& to);

    const QRTMath2x2Matrix& GetMatrix() const { return _matrix; }
    const QRTMathVector2D& GetTranslation() const { return _translation; }
    void GetCoef(double coef[6]) const; ///< what becomes of x and y, then the translation
    QRTMathTransformation2D GetInverse() const;

    QRTMathTransformation2D operator*(const QRTMathTransformation2D& first) const;
    QRTMathPoint2D operator*(const QRTMathPoint2D& point) const;
    QRTMathVector2D operator*(const QRTMathVector2D& vector) const { return _matrix * vector; }
    QRTMathDirection2D operator*(const QRTMathDirection2D& direction) const;
    QRTMathLine2D operator*(const QRTMathLine2D& line) const;
    /// Throws QRTMathInputError when the image is flat or not finite.
    QRTMathAxis2D operator*(const QRTMathAxis2D& axis) const;

private:
    QRTMath2x2Matrix _matrix{QRTMathVector2D(1, 0), QRTMathVector2D(0, 1)};
    QRTMathVector2D _translation;
};
