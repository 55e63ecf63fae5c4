#include "fonts/stroke/QRTStrokeFont.h"

#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/stroke/QRTStrokeGlyph.h"

#include <cmath>
#include <numbers>

namespace {

constexpr char16_t FirstKatakana = 0xFF61, LastKatakana = 0xFF9F; // half-width ones
constexpr char16_t FirstHangul = 0xFFA0, LastHangul = 0xFFDC;

QRTMathVector2Df MakeVector(float length, float angle)
{
    return {length * std::cos(angle), length * std::sin(angle)};
}

} // namespace

QRTStrokeFont::QRTStrokeFont(int index) : QRTFont(index) {}

char16_t QRTStrokeFont::FindWidest(char16_t first, char16_t last) const
{
    int widest = -1;
    char16_t found = 0;
    for (char16_t code = first; code <= last; ++code)
        if (const QRTGlyphEntry* entry = GetGlyphEntry(code)) {
            const QRTGlyph::GlyphBox& box = entry->Glyph->Box;
            if (box.Right - box.Left > widest) {
                widest = box.Right - box.Left;
                found = code;
            }
        }
    return found;
}

void QRTStrokeFont::FindDoubleByteSets()
{
    constexpr char16_t Japanese = 0x672D, Korean = 0xAC1D, Chinese[] = {0x5F1B, 0x96F9}; // one character of each
    _isAsian =
        GetGlyphEntry(Japanese) || GetGlyphEntry(Korean) || GetGlyphEntry(Chinese[0]) || GetGlyphEntry(Chinese[1]);
    if (_isAsian)
        SetFontType(QRTFontTypeNotSet);
    _hasHangul = GetGlyphEntry(Japanese) && GetGlyphEntry(Korean);
    _widestKatakana = FindWidest(FirstKatakana, LastKatakana);
    _widestHangul = FindWidest(FirstHangul, LastHangul);
}

void QRTStrokeFont::AdjustFixedPitch(char16_t code, int& right, int& left) const
{
    if (!_isAsian)
        return;
    const bool isKatakana = code >= FirstKatakana && code <= LastKatakana;
    if (isKatakana || (code >= FirstHangul && code <= LastHangul)) {
        if (const QRTGlyphEntry* widest = GetGlyphEntry(isKatakana ? _widestKatakana : _widestHangul)) {
            const int middle = (right + left) / 2, half = (widest->Glyph->Box.Right - widest->Glyph->Box.Left) / 2;
            right = middle + half;
            left = middle - half;
        }
    } else if (const QRTGlyphEntry* entry = GetGlyphEntry(code); entry && code < 0x80 && !_hasHangul) {
        right = entry->Glyph->Box.Right;
        left = entry->Glyph->Box.Left;
    }
}

HRESULT QRTStrokeFont::GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                                       QRT2DGeomTextPolylineList& list)
{
    enum Path { Down = 1, ToTheLeft = 2, Up = 3 };
    constexpr float HalfTurn = std::numbers::pi_v<float>;
    constexpr int Proportional = 1;
    list.Clear();
    if (!_DefaultGlyph)
        return E_FAIL;

    const bool isProportional = (_Pitch == -1 ? attributes.PitchMode : _Pitch) == Proportional;
    const bool isColumn = attributes.Path == Down || attributes.Path == Up;
    const float direction = (isColumn ? attributes.AxisAngle : attributes.AngleRadians) +
                            (attributes.Path == Down || attributes.Path == ToTheLeft ? HalfTurn : 0);
    const float spacing = static_cast<float>(_Units) * attributes.Spacing;

    QRTMathPoint2Df pen;
    QRTGlyph::GlyphBox former;
    for (int i = 0; i < text.GetLengthInChar(); ++i) {
        const QRTGlyphEntry* entry = GetGlyphEntry(text[i]);
        const auto& glyph = static_cast<const QRTStrokeGlyph&>(entry ? *entry->Glyph : *_DefaultGlyph);
        QRTGlyph::GlyphBox box = glyph.Box;
        if (!isProportional) {
            box.Right = _CellRight;
            box.Left = _CellLeft;
            AdjustFixedPitch(text[i], box.Right, box.Left);
        }
        if (i > 0) {
            float distance;
            switch (attributes.Path) {
            case Down:
                distance = (spacing - static_cast<float>(former.Bottom - box.Top)) * attributes.ScaleY;
                break;
            case Up:
                distance = (spacing + static_cast<float>(former.Top - box.Bottom)) * attributes.ScaleY;
                break;
            case ToTheLeft:
                distance =
                    spacing * attributes.SpacingScale + static_cast<float>(box.Right - former.Left) * attributes.ScaleX;
                break;
            default:
                distance =
                    spacing * attributes.SpacingScale + static_cast<float>(former.Right - box.Left) * attributes.ScaleX;
            }
            pen += MakeVector(distance, direction);
        }
        QRTMathPoint2Df place = pen;
        if (isColumn) // its characters stand centred
            place += MakeVector(static_cast<float>(box.Left + box.Right) * -0.5f * attributes.ScaleX,
                                attributes.AngleRadians);
        glyph.AppendPolylines(place.Data(), attributes.Matrix, list);
        former = box;
    }
    return S_OK;
}
