#pragma once

#include "fonts/QRTFontMetrics.h"
#include "fonts/QRTGlyphEntry.h"
#include "system/QRTMetaClass.h"
#include "system/QRTResult.h"
#include "system/QRTString.h"

#include <array>
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace QRTInternal {
struct LetterCell;
struct PlacedLetter;
class SfntFace;
} // namespace QRTInternal

class QRTError;
class QRTFont;
class QRTMutex;
enum QRTTextOutput : std::int32_t;
struct PixmapRenderingInformationType;
struct QRT2DGeomTextAttributeSet;
struct QRT2DGeomTextBoundingBox;
struct QRT2DGeomTextPolylineList;
struct QRT2DGeomTextTriPrimitiveList;

/// What a font is: the kind of its file.
enum QRTFontType : std::int32_t {
    QRTFontTypeNotSet = -1, ///< also a stroke font with double-byte glyph sets
    QRTFontTypeStroke,
    QRTFontTypeType1,
    QRTFontTypeTrueType, ///< single files, collections, end users' own characters
    QRTFontTypeCID,
    QRTFontTypeOpenType,
};
enum QRTFontStyle : std::int32_t { QRTFontStyleNotSet = 0 }; ///< the font classes' own business

/// A registered font. The second and later faces of a collection are fonts of their own.
struct EnvFontGeneralInformationType
{
    std::string FileName; ///< the font's name: its file's, with a number before the extension for later faces
    std::string FilePath;
    std::string Extension;
    std::string Language = "Undef"; ///< its character set; the Type 1 reader knows better
    QRTFontType FileKind = QRTFontTypeStroke;
    std::uint32_t FaceOffset = 0;  ///< of the face's table directory in a collection
    std::unique_ptr<QRTFont> Font; ///< loaded when it is first asked for
    bool IsDamaged = false;        ///< reported already
};

/// Base of all fonts, and the registry of the fonts that the library can use.
///
/// Fonts are asked for by file name (`sGetFont`), belong to the registry and live until it ends. A font carries what all
/// kinds share: its place in the registry, the metrics of its character cell and its table of glyphs.
class QRTFont
{
    QRTDeclareClass(QRTFont, QRTNoBase)
public:
    QRTFont(const QRTFont&) = delete;
    QRTFont& operator=(const QRTFont&) = delete;
    virtual ~QRTFont();

    // The font ------------------------------------------------------------------------------------------------------
    int GetIndex() const { return _Index; } ///< in the registry
    const std::string& GetName() const { return _Name; }
    const std::string& GetPath() const { return _Path; }
    QRTFontType GetKind() const { return _Kind; } ///< of its file
    int GetPitch() const { return _Pitch; }       ///< 1 proportional, 0 fixed, -1 unknown
    QRTFontType GetFontType() const { return _FontType; }
    QRTFontStyle GetFontStyle() const { return _FontStyle; }
    void GetFontPath(QRTUnicodeString& first, QRTUnicodeString& second) const;
    void SetFontPath(const QRTUnicodeString& first, const QRTUnicodeString& second);

    /// Texts are cut to their buffers and always terminated. `cell`: top, unit height, bottom, right, left.
    void Get(char name[100], char path[300], short& kind, short& pitch, char language[30], short cell[5]) const;

    int GetCellTop() const { return _CellTop; }
    int GetCellBottom() const { return _CellBottom; }
    int GetCellRight() const { return _CellRight; }
    int GetCellLeft() const { return _CellLeft; }
    int GetUnits() const { return _Units; } ///< a text height is divided by it

    /// The tables of a TrueType or OpenType font; null for all others.
    virtual const QRTInternal::SfntFace* GetFace() const { return nullptr; }

