/*
 * Turns float colours into bytes, and blends and greys byte colours.
 */
#include "looks/QRTVisColor.h"

#include "looks/QRTVisColorf.h"

namespace {

/// Truncates; what is no number is 0.
int ToByte(float value)
{
    // Limited before the cast, as casting a float that int can't hold is undefined. 0.5 * 255 =
    // 127.5 gives 127.
    return value > 0 ? static_cast<int>(std::min(value, 255.0f)) : 0;
}

} // namespace

QRTVisColor::QRTVisColor(const QRTVisColorf& color)
    : QRTVisColor(ToByte(color.Red() * 255), ToByte(color.Green() * 255), ToByte(color.Blue() * 255),
                  ToByte(color.Alpha() * 255))
{}

void QRTVisColor::AlphaBlend(const QRTVisColor& source)
{
    // Alpha is mixed like the rest. With source alpha 128, 200 over 100 gives 150.
    const float f = source.Alpha() * GetRatioToFloat();
    const auto mix = [f](std::uint8_t over, std::uint8_t under) { return ToByte(over * f + under * (1 - f)); };
    SetRGBA(mix(source.Red(), Red()), mix(source.Green(), Green()), mix(source.Blue(), Blue()),
            mix(source.Alpha(), Alpha()));
}

std::uint8_t QRTVisColor::Luminance() const
{
    return ToByte(0.299f * Red() + 0.587f * Green() + 0.114f * Blue());
}

void QRTVisColor::Desaturate()
{
    const std::uint8_t grey = Luminance();
    SetRGB(grey, grey, grey);
}
