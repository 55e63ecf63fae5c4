/*
 * Converts colours through four float functions, FromHSL, FromHSV, ToHSL and ToHSV, which clamp
 * their input themselves. The exported functions pick one of these and hand it to Convert, where
 * the argument types select the overloads of ToFloat and Store that scale integers by 255. Hue is
 * a fraction of the full circle throughout, except for one function that returns degrees.
 */
#include "looks/QRTConvertColor.h"

#include "looks/QRTVisColorf.h"

#include <algorithm>

namespace {

// Holds RGB, HSL or HSV in that order of letters, depending on the function that fills it.
struct Triple
{
    float a, b, c;
};

Triple Clamp(float a, float b, float c)
{
    return {QRTVisColorf::Clamp(a), QRTVisColorf::Clamp(b), QRTVisColorf::Clamp(c)};
}

/// One channel, a third of the hue circle apart from the next.
float Channel(float m1, float m2, float hue)
{
    // FromHSL shifts a hue between 0 and 1 by at most a third, so one turn brings it back into
    // range.
    if (hue < 0)
        hue += 1;
    else if (hue > 1)
        hue -= 1;
    // Over the circle a channel climbs from m1 to m2 in the first sixth, stays there until the
    // half, falls back by two thirds and then rests at m1.
    if (6 * hue < 1)
        return m1 + (m2 - m1) * 6 * hue;
    if (2 * hue < 1)
        return m2;
    if (3 * hue < 2)
        return m1 + (m2 - m1) * (4 - 6 * hue);
    return m1;
}

Triple FromHSL(float hue, float saturation, float lightness)
{
    const auto [h, s, l] = Clamp(hue, saturation, lightness);
    if (s == 0)
        return {l, l, l};
    // m2 is the largest channel and m1 the smallest, with the lightness halfway between. Hue 0,
    // saturation 1 and lightness 0.25 give m2 = 0.5 and m1 = 0, a dark red of 0.5, 0, 0.
    const float m2 = l <= 0.5f ? l * (1 + s) : l + s - l * s;
    const float m1 = 2 * l - m2;
    return {Channel(m1, m2, h + 1.0f / 3), Channel(m1, m2, h), Channel(m1, m2, h - 1.0f / 3)};
}

Triple FromHSV(float hue, float saturation, float value)
{
    const auto [h, s, v] = Clamp(hue, saturation, value);
    if (s == 0)
        return {v, v, v};
    // A full turn is the same as 0. Without this it would be sector 6 and fall into the default
    // case, which would make magenta of red.
    const float x = h == 1 ? 0 : 6 * h;
    const int sector = static_cast<int>(x);
    const float f = x - sector;
    // p is the lowest channel, q falls within a sector and t rises. At hue 1/12 with full
    // saturation and value, f is 0.5 and t too, which gives the orange 1, 0.5, 0.
    const float p = (1 - s) * v, q = (1 - f * s) * v, t = (1 - (1 - f) * s) * v;
    switch (sector) {
    case 0:
        return {v, t, p};
    case 1:
        return {q, v, p};
    case 2:
        return {p, v, t};
    case 3:
        return {p, q, v};
    case 4:
        return {t, p, v};
    default:
        return {v, p, q};
    }
}

/// Of a colour whose largest channel is `high`, by `range` above the smallest one.
float Hue(const Triple& color, float high, float range)
{
    const auto [r, g, b] = color;
    // The range must not be 0; both callers see to that. Red, green and blue sit at 0, 2 and 4
    // sixths. A hue just before red comes out negative and is turned once: 1, 0, 0.5 gives -0.5
    // sixths, so about 0.917.
    const float sixths = r == high ? (g - b) / range : g == high ? (b - r) / range + 2 : (r - g) / range + 4;
    const float hue = sixths / 6;
    return hue < 0 ? hue + 1 : hue > 1 ? hue - 1 : hue;
}

Triple ToHSL(float red, float green, float blue)
{
    const Triple color = Clamp(red, green, blue);
    // The overload for a list returns copies, so both values outlive the list.
    const auto [low, high] = std::minmax({color.a, color.b, color.c});
    const float sum = high + low, range = high - low;
    const float lightness = sum * 0.5f;
    if (range == 0)
        return {0, 0, lightness};
    // The divisor is the largest range possible at this lightness. It can't be 0 here, as black
    // and white have left with the greys above.
    return {Hue(color, high, range), range / (lightness <= 0.5f ? sum : 2 - sum), lightness};
}

Triple ToHSV(float red, float green, float blue)
{
    const Triple color = Clamp(red, green, blue);
    const auto [low, high] = std::minmax({color.a, color.b, color.c});
    // Black has to leave early, since the saturation is divided by the largest channel.
    if (high == 0)
        return {0, 0, 0};
    const float range = std::max(high - low, 0.000001f); // so a grey has a trace of saturation
    return {Hue(color, high, range), range / high, high};
}

void Store(const Triple& values, float* a, float* b, float* c)
{
    *a = values.a;
    *b = values.b;
    *c = values.c;
}

void Store(const Triple& values, int* a, int* b, int* c) ///< rounded
{
    // Adding a half before the cut rounds correctly because the converted values aren't negative:
    // 0.5 gives 128.
    const auto round = [](float value) { return static_cast<int>(value * 255.0 + 0.5); };
    *a = round(values.a);
    *b = round(values.b);
    *c = round(values.c);
}

float ToFloat(float value)
{
    return value;
}

float ToFloat(int value)
{
    return static_cast<float>(value / 255.0);
}

// All input is taken by value before anything is stored, so results may go into the variables that
// the input came from.
template <class From, class To>
void Convert(Triple (*convert)(float, float, float), From a, From b, From c, To* x, To* y, To* z)
{
    Store(convert(ToFloat(a), ToFloat(b), ToFloat(c)), x, y, z);
}

} // namespace

