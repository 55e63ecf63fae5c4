#pragma once

#include "fonts/QRT2DGeomTextLists.h"
#include "fonts/QRTOutlineFont.h"
#include "fonts/sfnt/QRTSfntFontInformation.h"
#include "system/QRTCollection.h"

#include <cstdio>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace QRTInternal {
class SfntFace;
}

class QRTTrueTypeGlyph;

/// A TrueType font as texts of old versions show it: glyph after glyph, without kerning. Newer texts get its OpenType
/// twin.
class QRTTrueTypeFont : public QRTOutlineFont
{
    QRTDeclareClass(QRTTrueTypeFont, QRTFont)
public:
    explicit QRTTrueTypeFont(int index);
    QRTTrueTypeFont();
    ~QRTTrueTypeFont() override;

    const QRTFontNames& GetNames() const { return _Names; }

    /// Never null; without a readable file it has no tables.
    const QRTInternal::SfntFace* GetFace() const override { return _Face.get(); }

    QRTTrueTypeGlyph* GetGlyph(char16_t code); ///< made on first request and kept
    HRESULT GetGlyphMetrics(char16_t code, int first[3], int second[3]);
    QRTRawCollPV GetGlyphOutlineW(char16_t code); ///< of QRTGlyphPoint, which stay the glyph's

    /// A text on a horizontal line in font units, which starts at the origin.
    HRESULT GetTextPolygon(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet& attributes,
                           QRT2DGeomTextTriPrimitiveList& list);
    HRESULT GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                            QRT2DGeomTextPolylineList& list) override;

    void MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes,
                       QRTInternal::LetterCell& cell) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextPolylineList& list) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextTriPrimitiveList& list) override;

    // Tables --------------------------------------------------------------------------------------------------------
    static HRESULT ReadNameTable(std::FILE* file, QRTUnicodeString& family, QRTUnicodeString& subfamily,
                                 QRTUnicodeString& unique, QRTUnicodeString& fullName,
                                 QRTUnicodeString& postScriptName);
    static HRESULT ReadOS2Table(std::FILE* file, int& weightClass, int& widthClass, std::uint32_t unicodeRanges[4]);
    static HRESULT ReadPostTable(std::FILE* file, int& italicAngle, int& underlinePosition, int& underlineThickness,
                                 int& isFixedPitch);
    using QRTFont::GetFontMetrics;
    /// A negative result only says that the font has no "PCLT" table when the other values are filled.
    HRESULT GetFontMetrics(std::FILE* file, TTFMetricsStruct& metrics);
    HRESULT GetCharBoundingBox(std::FILE* file, char16_t code, int& yMax, int& yMin, int& advance, int& left);

    // The registry's share ------------------------------------------------------------------------------------------
    static void sInitializeTrueTypeStaticData();
    static void sResetTrueTypeEnvironment();
    static void sComputeTrueTypeFontGeneralInformation();
    static void ReadTableData(int row);

    static std::vector<EnvTrueTypeFontGeneralInformationType> sEnvTrueTypeFontGenInfo;
    static bool sEnvTrueTypeFontGenInfoFilled;

private:
    QRTFont* GetSuccessor() override;
    void ReadFont();
    template <class Append>
    HRESULT WalkText(const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes, Append append);

    QRTFontNames _Names;
    std::unique_ptr<QRTInternal::SfntFace> _Face;
    std::unordered_map<char16_t, std::unique_ptr<QRTTrueTypeGlyph>> _Glyphs;
};

/// The system's own face with a font's full name, which can draw the font's glyphs as pictures. An empty face name: there
/// is none, and the numbers stay as they are.
void GetTrueTypeGeneralInformation(const char16_t* fullName, int* height, int* averageWidth, int* weight, int* italic,
                                   int* characterSet, int* pitchAndFamily, char16_t faceName[50]);
/// 1: such a face is addressed by Unicode characters; 0: it is a symbol font with codes of its own.
int UnicodeDetermination(const char* fontName, int, int, int weight, int italic, int characterSet, int pitchAndFamily,
                         const char16_t* faceName);

/// Two digits a byte, most significant first. 0: done, 1: not such a text; the value then has what came before.
int HexaStringToInt(const char* text, int& value);