    // Its glyphs ----------------------------------------------------------------------------------------------------
    QRTGlyphEntry* GetGlyphEntry(char16_t code) const;                                 ///< null: none (yet)
    QRTGlyphEntry* SetGlyphEntry(char16_t code, std::unique_ptr<QRTGlyphEntry> entry); ///< replaces; returns the entry
    template <class Visitor>
    void ForEachGlyphEntry(Visitor visit) const; ///< ascending: visit(char16_t code, QRTGlyphEntry& entry)
    char16_t GetDefaultCharCode() const { return _DefaultCharCode; }
    QRTGlyph* GetDefaultGlyph() const { return _DefaultGlyph; } ///< shown for missing characters; null until read

    // Text ----------------------------------------------------------------------------------------------------------
    virtual void InitTextShow(const char16_t* codes, int count); ///< outline fonts prepare their glyphs here
    virtual void InitTextShow(const QRTUnicodeString& text);
    /// In the text's size, to be moved to the GlyphOrigin of its frame; a TrueType font that sGetFont gave for a version
    /// below 18000 answers in its own units.
    virtual HRESULT GetTextPolyLine(QRTUnicodeString text, QRT2DGeomTextAttributeSet& attributes,
                                    QRT2DGeomTextPolylineList& list);

    static void sComputeGeomAttributeSet(QRT2DGeomTextAttributeSet& attributes, const float position[2],
                                         const QRTUnicodeString& text, float height, int horizontalAlignment,
                                         int verticalAlignment, int pitchMode, const QRTFont* font, int path,
                                         float angle, float spacing, float widthRatio, float slant, int kerning,
                                         unsigned version);
    static void sComputeTextGlobalMetrics(QRT2DGeomTextBoundingBox& frame, const QRTUnicodeString& text,
                                          const QRT2DGeomTextAttributeSet& attributes, QRTFont* font);
    virtual void Compute2DGeomTextBoundingBox(const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes,
                                              QRT2DGeomTextBoundingBox& frame);
    virtual void
    Compute2DGeomTextBoundingBox(int count, const char16_t* text, const QRT2DGeomTextAttributeSet& attributes,
                                 QRT2DGeomTextBoundingBox& frame, float*& bottomLine, float*& middleLine,
                                 float*& topLine); ///< count + 1 points each, for `free`; null for no character
    virtual const void* Show2DText(QRTTextOutput output, const PixmapRenderingInformationType* information, int count,
                                   const char16_t* text, const QRT2DGeomTextAttributeSet& attributes,
                                   const QRT2DGeomTextBoundingBox& frame);
    virtual bool HasLetterImages() const { return false; } ///< a face of the host draws its small letters
    virtual const void* Tess2DText(int& filled, int count, const char16_t* text,
                                   const QRT2DGeomTextAttributeSet& attributes, const QRT2DGeomTextBoundingBox& frame);
    void ComputeTextApplicativeMetrics(int& first, int& last, float*& lineA, float*& lineB,
                                       const QRTUnicodeString& text, const QRT2DGeomTextAttributeSet& attributes,
                                       const float parameters[6]);

    /// Held for a layout or an output: texts are made on one thread and drawn on another. Fonts lend each other letters,
    /// so all have the same one.
    QRTMutex& GetTextLock() const { return sTextLock; }

    QRTFont& GetFontForVersion(unsigned version); ///< what shows texts of that version: itself, or its twin

