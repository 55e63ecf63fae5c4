/*
 * Keeps one scale for the whole program in an atomic, so that reading and setting it take no lock.
 */
#include "mathematics/QRTGeometrySessionScale.h"

#include <atomic>

namespace {

std::atomic<double> sessionScale = 1;

} // namespace

double QRTGeometrySessionScale::GetSessionScale()
{
    return sessionScale;
}

int QRTGeometrySessionScale::IsStandardScaleSession()
{
    return sessionScale == 1;
}

void QRTGeometrySessionScale::SetSessionScale(double scale)
{
    sessionScale = scale;
}
