#pragma once

#include "mathematics/QRTMathVector.h"

class QRTVisInfiniteBackground;
class QRTVisInfinitePlane;
class QRTVisPlaneEnvData;
struct QRTVisBackgroundEnvExtendedData;
struct QRTVisLightEnvExtendedData;

namespace QRTInternal {

// With a reference for the caller; null: there is nothing to show.
QRTVisInfiniteBackground* BuildBackground(const QRTVisBackgroundEnvExtendedData& background,
                                          const QRTMathVectorf& up); ///< by its type; images stand upright
QRTVisInfiniteBackground* BuildLightBackground(const QRTVisLightEnvExtendedData& light,
                                               const QRTVisPlaneEnvData& ground);
QRTVisInfiniteBackground* BuildGroundBackground(const QRTVisInfinitePlane& plane, const QRTVisPlaneEnvData& ground);

} // namespace QRTInternal
