/*
 * Builds affine maps, a matrix followed by a translation, for space and for the plane, and chains,
 * inverts and applies them. The rotating, mirroring and axis-to-axis constructors work out a
 * matrix first; BringTo then adds the translation that brings one chosen point to its target. Both
 * classes share these templates, which pick the 3D or 2D overloads of Invert and GetColumns by
 * argument type. Points take the matrix and the translation, directions the matrix alone.
 * HasInverse has to come before Invert, which divides by the determinant.
 */
#include "mathematics/QRTMathTransformation.h"

#include "mathematics/QRTMathError.h"
#include "mathematics/QRTTolerance.h"

namespace {

constexpr QRTMathPoint origin3D;
constexpr QRTMathPoint2D origin2D;

bool IsFinite(const QRTMathPoint& p)
{
    return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}
bool IsFinite(const QRTMathPoint2D& p)
{
    return std::isfinite(p.x) && std::isfinite(p.y);
}

template <class Matrix>
bool HasInverse(const Matrix& matrix)
{
    const double determinant = matrix.GetDeterminant();
    // An infinite determinant passes the comparison with the tolerance, so it needs the second
    // test; NaN already fails the first.
    return std::abs(determinant) > QRTGetDefaultTolerance().determinant && std::isfinite(determinant);
}

QRTMath3x3Matrix Invert(const QRTMath3x3Matrix& matrix)
{
    const QRTMathVector a = matrix.GetColumn(0), b = matrix.GetColumn(1), c = matrix.GetColumn(2);
    // Each cross product is perpendicular to two of the columns, so these rows times the matrix
    // give the determinant on the diagonal and 0 elsewhere. Columns (2,0,0), (0,4,0), (0,0,5) give
    // 20, 10 and 8 on the diagonal; divided by 40 they are 0.5, 0.25 and 0.2.
    const QRTMathVector x = b ^ c, y = c ^ a, z = a ^ b;
    const double rows[9] = {x.x, x.y, x.z, y.x, y.y, y.z, z.x, z.y, z.z};
    QRTMath3x3Matrix inverse(rows);
    return inverse /= matrix.GetDeterminant();
}
QRTMath2x2Matrix Invert(const QRTMath2x2Matrix& matrix)
{
    const double rows[4] = {matrix(1, 1), -matrix(0, 1), -matrix(1, 0), matrix(0, 0)};
    QRTMath2x2Matrix inverse(rows);
    return inverse /= matrix.GetDeterminant();
}

QRTMath3x3Matrix GetColumns(const QRTMathAxis& axis)
{
    return {axis.GetFirstDirection(), axis.GetSecondDirection(), axis.GetThirdDirection()};
}
QRTMath2x2Matrix GetColumns(const QRTMathAxis2D& axis)
{
    return {axis.GetFirstDirection(), axis.GetSecondDirection()};
}

/// The transformation with this matrix that brings one point to another.
template <class Transformation, class Matrix, class Point>
Transformation BringTo(const Matrix& matrix, const Point& from, const Point& to)
{
    // Solves matrix * from + translation = to for the translation.
    return {matrix, (to - Point()) - matrix * (from - Point())};
}

template <class Transformation, class Axis>
Transformation CarryOnto(const Axis& from, const Axis& to)
{
    // The inverse splits a vector into components along the axes of `from`; the columns of `to`
    // rebuild it from the same components. The axes needn't be perpendicular for that.
    const auto columns = GetColumns(from);
    return HasInverse(columns)
               ? BringTo<Transformation>(GetColumns(to) * Invert(columns), from.GetOrigin(), to.GetOrigin())
               : Transformation();
}

template <class Transformation>
Transformation InvertWhole(const Transformation& transformation)
{
    if (!HasInverse(transformation.GetMatrix()))
        return {};
    const auto inverse = Invert(transformation.GetMatrix());
    // From q = M * p + t follows p = M⁻¹ * q - M⁻¹ * t. Doubling and then moving by 2 takes 3 to
    // 8; halving and then moving by -1 takes 8 back to 3.
    return {inverse, -(inverse * transformation.GetTranslation())};
}

template <class Vector>
Vector Normalized(Vector vector)
{
    vector.Normalize();
    return vector;
}

} // namespace

QRTMathTransformation::QRTMathTransformation(const QRTMathLine& axis, double angle)
{
    const QRTMathVector along = axis.GetDirection();
    const double sine = std::sin(angle), cosine = std::cos(angle), rest = 1 - cosine;
    // Rodrigues' formula, which holds for an axis direction of length 1. About (0,0,1) by 90° only
    // the cross product counts for (1,0,0), which becomes (0,1,0).
    const auto turn = [&](const QRTMathVector& v) {
        return v * cosine + (along ^ v) * sine + along * (along * v * rest);
    };
    // The columns of a matrix are the images of the unit vectors. The axis origin is then brought
    // to itself, which keeps the whole axis in place.
    const QRTMath3x3Matrix rotation(turn({1, 0, 0}), turn({0, 1, 0}), turn({0, 0, 1}));
    *this = BringTo<QRTMathTransformation>(rotation, axis.GetOrigin(), axis.GetOrigin());
}

QRTMathTransformation::QRTMathTransformation(const QRTMathPlane& mirror)
{
    const QRTMathVector normal = mirror.GetNormal();
    // Taking away the part along the normal once would project onto the plane, twice reflects.
    // With normal (0,0,1), (1,2,3) becomes (1,2,-3). The normal must have length 1.
    const auto reflect = [&](const QRTMathVector& v) { return v - normal * (2 * (v * normal)); };
    const QRTMath3x3Matrix reflection(reflect({1, 0, 0}), reflect({0, 1, 0}), reflect({0, 0, 1}));
    *this = BringTo<QRTMathTransformation>(reflection, mirror.GetOrigin(), mirror.GetOrigin());
}

