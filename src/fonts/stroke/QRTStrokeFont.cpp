/*
 * Measures and draws text with glyphs that are open polylines. The general work on text stays with
 * QRTFont; this class corrects the sides of letters in fixed pitch and hands the strokes of each
 * glyph to the list. It relies on what reading the font file leaves behind: the glyph entries, the
 * default glyph and the results of FindDoubleByteSets.
 */
#include "fonts/stroke/QRTStrokeFont.h"

#include "fonts/LetterCell.h"
#include "fonts/QRT2DGeomTextAttributeSet.h"
#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/TextLayout.h"
#include "fonts/stroke/QRTStrokeGlyph.h"

using namespace QRTInternal;

namespace {

constexpr char16_t FirstKatakana = 0xFF61, LastKatakana = 0xFF9F; // half-width ones
constexpr char16_t FirstHangul = 0xFFA0, LastHangul = 0xFFDC;

} // namespace

QRTStrokeFont::QRTStrokeFont(int index) : QRTFont(index) {}

char16_t QRTStrokeFont::FindWidest(char16_t first, char16_t last) const
{
    // Starting at -1 lets even a glyph of width 0 be found; of several equally wide ones the first
    // stays. The loop needs a last code below 0xFFFF, as a char16_t would otherwise wrap around
    // and never pass it.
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
    // One of the sample characters is enough to make the font Asian, while Hangul needs the
    // Japanese and the Korean one together.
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
            // The middle of the cell stays and the width changes: sides of 10 and -10 with a
            // widest box of 13 give a half of 6, thus 6 and -6.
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
    // Without a default glyph no file has been read yet, since reading one either sets it or
    // raises an error.
    if (_DefaultGlyph)
        return QRTFont::GetTextPolyLine(text, attributes, list);
    list.Clear();
    return E_FAIL;
}

void QRTStrokeFont::MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes, LetterCell& cell)
{
    constexpr int Proportional = 1;
    constexpr unsigned VersionWithWideSpacing = 1000;
    // Taken before the call below, which gets the cell to change.
    const char16_t code = cell.code;
    QRTFont::MeasureLetter(next, attributes, cell);
    if ((_Pitch == -1 ? attributes.PitchMode : _Pitch) != Proportional)
        AdjustFixedPitch(code, cell.right, cell.left);
    if (attributes.Version == VersionWithWideSpacing && attributes.Path == ToTheRight)
        cell.spacingRatio = attributes.WidthRatio;
}

void QRTStrokeFont::AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                                 QRT2DGeomTextPolylineList& list)
{
    const QRTGlyphEntry* entry = GetGlyphEntry(code);
    // A code without an entry is drawn as the default glyph. The cast holds because the file
    // reader stores stroke glyphs and no others.
    if (const QRTGlyph* glyph = entry ? entry->Glyph.get() : _DefaultGlyph)
        static_cast<const QRTStrokeGlyph*>(glyph)->AppendPolylines(origin, matrix, list);
}
