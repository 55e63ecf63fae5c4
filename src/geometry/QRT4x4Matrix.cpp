/*
 * Builds matrices in space from axis systems, rotations and transformations in doubles, and
 * answers how much they enlarge and how their inverse looks. The rows hold the images of the three
 * axes and then the origin, and in a product the left matrix acts first. The scaling is stored
 * beside the elements, so code that changes these directly has to update it.
 */
#include "geometry/QRT4x4Matrix.h"

#include "mathematics/QRTMathAxis.h"
#include "mathematics/QRTMathTransformation.h"
#include "mathematics/QRTTolerance.h"

#include <algorithm>
#include <cmath>

QRT4x4Matrix::QRT4x4Matrix(const QRTMathAxis& axis)
    : QRT4x4Matrix(QRTMathVectorf(axis.GetFirstDirection()), QRTMathVectorf(axis.GetSecondDirection()),
                   QRTMathVectorf(axis.GetThirdDirection()), QRTMathVectorf(axis.GetOrigin()))
{}

QRT4x4Matrix::QRT4x4Matrix(const QRTMathVectorf& rotation, const QRTMathPointf& centre)
{
    const float angle = rotation.Length();
    // The length of the vector is the angle. A rotation too small to have a reliable direction
    // leaves the identity.
    if (angle > QRTGetDefaultTolerance().rotation)
        SetRotation(QRTMathDirectionf(rotation), centre, angle);
}

// The rotation acts first, so `centre` is a place from before the translation.
QRT4x4Matrix::QRT4x4Matrix(const QRTMathVectorf& translation, const QRTMathVectorf& rotation,
                           const QRTMathPointf& centre)
    : QRT4x4Matrix(rotation, centre)
{
    *this *= QRT4x4Matrix(translation);
}

QRT4x4Matrix::QRT4x4Matrix(const QRTMathTransformation& transformation)
{
    double coef[12]; // in the order of our rows
    transformation.GetCoef(coef);
    const auto row = [&](int i) { return QRTMathVectorf(QRTMathVector(coef + 3 * i)); };
    SetRows(row(0), row(1), row(2), row(3));
}

float QRT4x4Matrix::GetLargestScaling() const
{
    const QRTMathVectorf x(_elements.m), y(_elements.m + 4), z(_elements.m + 8);
    const float xx = x * x, yy = y * y, zz = z * z;
    constexpr float Rounding = 1.00001f; // the mean of the squares is larger as soon as one of them differs
    if (xx + yy + zz <= 3 * Rounding * _scaling * _scaling)
        return _scaling;
    const float xy = std::abs(x * y), yz = std::abs(y * z), zx = std::abs(z * x);
    // An upper bound for the largest stretch, found without computing eigenvalues: the largest row
    // sum of the products between the rows. For the rows (1, 0, 0), (1, 1, 0) and (0, 0, 1) the
    // sums are 2, 3 and 1, which gives 1.73, while the true value is 1.62. A sphere scaled by this
    // may get too large, but not too small.
    return std::sqrt(std::max({xx + xy + zx, yy + yz + xy, zz + zx + yz}));
}

QRTMathTransformation QRT4x4Matrix::GetTransformation() const
{
    const auto row = [&](int i) { return QRTMathVector(QRTMathVectorf(_elements.m + 4 * i)); };
    return {QRTMath3x3Matrix(row(0), row(1), row(2)), row(3)};
}

/// Turns about z in a frame whose third axis is the rotation's: into the frame, turn, and back.
void QRT4x4Matrix::SetRotation(const QRTMathDirectionf& axis, const QRTMathPointf& centre, float angle)
{
    const float r = std::sqrt(axis.x * axis.x + axis.y * axis.y);
    QRT4x4Matrix frame;
    // The axis runs along z, and dividing by r would fail or magnify rounding. Moving the centre
    // is enough then, and an axis that points down turns the other way round.
    if (r < QRTGetDefaultTolerance().angle) {
        frame.SetTranslation(QRTMathVectorf(centre));
        if (axis.z <= 0)
            angle = -angle;
    } else {
        frame =
            QRT4x4Matrix(QRTMathVectorf(-axis.y / r, axis.x / r, 0),
                         QRTMathVectorf(-axis.z * axis.x / r, -axis.z * axis.y / r, r), axis, QRTMathVectorf(centre));
    }
    const auto cosine = static_cast<float>(std::cos(double{angle}));
    const auto sine = static_cast<float>(std::sin(double{angle}));
    const QRT4x4Matrix turn(QRTMathVectorf(cosine, -sine, 0), QRTMathVectorf(sine, cosine, 0), QRTMathVectorf(0, 0, 1),
                            QRTMathVectorf());

    // The inverse takes the centre to the origin and the axis to z, and the frame takes both back,
    // so points on the axis stay where they are.
    frame.GetInvertedMatrix(*this);
    *this *= turn;
    *this *= frame;
    UpdateScaling();
}

namespace {

/// The signed determinant of what remains of the 4x4 matrix without one row and one column.
float Cofactor(const float m[16], int row, int column)
{
    // Skips the row or column that is left out: without 1, the indices 0, 1, 2 become 0, 2, 3.
    const auto other = [](int i, int taken) { return i < taken ? i : i + 1; };
    const auto at = [&](int r, int c) { return m[4 * other(r, row) + other(c, column)]; };
    const float minor = at(0, 0) * (at(1, 1) * at(2, 2) - at(1, 2) * at(2, 1)) -
                        at(0, 1) * (at(1, 0) * at(2, 2) - at(1, 2) * at(2, 0)) +
                        at(0, 2) * (at(1, 0) * at(2, 1) - at(1, 1) * at(2, 0));
    return (row + column) % 2 ? -minor : minor;
}

} // namespace

void QRT4x4Matrix::ComputeInverseTransposeThirdColumnNormalized(float column[4]) const
{
    const float* const m = _elements.m;
    // This is the answer for a matrix that has no inverse, or whose values have no length to
    // divide by.
    std::fill_n(column, 3, 0.0f);
    column[3] = 1;

    float determinant = 0;
    for (int i = 0; i < 4; ++i)
        determinant += m[i] * Cofactor(m, 0, i);
    if (determinant == 0)
        return;

    float values[4]; // third row of the inverse
    for (int i = 0; i < 4; ++i)
        values[i] = Cofactor(m, i, 2) / determinant;
    const float squaredLength = values[0] * values[0] + values[1] * values[1] + values[2] * values[2];
    if (squaredLength == 0)
        return;

    // Only the first three values get length 1 together; the fourth is scaled along with them. A
    // matrix that doubles z gives 0, 0, 0.5, 0, and so the column 0, 0, 1, 0.
    const auto factor = static_cast<float>(1 / std::sqrt(double{squaredLength}));
    for (int i = 0; i < 4; ++i)
        column[i] = values[i] * factor;
}

void QRT4x4Matrix::Stream(QRTStreamer& stream, int) const
{
    _elements.Stream(stream);
}

void QRT4x4Matrix::UnStream(QRTStreamer& stream)
{
    _elements.UnStream(stream);
    // Only the elements were read, so the scaling still belongs to the old ones until this call.
    UpdateScaling();
}
