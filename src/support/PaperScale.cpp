/*
 * Converts line thicknesses and the least letter height into pixels, for pictures finer or coarser
 * than the screen.
 */
#include "support/PaperScale.h"

#include "settings/QRTLineSettings.h"
#include "settings/QRTVizDisplayContext.h"
#include "support/QRTSupport.h"

#include <algorithm>
#include <cmath>

namespace QRTInternal {

float GetPaperScale(float pixelsPerMillimetre)
{
    // Measured once, at the first call, from a throwaway support.
    static const float ofScreens = QRTSupport(1, 1, nullptr).GetMMInSupportUnit();
    constexpr float Nearly = 0.1f; // screens differ a little
    const float scale = ofScreens > 0 ? pixelsPerMillimetre / ofScreens : 1;
    // If screens have 4 pixels per millimetre, 4.2 gives 1.05 and so 1, while 12 gives 3. The
    // negated test turns NaN into 1 as well.
    return std::abs(scale - 1) < Nearly || !(scale > 0) ? 1 : scale;
}

float GetLineWidth(const QRTSupport& support, int thickness, int pixelSize)
{
    const QRTVizDisplayContext* const context = support.GetDisplayContext();
    const float pixelsPerMillimetre = support.GetMMInSupportUnit(), size = static_cast<float>(pixelSize);
    if (support.IsOfPaper()) {
        const float millimetres = context ? context->GetThicknessInMM(thickness) : QRTGetMMThickness(thickness, 1);
        // 0.35 mm at 12 pixels per millimetre is 4.2 pixels, or 2.1 squares of 2, rounded to 2.
        // The thinnest line still gets 1.
        return std::max(std::round(millimetres * pixelsPerMillimetre / size), 1.f);
    }
    const auto pixels = context ? context->GetThicknessInPixel(thickness) : QRTGetPixelThickness(thickness, 1);
    return GetPaperScale(pixelsPerMillimetre) / size * static_cast<float>(pixels);
}

float GetSmallestReadable(float pixelsPerMillimetre)
{
    constexpr float Millimetres = 1.5f;
    // Dividing by the scale gives 6 at 12 pixels per millimetre, the same as at 4 on the screen.
    return Millimetres * pixelsPerMillimetre / GetPaperScale(pixelsPerMillimetre);
}

} // namespace QRTInternal
