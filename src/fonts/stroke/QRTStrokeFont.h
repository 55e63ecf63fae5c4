#pragma once

#include "fonts/QRTFont.h"

/// A font of single lines, which needs neither filling nor tessellation. Its file is a text that describes the pen's
/// moves on a grid.
class QRTStrokeFont : public QRTFont
{
public:
    explicit QRTStrokeFont(int index); ///< empty until its file is read

    /// Reads the whole file. A damaged one raises a QRTFontResourceError that names the line.
    void ReadStrokeFontFile();

    HRESULT GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                            QRT2DGeomTextPolylineList& list) override;
    void MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes,
                       QRTInternal::LetterCell& cell) override;
    using QRTFont::AppendLetter;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextPolylineList& list) override;

    bool IsAsian() const { return _isAsian; }                      ///< it has double-byte glyph sets
    bool HasHangul() const { return _hasHangul; }                  ///< Korean ones beside Japanese ones
    char16_t GetWidestKatakana() const { return _widestKatakana; } ///< among the half-width ones; 0: none
    char16_t GetWidestHangul() const { return _widestHangul; }

    /// Adapts a character's sides in fixed pitch, where they are those of the font's cell: in a font with double-byte sets
    /// half-width characters get the width of their widest relative, and Latin ones without Korean beside them their own.
    void AdjustFixedPitch(char16_t code, int& right, int& left) const;

private:
    void ChooseDefaultCharacter();
    void FindDoubleByteSets();
    char16_t FindWidest(char16_t first, char16_t last) const;

    bool _isAsian = false, _hasHangul = false;
    char16_t _widestKatakana = 0, _widestHangul = 0;
};
