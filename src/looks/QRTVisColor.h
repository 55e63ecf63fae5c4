/*
 * Keeps a colour as one 32-bit number, with red in the highest byte and alpha in the lowest. The
 * setters and the constructor from four numbers go through SetChannel, which limits each value, so
 * one channel can't spill into another. Only the constructor from a packed number stores its value
 * directly.
 */
#pragma once

#include <cstdint>

// Only declared here, because QRTVisColorf.h includes this header.
class QRTVisColorf;

/// A colour of four bytes, as QRTGraphicAttributeSet keeps it. Values are limited to 0 … 255.
class QRTVisColor
{
public:
    constexpr QRTVisColor() = default; ///< opaque white
    constexpr QRTVisColor(int red, int green, int blue, int alpha) { SetRGBA(red, green, blue, alpha); }
    // Takes the number as it is: 0xFF000080 is red 255 and alpha 128.
    explicit constexpr QRTVisColor(std::uint32_t rgba) : _rgba(rgba) {}
    explicit QRTVisColor(const QRTVisColorf& color);
    QRTVisColor& operator=(const QRTVisColorf& color) { return *this = QRTVisColor(color); }

    constexpr std::uint32_t Color() const { return _rgba; } ///< the colour as 0xRRGGBBAA
    // The narrow result type cuts off the channels above, so the getters need no mask.
    constexpr std::uint8_t Red() const { return _rgba >> RedShift; }
    constexpr std::uint8_t Green() const { return _rgba >> GreenShift; }
    constexpr std::uint8_t Blue() const { return _rgba >> BlueShift; }
    constexpr std::uint8_t Alpha() const { return _rgba; }

    constexpr void SetRed(int value) { SetChannel(RedShift, value); }
    constexpr void SetGreen(int value) { SetChannel(GreenShift, value); }
    constexpr void SetBlue(int value) { SetChannel(BlueShift, value); }
    constexpr void SetAlpha(int value) { SetChannel(0, value); }
    constexpr void SetRGB(int red, int green, int blue)
    {
        SetRed(red);
        SetGreen(green);
        SetBlue(blue);
    }
    constexpr void SetRGBA(int red, int green, int blue, int alpha)
    {
        SetRGB(red, green, blue);
        SetAlpha(alpha);
    }

    constexpr bool operator==(const QRTVisColor&) const = default;

    void AlphaBlend(const QRTVisColor& source); ///< lays another colour over this one
    std::uint8_t Luminance() const;
    void Desaturate(); ///< makes it a grey that is as bright, and keeps alpha

    static constexpr float GetRatioToFloat() { return 1.0f / 255; }

private:
    static constexpr int RedShift = 24, GreenShift = 16, BlueShift = 8;

    // Clears one byte and puts the limited value there. Setting green to 300 in 0x11223344 gives
    // 0x11FF3344.
    constexpr void SetChannel(int shift, int value)
    {
        const std::uint32_t byte = value < 0 ? 0 : value > 255 ? 255 : value;
        _rgba = (_rgba & ~(0xFFu << shift)) | byte << shift;
    }

    std::uint32_t _rgba = 0xFFFFFFFF;
};