QRTMathTransformation::QRTMathTransformation(const QRTMathAxis& from, const QRTMathAxis& to)
    : QRTMathTransformation(CarryOnto<QRTMathTransformation>(from, to))
{}

void QRTMathTransformation::GetCoef(double coef[12]) const
{
    // Column by column: i = 5 reads row 2 of column 1, the z part of what becomes of y.
    for (int i = 0; i < 12; ++i)
        coef[i] = i < 9 ? _matrix(i % 3, i / 3) : _translation[i - 9];
}

QRTMathTransformation QRTMathTransformation::GetInverse() const
{
    return InvertWhole(*this);
}

QRTMathTransformation QRTMathTransformation::operator*(const QRTMathTransformation& first) const
{
    // M * (M1 * p + t1) + t, multiplied out: the translation of `first` goes through this matrix
    // too.
    return {_matrix * first._matrix, _matrix * first._translation + _translation};
}

QRTMathPoint QRTMathTransformation::operator*(const QRTMathPoint& point) const
{
    return origin3D + (_matrix * QRTMathVector(point) + _translation);
}

QRTMathDirection QRTMathTransformation::operator*(const QRTMathDirection& direction) const
{
    return QRTMathDirection(_matrix * direction);
}

QRTMathLine QRTMathTransformation::operator*(const QRTMathLine& line) const
{
    // The scale is multiplied in before the matrix, so that a map that stretches the line
    // stretches this vector as well.
    return {*this * line.GetOrigin(), _matrix * (line.GetDirection() * line.GetScale())};
}

QRTMathPlane QRTMathTransformation::operator*(const QRTMathPlane& plane) const
{
    // The normal isn't mapped itself: under unequal scaling its image would no longer be
    // perpendicular to the plane.
    return {*this * plane.GetOrigin(), _matrix * plane.GetFirstDirection(), _matrix * plane.GetSecondDirection()};
}

QRTMathAxis QRTMathTransformation::operator*(const QRTMathAxis& axis) const
{
    const QRTMathPoint origin = *this * axis.GetOrigin();
    const QRTMathVector first = Normalized(_matrix * axis.GetFirstDirection()),
                        second = Normalized(_matrix * axis.GetSecondDirection()),
                        third = Normalized(_matrix * axis.GetThirdDirection());
    // The lengths are normalized away first, so a small but even scale isn't taken for a flat
    // image: a factor of 0.001 alone would press the product down to 1e-9. `std::abs` lets
    // mirrored axes pass, and the negated comparison also catches NaN.
    if (!IsFinite(origin) || !(std::abs(first * (second ^ third)) > QRTGetDefaultTolerance().angle))
        QRTThrow(QRTMathInputError());
    return {origin, QRTMathDirection(first), QRTMathDirection(second), QRTMathDirection(third)};
}

QRTMathTransformation2D::QRTMathTransformation2D(const QRTMathPoint2D& centre, double angle)
{
    const double sine = std::sin(angle), cosine = std::cos(angle);
    // The arguments are columns. By 90° about (1,0) the matrix takes the centre to (0,1), so
    // BringTo adds (1,-1).
    const QRTMath2x2Matrix rotation({cosine, sine}, {-sine, cosine});
    *this = BringTo<QRTMathTransformation2D>(rotation, centre, centre);
}

QRTMathTransformation2D::QRTMathTransformation2D(const QRTMathAxis2D& from, const QRTMathAxis2D& to)
    : QRTMathTransformation2D(CarryOnto<QRTMathTransformation2D>(from, to))
{}

void QRTMathTransformation2D::GetCoef(double coef[6]) const
{
    for (int i = 0; i < 6; ++i)
        coef[i] = i < 4 ? _matrix(i % 2, i / 2) : _translation[i - 4];
}

QRTMathTransformation2D QRTMathTransformation2D::GetInverse() const
{
    return InvertWhole(*this);
}

QRTMathTransformation2D QRTMathTransformation2D::operator*(const QRTMathTransformation2D& first) const
{
    return {_matrix * first._matrix, _matrix * first._translation + _translation};
}

QRTMathPoint2D QRTMathTransformation2D::operator*(const QRTMathPoint2D& point) const
{
    return origin2D + (_matrix * QRTMathVector2D(point) + _translation);
}

QRTMathDirection2D QRTMathTransformation2D::operator*(const QRTMathDirection2D& direction) const
{
    return QRTMathDirection2D(_matrix * direction);
}

QRTMathLine2D QRTMathTransformation2D::operator*(const QRTMathLine2D& line) const
{
    return {*this * line.GetOrigin(), _matrix * (line.GetDirection() * line.GetScale())};
}

QRTMathAxis2D QRTMathTransformation2D::operator*(const QRTMathAxis2D& axis) const
{
    const QRTMathPoint2D origin = *this * axis.GetOrigin();
    const QRTMathVector2D first = Normalized(_matrix * axis.GetFirstDirection()),
                          second = Normalized(_matrix * axis.GetSecondDirection());
    // Between vectors of length 1 the cross product is the sine of their angle; its sign, which
    // tells a mirrored pair, doesn't matter here.
    if (!IsFinite(origin) || !(std::abs(first ^ second) > QRTGetDefaultTolerance().angle))
        QRTThrow(QRTMathInputError());
    return {origin, QRTMathDirection2D(first), QRTMathDirection2D(second)};
}