    // Letters, for the layout of texts; the text lock is held --------------------------------------------------------
    virtual void PrepareLetters(std::u16string_view text);
    /// Fills the cell of its character, which another one may replace. `next` follows it; 0: nothing does.
    virtual void MeasureLetter(char16_t next, const QRT2DGeomTextAttributeSet& attributes,
                               QRTInternal::LetterCell& cell);
    /// A point (x, y) of the glyph lands at origin + matrix · (x, y).
    virtual void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                              QRT2DGeomTextPolylineList& list);
    virtual void AppendLetter(char16_t code, const float origin[2], const float matrix[4],
                              QRT2DGeomTextTriPrimitiveList& list);

    // What the file says --------------------------------------------------------------------------------------------
    // All but the metrics only of TrueType and OpenType fonts, others fail. Outputs of a failed call may be partly filled:
    // where the outlines are PostScript, as in most .otf files, headers of glyphs hold the advance and the first bearing.
    virtual HRESULT GetFontMetrics(QRTFontMetrics& metrics); ///< a stroke font leaves them as they are
    HRESULT GetFontHorHeader(QRTFontHorHeader& header);
    HRESULT GetFontVerHeader(QRTFontVerHeader& header);
    HRESULT GetGlyphHorHeader(char16_t code, QRTGlyphHorHeader& header);
    HRESULT GetGlyphVerHeader(char16_t code, QRTGlyphVerHeader& header);
    HRESULT GetFontNames(QRTFontNames& names); ///< the English ones
    HRESULT GetFontPanoseInfo(QRTFontPanose& panose);
    HRESULT GetFontPostscriptInfo(QRTFontPostScriptInfo& info);

    /// `widths` has an advance for each character from 0 to `lastChar`; `count` is their number.
    HRESULT GetPrintFontMetrics(int& ascent, int& descent, int& emAscent, int& stemWidth, int& firstChar, int& lastChar,
                                int& count, std::vector<int>& widths);

    // The same for any open sfnt file; `faceOffset` is 0 or the place of a collection's face.
    static HRESULT GetTableEntry(std::FILE* file, const char* tag, std::uint32_t& offset, std::uint32_t& length,
                                 std::uint32_t faceOffset);
    static HRESULT GetGlyphIndex(std::FILE* file, char16_t code, int& glyphIndex, std::uint32_t faceOffset);
    static HRESULT GetAllGlyphIndices(std::FILE* file, int* glyphIndices, char16_t first, char16_t last,
                                      std::uint32_t faceOffset);

    // The registry --------------------------------------------------------------------------------------------------
    /// Every call builds the registry if it isn't there. Any thread may ask; a font itself serves one thread at a time.
    ///
    /// The fonts of the system are registered, and those of a host. The environment variable QRTFontPath lists its folders, and
    /// the files lie in subfolders of these: `Stroke` (.font), `TrueType` (.ttf, .otf), `OpenType` (.otf), `PostScript` (.pfb,
    /// .pfa, .ps, .t1, .cid) and `Fonts` (.ttf, .otf, .ttc).

    /// Any case of the registered name, such as "DejaVuSans.ttf". Null: not registered or not readable, which is reported.
    /// From text version 18000 on a TrueType font is represented by its OpenType twin.
    static QRTFont* sGetFont(const char* name, unsigned version = 0);
    static int sGetFontCount();                 ///< without the end users' own characters
    static const char* sGetFontName(int index); ///< counted from 1, all others from 0
    static const char* sGetDefaultFont();       ///< null: there are no fonts
    static void sGetDefaultFont(const char*& name, const char*& variablePitch, const char*& fixedPitch);
    static void sGetFontGeneralInformation(int index, QRTString& name, int& fileKind, QRTString& language);
    static void sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                                int& italic, QRTString& family, int& proportional, float& italicAngle,
                                                QRTString& style, QRTString& fullName, QRTString& postScriptName);
    static void sGetFontStyle(int index, int& bold, int& italic);
    /// Counts from the next loading on. An OpenType twin is loaded once: it keeps its file, also when its font is unloaded.
    static void sChangeFontPath(const char* name, const char* path);
    static void sUnloadFont(const char* name);
    static void sResetEnvironment();                                             ///< ends the registry for good
    static void sSendErrorMessage(const char* className, const QRTError* error); ///< to the standard error stream
    static void sReportDamage(int index, const QRTError& error); ///< names a font that cannot be read, once
    static int sFindFontIndex(const char* name); ///< any case; -1: nobody registered it, which is not reported
    static unsigned sGetVisuFontCurrentVersion() { return 21000; }

    /// A file that belongs to a font, such as its metrics: beside it under the same name with another extension (also in
    /// capitals), else among the system's font files. Empty: there is none.
    static std::string sFindCompanionFile(const std::string& fontPath, const char* extension);

    static std::vector<EnvFontGeneralInformationType> sEnvFontGenInfo;
    static int sEnvFontCount;             ///< -1: not built yet
    static int sEnvIncludingTTEFontCount; ///< with the end users' own characters, which come last
    static std::vector<std::string> sEnvFontRoot;
    static std::string sDefaultFontName, sDefaultVariablePitchFontName, sDefaultFixedPitchFontName;
    static std::string sDefaultStrokeFontName;
    static QRTFont* sDefaultStrokeFont;      ///< comes with the first outline font
    static int sTextFill;                    ///< 0: outlines only
    static double sTextQual;                 ///< tessellation of outlines, between 0 and 1; smaller is finer
    static double sVisualizationPixelHeight; ///< millimetres
    static bool sUnixTTFFlag;                ///< fonts answer for every character, see CheckIfAllCharactersPresent
    static bool sTestFontFlag;               ///< fonts of tests are registered, font links are simulated
    static bool sNoTwinFlag;                 ///< TrueType fonts get no OpenType twin

