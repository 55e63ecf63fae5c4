/*
 * Keeps a support's size and scale, and works out how many pixels a millimetre has and how wide a
 * pixel is for its height. ComputeVideoSize starts from usual values and replaces them only if the
 * screen may be asked and MeasurePixel finds a size; there the environment variables win over the
 * densities that the screen reports.
 */
#include "command/QRTRecord.h"
#include "support/QRTSupport.h"
#include "system/QRTCNumbers.h"
#include "system/QRTEnvironment.h"
#include "system/QRTProcess.h"
#include "window/QRTScreen.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>

// How large a support is, in pixels and on the screen.

namespace {

struct PixelSize // in millimetres; 0: not known
{
    float x = 0, y = 0;
    bool IsKnown() const { return x > 0 && y > 0; }
};

/// A recorded session must see the same sizes on every screen.
bool IsScreenAsked()
{
    static const bool isAsked = !QRTRecord::IsRecorded() && !QRTGetEnv("QRTForceVideoSize");
    // The first condition is settled once for the process, the batch mode is looked up at each
    // call.
    return isAsked && QRTSysGetBatchMode() != 2;
}

float ReadMillimetres(const char* variable)
{
    // Never read, but alive until the return: strtof takes its decimal sign from the current
    // locale. A variable that isn't set gives 0, which means not known.
    const QRTCNumbers pointed;
    const char* const text = QRTGetEnv(variable);
    return text ? std::strtof(text, nullptr) : 0;
}

/// For screens that tell nothing, or lie. The longer side counts as the width, however the screen is turned.
PixelSize GetSizeFromVariables(int width, int height)
{
    // Read once, so later changes of the environment have no effect. With 480 and 270 mm, a screen
    // of 1920 by 1080 pixels gives 0.25 mm both ways, and so does the same screen turned to 1080
    // by 1920.
    static const float widthMM = ReadMillimetres("QRTWidthMMOfScreen"),
                       heightMM = ReadMillimetres("QRTHeightMMOfScreen");
    static const int givenWidth = QRTGetEnvNumber("QRTWidthPixelOfScreen"),
                     givenHeight = QRTGetEnvNumber("QRTHeightPixelOfScreen");
    // The pixel counts replace the screen's only as a pair.
    if (givenWidth && givenHeight) {
        width = givenWidth;
        height = givenHeight;
    }
    if (width <= 0 || height <= 0)
        return {};
    return {widthMM / std::max(width, height), heightMM / std::min(width, height)};
}

PixelSize MeasurePixel()
{
    constexpr float MillimetresPerInch = 25.4f;
    int width, height, densityX, densityY;
    QRTGetScreenMeasures(width, height, densityX, densityY);
    const PixelSize given = GetSizeFromVariables(width, height);
    if (given.IsKnown() || densityX <= 0 || densityY <= 0)
        return given;
    // At 96 dots an inch a pixel has 25.4 / 96, about 0.265 mm.
    return {MillimetresPerInch / densityX, MillimetresPerInch / densityY};
}

} // namespace

void QRTSupport::GetWidthAndHeight(float& width, float& height) const
{
    width = _size.width;
    height = _size.height;
}

void QRTSupport::SetWidthAndHeight(float width, float height)
{
    _size.width = width;
    _size.height = height;
}

void QRTSupport::GetScale(float& x, float& y) const
{
    x = _size.scaleX;
    y = _size.scaleY;
}

void QRTSupport::SetScale(float x, float y)
{
    _size.scaleX = x;
    _size.scaleY = y;
}

void QRTSupport::ComputeVideoSize()
{
    constexpr float UsualPixelsPerMillimetre = 3.6f;
    constexpr std::uintptr_t NoScreen = 0xFFFFFFFF;
    _size.pixelsPerMillimetre = UsualPixelsPerMillimetre;
    _size.pixelRatio = 1;
    if (!IsScreenAsked() || reinterpret_cast<std::uintptr_t>(_display) == NoScreen)
        return;
    if (const PixelSize pixel = MeasurePixel(); pixel.IsKnown()) {
        // The finer direction sets the density: pixels of 0.25 by 0.2 mm give 5 for a millimetre
        // and a ratio of 1.25.
        _size.pixelsPerMillimetre = 1 / std::min(pixel.x, pixel.y);
        _size.pixelRatio = pixel.x / pixel.y;
    }
}
