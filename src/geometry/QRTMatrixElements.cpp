/*
 * Inverts affine matrices by the cofactors of their 3x3 block, and streams the sixteen floats in
 * one fixed order for writing and reading.
 */
#include "geometry/QRTMatrixElements.h"

#include "mathematics/QRTTolerance.h"
#include "streams/QRTStreamer.h"

bool QRTMatrixElements::Invert(float determinant, QRTMatrixElements& inverse) const
{
    // Written as a negation so that a NaN determinant is refused too.
    if (!(std::abs(determinant) > QRTGetDefaultTolerance().determinant))
        return false;

    // The transposed cofactors of the 3x3 block, divided by its determinant, and the translation turned back by them.
    const float k = 1 / determinant;
    QRTMatrixElements result;
    result.SetRow(0, (m[5] * m[10] - m[6] * m[9]) * k, (m[9] * m[2] - m[10] * m[1]) * k,
                  (m[6] * m[1] - m[5] * m[2]) * k, 0);
    result.SetRow(1, (m[8] * m[6] - m[4] * m[10]) * k, (m[10] * m[0] - m[8] * m[2]) * k,
                  (m[4] * m[2] - m[6] * m[0]) * k, 0);
    result.SetRow(2, (m[4] * m[9] - m[8] * m[5]) * k, (m[8] * m[1] - m[9] * m[0]) * k, (m[5] * m[0] - m[4] * m[1]) * k,
                  0);
    // Needs the three rows above. Doubling with a translation of 6 has 0.5 in its inverse, so the
    // translation becomes -3.
    const Row translation = -result.TransformVector(m[12], m[13], m[14]);
    result.SetRow(3, translation[0], translation[1], translation[2], 1);
    // Only now, so that `inverse` may be this matrix itself.
    inverse = result;
    return true;
}

void QRTMatrixElements::Stream(QRTStreamer& stream) const
{
    stream.WriteFloat(m, 16);
}

void QRTMatrixElements::UnStream(QRTStreamer& stream)
{
    stream.ReadFloat(m, 16);
}