protected:
    QRTFont();
    explicit QRTFont(int index); ///< of the registered font
    void SetFontType(QRTFontType type) { _FontType = type; }
    void SetFontStyle(QRTFontStyle style) { _FontStyle = style; }

    /// What shows texts of new versions in its place; null: nothing does.
    virtual QRTFont* GetSuccessor() { return this; }

    /// A text as pictures of its letters, for fonts that the system can draw. Null: outlines take their place.
    virtual const void* ShowLetterImages(QRTTextOutput output, const PixmapRenderingInformationType& information,
                                         std::span<QRTInternal::PlacedLetter> letters,
                                         const QRT2DGeomTextAttributeSet& attributes,
                                         const QRT2DGeomTextBoundingBox& frame);

    /// The text's outlines as if its first letter stood at the origin.
    template <class List>
    void AppendText(std::u16string_view text, const QRT2DGeomTextAttributeSet& attributes, List& list);

    static void sInitializeStaticData();
    static QRTMutex sTextLock;
    static QRTMutex sRegistryMutex; ///< held while the registry, its readers' tables or its fonts are made or ended

    /// The highest and lowest point of all characters and of the Latin ones, and the sides.
    struct FontExtents
    {
        std::int16_t Top = 0, Bottom = 0, Right = 0, Left = 0, LatinTop = 0, LatinBottom = 0;
    };

    /// The face that has a character's glyph, and the glyph's number there.
    virtual const QRTInternal::SfntFace* FindGlyph(char16_t code, int& glyph);

    double _PixelFactor;
    int _Index = 0;
    std::string _Name, _Path;
    QRTFontType _Kind = QRTFontTypeStroke;
    std::int16_t _Pitch = -1;
    bool _LineTypeLibrary = false; ///< "LINE.fontlib"
    std::int16_t _CellTop = 0, _Units = 0, _CellBottom = 0, _CellRight = 0, _CellLeft = 0;
    FontExtents _Extents;
    char16_t _DefaultCharCode = u'_';
    QRTGlyph* _DefaultGlyph = nullptr; ///< in the glyph table

private:
    static EnvFontGeneralInformationType* sFindFont(const char* name);

    using GlyphPage = std::array<std::unique_ptr<QRTGlyphEntry>, 256>;

    std::array<std::unique_ptr<GlyphPage>, 256> _Glyphs; // by the code's high byte; most fonts need few pages
    QRTUnicodeString _FontPath1, _FontPath2;
    QRTFontType _FontType = QRTFontTypeNotSet;
    QRTFontStyle _FontStyle = QRTFontStyleNotSet;
};

template <class Visitor>
void QRTFont::ForEachGlyphEntry(Visitor visit) const
{
    for (unsigned high = 0; high < _Glyphs.size(); ++high) {
        if (!_Glyphs[high])
            continue;
        for (unsigned low = 0; low < 256; ++low)
            if (QRTGlyphEntry* entry = (*_Glyphs[high])[low].get())
                visit(static_cast<char16_t>(high << 8 | low), *entry);
    }
}
