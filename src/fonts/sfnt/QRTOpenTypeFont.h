#pragma once

#include "fonts/QRTOutlineFont.h"
#include "fonts/sfnt/QRTSfntFontInformation.h"
#include "mathematics/QRTMathPoint.h"
#include "system/QRTCollection.h"

#include <cstdio>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace QRTInternal {
class CFFFontSet;
class PositioningRules;
class SfntFace;
} // namespace QRTInternal

class QRTOpenTypeGlyph;
struct QRTGlyphPoint;

struct KernPairRecord
{
    std::uint32_t Left, Right; ///< glyphs
    std::int32_t Value;        ///< font units
};

/// Adjustment of a glyph's place, in font units.
struct GPOSInfo
{
    std::int32_t XAdjust = 0, YAdjust = 0;
};

/// The library's own reader of sfnt fonts. It serves OpenType files, and as a "twin" the TrueType files and collections
/// whose texts are laid out with kerning, positioning and linked fonts.
class QRTOpenTypeFont : public QRTOutlineFont
{
    QRTDeclareClass(QRTOpenTypeFont, QRTFont)
public:
    explicit QRTOpenTypeFont(int index);
    QRTOpenTypeFont();
    ~QRTOpenTypeFont() override;

    const QRTFontNames& GetNames() const { return _Names; }

    /// Never null; without a readable file it has no tables.
    const QRTInternal::SfntFace* GetFace() const override { return _Face.get(); }
    std::uint32_t GetFontFaceOffset() const;
    bool isCFFTablePresent() const { return _CFFTablePresent; }
    const QRTInternal::CFFFontSet* GetCFF() const { return _CFF.get(); } ///< null: no such outlines, or damaged ones

    // Glyphs, made on first request and kept; they may come from a linked font.
    QRTOpenTypeGlyph* GetGlyph(char16_t code);
    HRESULT GetGlyphCompositeInfo(char16_t code, int& composite, int& count, QRTRawCollint& indices);
    HRESULT GetGlyphMetrics(char16_t code, int first[3], int second[3]);
    QRTRawCollPV GetGlyphOutlineW(char16_t code); ///< of QRTGlyphPoint, which stay the glyph's

    /// 1: this font alone can show the text. Characters below 256 are taken for granted.
    int CheckIfAllCharactersPresent(int count, const char16_t* codes);

    // Texts ---------------------------------------------------------------------------------------------------------
    /// The outlines as if the first letter stood at the origin. An empty text fails.
    HRESULT GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                            QRT2DGeomTextPolylineList& list) override;
    HRESULT GetTextPolygon(const QRTUnicodeString& text, QRT2DGeomTextAttributeSet& attributes,
                           QRT2DGeomTextTriPrimitiveList& list);
    /// How far a run of this font moves the next one; null: there is none, and it moves nothing.
    QRTMathPoint2D GetDistanceForGlyph(const QRTUnicodeString& text, const QRTOpenTypeFont* nextFont,
                                       const QRT2DGeomTextAttributeSet& attributes);

    void MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes,
                       QRTInternal::LetterCell& cell) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextPolylineList& list) override;
    void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                      QRT2DGeomTextTriPrimitiveList& list) override;

    // Tables --------------------------------------------------------------------------------------------------------
    static int isTablePresent(std::FILE* file, const char* tag);
    static HRESULT ReadNameTable(std::FILE* file, QRTUnicodeString& family, QRTUnicodeString& subfamily,
                                 QRTUnicodeString& unique, QRTUnicodeString& fullName, QRTUnicodeString& postScriptName,
                                 std::uint32_t faceOffset);
    static HRESULT ReadOS2Table(std::FILE* file, int& weightClass, int& widthClass, std::uint32_t unicodeRanges[4],
                                std::uint32_t faceOffset);
    static HRESULT ReadPostTable(std::FILE* file, int& italicAngle, int& underlinePosition, int& underlineThickness,
                                 int& isFixedPitch, std::uint32_t faceOffset);
    HRESULT GetFontMetrics(QRTFontMetrics& metrics) override;
    /// A negative result only says that the font has no "PCLT" table when the other values are filled.
    HRESULT GetFontMetrics(std::FILE* file, OTFMetricsStruct& metrics);

    static void readShort(const unsigned char* buffer, int index, void* value);
    static void readLong(const unsigned char* buffer, int index, void* value);
    static void readThreeBytes(const unsigned char* buffer, int index, void* value);

    // Kerning and positioning ---------------------------------------------------------------------------------------
    static HRESULT ReadKernTable(std::FILE* file, std::vector<KernPairRecord>& pairs, std::uint32_t faceOffset);
    int GetKerningValue(char16_t first, char16_t second); ///< by the font's table of pairs; 0: none

    /// Adds what the font's positioning rules say for two neighbours. Negative: no rule for this pair, ask
    /// GetKerningValue.
    HRESULT GetGPOSInfo(char16_t first, char16_t second, GPOSInfo& firstInfo, GPOSInfo& secondInfo);
    static const char* GetCharScript(char16_t code);

    // Fonts for characters that this one lacks ----------------------------------------------------------------------
    /// Looks through the end users' own characters, then along the system's font links. Null: nobody has it.
    QRTOpenTypeFont* GetAssociatedFontForCodeChar(char16_t code, int& glyphIndex);
    /// One step along the links: those of the next name in `visited`, to which it appends what it meets.
    QRTOpenTypeFont* GetAssociatedFontForCodeChar(QRTListValQRTUnicodeString& visited, int& cursor, char16_t code,
                                                  int& glyphIndex);
    QRTOpenTypeFont* GetFontPtrForName(QRTListValQRTUnicodeString& visited, const QRTUnicodeString& entry);

    // The registry's share ------------------------------------------------------------------------------------------
    static void sInitializeOpenTypeStaticData();
    static void sResetOpenTypeEnvironment();
    static QRTFont* sGetOTFForTTF(int index);     ///< the twin of a registered TrueType font; null: none
    static void sForgetFont(const QRTFont* font); ///< before it ends: other fonts may show its characters
    static void sComputeOpenTypeFontGeneralInformation();
    static HRESULT ReadTableData(int openTypeIndex);

    static std::vector<EnvOpenTypeFontGeneralInformationType> sEnvOpenTypeFontGenInfo;
    static bool sEnvOpenTypeFontGenInfoFilled;

private:
    const QRTInternal::SfntFace* FindGlyph(char16_t code, int& glyph) override;
    void ReadFont();
    int MeasureCapital();
    int FindOwnGlyph(char16_t code) const;
    QRTOpenTypeFont* GetAssociatedTTEFont(char16_t code, int& glyphIndex);
    QRTOpenTypeFont* GetFontPtrFromValueString(QRTListValQRTUnicodeString& visited, const QRTUnicodeString& value,
                                               char16_t code, int& glyphIndex);
    QRTOpenTypeFont* GetSameStyleFont(QRTOpenTypeFont* linked, int bold, int italic, char16_t code, int& glyphIndex);

    QRTFontNames _Names;
    std::u16string _SystemLinks; // of this family, once somebody needed them
    std::unique_ptr<QRTInternal::SfntFace> _Face;
    std::unique_ptr<QRTInternal::CFFFontSet> _CFF;
    bool _CFFTablePresent = false;
    std::unordered_map<char16_t, std::unique_ptr<QRTOpenTypeGlyph>> _GlyphCache;
    /// By the script's tag.
    std::unordered_map<const char*, std::unique_ptr<QRTInternal::PositioningRules>> _PositioningRules;
    std::vector<KernPairRecord> _KernPairs;
    bool _KernPairsRead = false;
};
