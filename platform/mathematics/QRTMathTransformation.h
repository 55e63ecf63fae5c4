#pragma once

#include "mathematics/QRTMathAxis.h"
#include "mathematics/QRTMathLine.h"
#include "mathematics/QRTMathMatrix.h"
#include "mathematics/QRTMathPlane.h"

/// p' = M p + t. `A * B` applies B first: the other way round than the matrices of the scene.
class QRTMathTransformation
{
public:
    constexpr QRTMathTransformation() = default; ///< identity
    explicit QRTMathTransformation(const QRTMathVector& translation) : _translation(translation) {}
    QRTMathTransformation(const QRTMath3x3Matrix& matrix, const QRTMathVector& translation)
        : _matrix(matrix), _translation(translation)
    {}
    QRTMathTransformation(const QRTMathLine& axis, double angle);
    explicit QRTMathTransformation(const QRTMathPlane& mirror); ///< reflects through the plane
    /// Carries `from` onto `to`; the identity when `from` is flat.
    QRTMathTransformation(const QRTMathAxis& from, const QRTMathAxis& to);

    const QRTMath3x3Matrix& GetMatrix() const { return _matrix; }
    const QRTMathVector& GetTranslation() const { return _translation; }
    void GetCoef(double coef[12]) const; ///< images of x, y and z, then the translation

    /// The identity when the determinant is within the tolerance of 0: callers that care ask the determinant.
    QRTMathTransformation GetInverse() const;

    QRTMathTransformation operator*(const QRTMathTransformation& first) const;
    QRTMathPoint operator*(const QRTMathPoint& point) const;
    QRTMathVector operator*(const QRTMathVector& vector) const { return _matrix * vector; }
    QRTMathDirection operator*(const QRTMathDirection& direction) const;
    QRTMathLine operator*(const QRTMathLine& line) const;
    /// The images of the two directions, made perpendicular again. Throws QRTMathInputError when they are parallel.
    QRTMathPlane operator*(const QRTMathPlane& plane) const;
    /// Throws QRTMathInputError when the image is flat or not finite.
    QRTMathAxis operator*(const QRTMathAxis& axis) const;

private:
    QRTMath3x3Matrix _matrix{QRTMathVector(1, 0, 0), QRTMathVector(0, 1, 0), QRTMathVector(0, 0, 1)};
    QRTMathVector _translation;
};

/// The same in the plane. A null matrix is legal: a rubber band starts with it.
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
    void GetCoef(double coef[6]) const; ///< images of x and y, then the translation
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
