/*
 * Converts between the plane matrix, the transformation in doubles and the matrix in space, and
 * streams it. The elements are laid out as in a 4x4 matrix, with the images of the axes in rows 0
 * and 1 and the origin in row 3.
 */
#include "geometry/QRT3x3Matrix.h"

#include "geometry/QRT4x4Matrix.h"
#include "mathematics/QRTMathAxis.h"
#include "mathematics/QRTMathTransformation.h"

QRT3x3Matrix::QRT3x3Matrix(const QRTMathAxis2D& axis)
    : QRT3x3Matrix(QRTMathVector2Df(axis.GetFirstDirection()), QRTMathVector2Df(axis.GetSecondDirection()),
                   QRTMathPoint2Df(axis.GetOrigin()))
{}

QRT3x3Matrix::QRT3x3Matrix(const QRTMathTransformation2D& transformation)
{
    double coef[6]; // in the order of our rows
    transformation.GetCoef(coef);
    SetComponents(QRTMathVector2Df(QRTMathVector2D(coef)), QRTMathVector2Df(QRTMathVector2D(coef + 2)),
                  QRTMathPoint2Df(QRTMathPoint2D(coef + 4)));
}

QRT4x4Matrix QRT3x3Matrix::GetInSpace() const
{
    const float* const m = _elements.m;
    // Heights scale by the mean scaling of the plane, so a uniform scaling stays uniform in space.
    return {{m[0], m[1], 0}, {m[4], m[5], 0}, {0, 0, _scaling}, {m[12], m[13], 0}};
}

QRTMathTransformation2D QRT3x3Matrix::GetTransformation() const
{
    const auto row = [&](int i) { return QRTMathVector2D(QRTMathVector2Df(_elements.m + 4 * i)); };
    return {QRTMath2x2Matrix(row(0), row(1)), row(3)};
}

void QRT3x3Matrix::Stream(QRTStreamer& stream, int) const
{
    _elements.Stream(stream);
}

void QRT3x3Matrix::UnStream(QRTStreamer& stream)
{
    _elements.UnStream(stream);
    // The stream holds the elements only, so determinant and scaling have to be derived again.
    UpdateScaling();
}