void QRTConvertFloatHSLToFloatRGB(float h, float s, float l, float* r, float* g, float* b)
{
    Convert(FromHSL, h, s, l, r, g, b);
}
void QRTConvertFloatHSVToFloatRGB(float h, float s, float v, float* r, float* g, float* b)
{
    Convert(FromHSV, h, s, v, r, g, b);
}
void QRTConvertFloatRGBToFloatHSL(float r, float g, float b, float* h, float* s, float* l)
{
    Convert(ToHSL, r, g, b, h, s, l);
}
void QRTConvertFloatRGBToFloatHSV(float r, float g, float b, float* h, float* s, float* v)
{
    Convert(ToHSV, r, g, b, h, s, v);
}

void QRTConvertFloatHSLToIntRGB(float h, float s, float l, int* r, int* g, int* b)
{
    Convert(FromHSL, h, s, l, r, g, b);
}
void QRTConvertFloatHSVToIntRGB(float h, float s, float v, int* r, int* g, int* b)
{
    Convert(FromHSV, h, s, v, r, g, b);
}
void QRTConvertFloatRGBToIntHSL(float r, float g, float b, int* h, int* s, int* l)
{
    Convert(ToHSL, r, g, b, h, s, l);
}
// The hue is scaled like the other channels, with 255 for the full circle: green comes out as 85,
// blue as 170.
void QRTConvertFloatRGBToIntHSV(float r, float g, float b, int* h, int* s, int* v)
{
    Convert(ToHSV, r, g, b, h, s, v);
}

void QRTConvertIntHSLToFloatRGB(int h, int s, int l, float* r, float* g, float* b)
{
    Convert(FromHSL, h, s, l, r, g, b);
}
void QRTConvertIntHSVToFloatRGB(int h, int s, int v, float* r, float* g, float* b)
{
    Convert(FromHSV, h, s, v, r, g, b);
}
void QRTConvertIntRGBToFloatHSL(int r, int g, int b, float* h, float* s, float* l)
{
    Convert(ToHSL, r, g, b, h, s, l);
}
void QRTConvertIntRGBToFloatHSV(int r, int g, int b, float* h, float* s, float* v)
{
    Convert(ToHSV, r, g, b, h, s, v);
}
void QRTConvertIntRBGToFloatHSV(int r, int g, int b, float* h, float* s, float* v)
{
    // Saturation and value stay between 0 and 1; pure green gives a hue of 1/3, then 120.
    Convert(ToHSV, r, g, b, h, s, v);
    *h *= 360;
}

void QRTConvertIntHSLToIntRGB(int h, int s, int l, int* r, int* g, int* b)
{
    Convert(FromHSL, h, s, l, r, g, b);
}
void QRTConvertIntHSVToIntRGB(int h, int s, int v, int* r, int* g, int* b)
{
    Convert(FromHSV, h, s, v, r, g, b);
}
void QRTConvertIntRGBToIntHSL(int r, int g, int b, int* h, int* s, int* l)
{
    Convert(ToHSL, r, g, b, h, s, l);
}
// Rounding to whole steps makes a round trip inexact: 255, 128, 0 has the hue 21, which leads back
// to 255, 126, 0.
void QRTConvertIntRGBToIntHSV(int r, int g, int b, int* h, int* s, int* v)
{
    Convert(ToHSV, r, g, b, h, s, v);
}
