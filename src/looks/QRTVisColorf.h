/*
 * Holds a colour as four floats and does arithmetic on it, for results that bytes would round.
 * Operators with a new result return it through the limiting constructor, while compound ones
 * store through SetRGBA, which limits nothing. Byte colours are first converted to this type, so
 * both kinds share the same arithmetic.
 */
#pragma once

#include "looks/QRTVisColor.h"

#include <algorithm>

/// A colour of four floats from 0 to 1. The constructor, and operators that make a new colour, limit values to that range. Setters,
/// and operators that change a colour, don't.
class QRTVisColorf
{
public:
    constexpr QRTVisColorf() = default; ///< opaque white
    constexpr QRTVisColorf(float red, float green, float blue, float alpha)
        : _red(Clamp(red)), _green(Clamp(green)), _blue(Clamp(blue)), _alpha(Clamp(alpha))
    {}
    // Needs no Clamp, since a byte divided by 255 stays within 0 … 1.
    explicit constexpr QRTVisColorf(const QRTVisColor& color)
        : _red(ToFloat(color.Red())),
          _green(ToFloat(color.Green())),
          _blue(ToFloat(color.Blue())),
          _alpha(ToFloat(color.Alpha()))
    {}
    constexpr QRTVisColorf& operator=(const QRTVisColor& color) { return *this = QRTVisColorf(color); }

    constexpr float Red() const { return _red; }
    constexpr float Green() const { return _green; }
    constexpr float Blue() const { return _blue; }
    constexpr float Alpha() const { return _alpha; }

    constexpr void SetRed(float value) { _red = value; }
    constexpr void SetGreen(float value) { _green = value; }
    constexpr void SetBlue(float value) { _blue = value; }
    constexpr void SetAlpha(float value) { _alpha = value; }
    // Leaves alpha as it is.
    constexpr void SetRGB(float red, float green, float blue)
    {
        _red = red;
        _green = green;
        _blue = blue;
    }
    constexpr void SetRGBA(float red, float green, float blue, float alpha)
    {
        SetRGB(red, green, blue);
        _alpha = alpha;
    }

    // Colours that were computed in different ways may differ in the last bit and so be unequal.
    constexpr bool operator==(const QRTVisColorf&) const = default; // exact

    constexpr QRTVisColorf& operator*=(const QRTVisColorf& c)
    {
        SetRGBA(_red * c._red, _green * c._green, _blue * c._blue, _alpha * c._alpha);
        return *this;
    }
    // Half of opaque white is grey with alpha 0.5. To dim a colour but keep it opaque, set alpha
    // again afterwards.
    constexpr QRTVisColorf& operator*=(float factor) // also alpha
    {
        SetRGBA(_red * factor, _green * factor, _blue * factor, _alpha * factor);
        return *this;
    }
    // Sums may pass 1 and are kept: 0.8 += 0.5 gives 1.3, where + would give 1. So several colours
    // can be added up before anything is cut off.
    constexpr QRTVisColorf& operator+=(const QRTVisColorf& c)
    {
        SetRGBA(_red + c._red, _green + c._green, _blue + c._blue, _alpha + c._alpha);
        return *this;
    }
    constexpr QRTVisColorf& operator+=(float value) // to every channel
    {
        SetRGBA(_red + value, _green + value, _blue + value, _alpha + value);
        return *this;
    }
    // The conversion makes 255 the factor 1, so multiplying by opaque white changes nothing.
    constexpr QRTVisColorf& operator*=(const QRTVisColor& color) { return *this *= QRTVisColorf(color); }
    constexpr QRTVisColorf& operator+=(const QRTVisColor& color) { return *this += QRTVisColorf(color); }

    friend constexpr QRTVisColorf operator*(const QRTVisColorf& a, const QRTVisColorf& b)
    {
        return {a._red * b._red, a._green * b._green, a._blue * b._blue, a._alpha * b._alpha};
    }
    friend constexpr QRTVisColorf operator*(const QRTVisColorf& c, float factor)
    {
        return {c._red * factor, c._green * factor, c._blue * factor, c._alpha * factor};
    }
    friend constexpr QRTVisColorf operator+(const QRTVisColorf& a, const QRTVisColorf& b)
    {
        return {a._red + b._red, a._green + b._green, a._blue + b._blue, a._alpha + b._alpha};
    }
    // Alpha is subtracted too: the difference of two opaque colours has alpha 0. Negative
    // differences become 0.
    friend constexpr QRTVisColorf operator-(const QRTVisColorf& a, const QRTVisColorf& b)
    {
        return {a._red - b._red, a._green - b._green, a._blue - b._blue, a._alpha - b._alpha};
    }

    /// Lays the source over this colour.
    constexpr void AlphaBlend(const QRTVisColorf& source)
    {
        // A source with alpha 1 replaces this colour, and one with alpha 0 leaves it. Red 1 with
        // alpha 0.5 over an opaque colour with red 0 gives red 0.5 and alpha 0.5 * 1 + 0.5 * 0.5 =
        // 0.75.
        const float a = source._alpha, rest = 1 - a;
        SetRGBA(a * source._red + rest * _red, a * source._green + rest * _green, a * source._blue + rest * _blue,
                rest * _alpha + a * a);
    }
    // The weights add up to 1, so a grey has its own value as luminance. Values that setters put
    // outside 0 … 1 can take the result outside, too.
    constexpr float Luminance() const { return 0.587f * _green + 0.299f * _red + 0.114f * _blue; }

    /// Limits the value to 0 … 1. NaN becomes 0.
    static constexpr float Clamp(float value) { return value > 0 ? std::min(value, 1.0f) : 0; }

private:
    static constexpr float ToFloat(std::uint8_t byte) { return byte * QRTVisColor::GetRatioToFloat(); }

    float _red = 1, _green = 1, _blue = 1, _alpha = 1;
};
