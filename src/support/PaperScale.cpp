#include "support/PaperScale.h"

#include "support/QRTSupport.h"

#include <cmath>

namespace QRTInternal {

float GetPaperScale(float pixelsPerMillimetre)
{
    static const float ofScreens = QRTSupport(1, 1, nullptr).GetMMInSupportUnit();
    constexpr float Nearly = 0.1f; // screens differ a little
    const float scale = ofScreens > 0 ? pixelsPerMillimetre / ofScreens : 1;
    return std::abs(scale - 1) < Nearly || !(scale > 0) ? 1 : scale;
}

float GetSmallestReadable(float pixelsPerMillimetre)
{
    constexpr float Millimetres = 1.5f;
    return Millimetres * pixelsPerMillimetre / GetPaperScale(pixelsPerMillimetre);
}

} // namespace QRTInternal
