/*
 * Computes angles, parallelism and extreme lengths of vectors without letting squares overflow or
 * vanish. Level scales a vector by a power of two before it is squared or multiplied, and the
 * exponent is put back only where the true length is wanted. `Length` and `Normalize` in the
 * header handle ordinary squares themselves and come here for the others.
 */
#include "mathematics/QRTMathVector.h"

#include "mathematics/QRTMathConstants.h"
#include "mathematics/QRTTolerance.h"

namespace {

/// The vector times the power of two that brings its largest component between 1 and 2: no digit is rounded, and no
/// square vanishes or overflows afterwards. Null and infinite vectors stay as they are.
template <class Vector>
Vector Level(const Vector& vector, int& exponent)
{
    constexpr int Size = sizeof(Vector) / sizeof(vector.x);
    exponent = 0;
    auto largest = std::abs(vector.x);
    for (int i = 1; i < Size; ++i)
        largest = std::max(largest, std::abs(vector[i]));
    if (largest == 0 || !std::isfinite(largest))
        return vector;

    // For (6, 8) the exponent is 3 and the result (0.75, 1).
    exponent = std::ilogb(largest);
    Vector levelled;
    for (int i = 0; i < Size; ++i)
        levelled[i] = std::scalbn(vector[i], -exponent);
    return levelled;
}

template <class Vector>
Vector Level(const Vector& vector)
{
    int exponent;
    return Level(vector, exponent);
}

template <class Vector>
auto GetExtremeLength(const Vector& vector)
{
    int exponent;
    const Vector levelled = Level(vector, exponent);
    // A length grows in step with its vector, so the exponent is applied once, after the root:
    // (0.75, 1) has length 1.25, and times 8 that is 10.
    return std::scalbn(std::sqrt(levelled.SquaredLength()), exponent);
}

template <class Vector>
void NormalizeLevelled(Vector& vector)
{
    const Vector levelled = Level(vector);
    const auto squared = levelled.SquaredLength();
    // Null and infinite vectors fail this test and stay unchanged. The exponent isn't needed,
    // since scaling doesn't change the direction.
    if (squared > 0 && std::isfinite(squared))
        vector = levelled / std::sqrt(squared);
}

// The squared cross product is the product of the squared lengths times the squared sine, so no
// root is needed. At an angle of 1e-7 between unit vectors, 1e-14 doesn't exceed 1e-12: parallel.
// A null vector compares 0 with 0 and counts as parallel too.
bool IsSmallSine(double squaredCross, double squaredLengths)
{
    const double tolerance = QRTGetDefaultTolerance().angle;
    return !(squaredCross > tolerance * tolerance * squaredLengths); // also when one is not finite
}

} // namespace

// Angles are taken in double, also between floats: their products are exact there, so equal vectors give exactly 0.

template <class T>
int QRTVector3<T>::IsParallel(const QRTVector3& other) const
{
    const QRTMathVector a = Level(QRTMathVector(*this)), b = Level(QRTMathVector(other));
    return IsSmallSine((a ^ b).SquaredLength(), a.SquaredLength() * b.SquaredLength());
}

template <class T>
double QRTVector3<T>::AngleTo(const QRTVector3& other) const
{
    const QRTMathVector a = Level(QRTMathVector(*this)), b = Level(QRTMathVector(other));
    // A null vector can give a dot product of -0, for which atan2 would answer π.
    if (a == QRTMathVector() || b == QRTMathVector())
        return 0;
    // Both arguments carry the same factor, the product of the lengths, which cancels. Near 0 and
    // π this stays precise where an arc cosine would lose digits.
    return std::atan2((a ^ b).Length(), a * b);
}

template <class T>
double QRTVector3<T>::AngleTo(const QRTVector3& other, const QRTVector3& axis) const
{
    const double angle = AngleTo(other);
    const QRTMathVector normal = Level(QRTMathVector(*this)) ^ Level(QRTMathVector(other));
    // Opposite vectors keep +π whichever way rounding tilts the normal.
    return Level(QRTMathVector(axis)) * normal < 0 && angle < QRTPI ? -angle : angle;
}

template <class T>
T QRTVector3<T>::ExtremeLength() const
{
    return GetExtremeLength(*this);
}

template <class T>
void QRTVector3<T>::NormalizeExtreme()
{
    NormalizeLevelled(*this);
}

template <class T>
int QRTVector2<T>::IsParallel(const QRTVector2& other) const
{
    const QRTMathVector2D a = Level(QRTMathVector2D(*this)), b = Level(QRTMathVector2D(other));
    const double cross = a ^ b;
    return IsSmallSine(cross * cross, a.SquaredLength() * b.SquaredLength());
}

template <class T>
double QRTVector2<T>::AngleTo(const QRTVector2& other) const
{
    const QRTMathVector2D a = Level(QRTMathVector2D(*this)), b = Level(QRTMathVector2D(other));
    if (a == QRTMathVector2D() || b == QRTMathVector2D())
        return 0;
    const double angle = std::atan2(a ^ b, a * b);
    // The cross product of (-1,0) and (1,0) is -0, which makes atan2 return -π.
    return angle == -QRTPI ? QRTPI : angle;
}

template <class T>
T QRTVector2<T>::ExtremeLength() const
{
    return GetExtremeLength(*this);
}

template <class T>
void QRTVector2<T>::NormalizeExtreme()
{
    NormalizeLevelled(*this);
}

// The members defined above exist only for the types listed here.
template class QRTVector3<float>;
template class QRTVector3<double>;
template class QRTVector2<float>;
template class QRTVector2<double>;
