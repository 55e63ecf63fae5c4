#pragma once

inline constexpr double QRTPI = 3.14159265358979323846;
inline constexpr double QRT2PI = 2 * QRTPI;
inline constexpr double QRTDegreeToRadian = QRTPI / 180; ///< a factor
inline constexpr double QRTEpsilon = 1e-12;              ///< a length that can still be divided by
