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

/// The kinds of font files.
enum QRTFontType : std::int32_t {
    QRTFontTypeNotSet = -1, ///< unknown, or a stroke font whose characters have two bytes
    QRTFontTypeStroke,
    QRTFontTypeType1,
    QRTFontTypeTrueType, ///< also collections, and characters that users have drawn themselves
    QRTFontTypeCID,
    QRTFontTypeOpenType,
};
enum QRTFontStyle : std::int32_t { QRTFontStyleNotSet = 0 }; ///< the font classes' own business

/// What is known of a font before it is loaded. Each face of a collection is a font of its own.
struct EnvFontGeneralInformationType
{
    /// The name of the font. That is the name of its file, with a number before the extension for further faces.
    std::string FileName;
    std::string FilePath;
    std::string Extension;
    std::string Language = "Undef"; ///< its character set
    QRTFontType FileKind = QRTFontTypeStroke;
    std::uint32_t FaceOffset = 0;  ///< where the face begins in a collection
    std::unique_ptr<QRTFont> Font; ///< null: nobody has asked for the font yet
    bool IsDamaged = false;        ///< true: it can't be read, and this was reported
};

/// A font. `sGetFont` finds one by the name of its file. Fonts belong to the library, so nobody ends them.
class QRTFont
{
    QRTDeclareClass(QRTFont, QRTNoBase)
public:
    QRTFont(const QRTFont&) = delete;
    QRTFont& operator=(const QRTFont&) = delete;
    virtual ~QRTFont();

    // The font ------------------------------------------------------------------------------------------------------
    int GetIndex() const { return _Index; } ///< its number in the list of all fonts
    const std::string& GetName() const { return _Name; }
    const std::string& GetPath() const { return _Path; }
    QRTFontType GetKind() const { return _Kind; } ///< the kind of its file
    int GetPitch() const { return _Pitch; }       ///< 1: letters differ in width, 0: all are equally wide, -1: unknown
    QRTFontType GetFontType() const { return _FontType; }
    QRTFontStyle GetFontStyle() const { return _FontStyle; }
    void GetFontPath(QRTUnicodeString& first, QRTUnicodeString& second) const;
    void SetFontPath(const QRTUnicodeString& first, const QRTUnicodeString& second);

    /// Tells all at once. Texts that are too long for their buffers are cut. `cell` gets top, unit height, bottom, right and left.
    void Get(char name[100], char path[300], short& kind, short& pitch, char language[30], short cell[5]) const;

    int GetCellTop() const { return _CellTop; }
    int GetCellBottom() const { return _CellBottom; }
    int GetCellRight() const { return _CellRight; }
    int GetCellLeft() const { return _CellLeft; }
    int GetUnits() const { return _Units; } ///< how many of its units the height of a text has

    /// The tables of a TrueType or OpenType font. Null: it is of another kind.
    virtual const QRTInternal::SfntFace* GetFace() const { return nullptr; }

    // Its glyphs ----------------------------------------------------------------------------------------------------
    /// Null: there is none, or it wasn't needed yet.
    QRTGlyphEntry* GetGlyphEntry(char16_t code) const;
    /// Replaces the former entry, and answers the new one.
    QRTGlyphEntry* SetGlyphEntry(char16_t code, std::unique_ptr<QRTGlyphEntry> entry);
    /// Calls visit(char16_t code, QRTGlyphEntry& entry) for each, in the order of their codes.
    template <class Visitor>
    void ForEachGlyphEntry(Visitor visit) const;
    char16_t GetDefaultCharCode() const { return _DefaultCharCode; }
    /// What is shown for characters that the font lacks; null: it wasn't read yet.
    QRTGlyph* GetDefaultGlyph() const { return _DefaultGlyph; }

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

    // What the file tells -------------------------------------------------------------------------------------------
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
    /// Any thread may ask for fonts, but only one thread at a time may use a font.
    ///
    /// The fonts of the system are registered, and those of a host. The environment variable QRTFontPath lists its folders, and
    /// the files lie in subfolders of these: `Stroke` (.font), `TrueType` (.ttf, .otf), `OpenType` (.otf), `PostScript` (.pfb,
    /// .pfa, .ps, .t1, .cid) and `Fonts` (.ttf, .otf, .ttc).

    /// Finds a font by the name of its file, such as "DejaVuSans.ttf". Capitals don't matter. Null: there is no such font, or it
    /// can't be read, which is reported. With a version from 18000 on, the answer for a TrueType font may be another object for the
    /// same file.
    static QRTFont* sGetFont(const char* name, unsigned version = 0);
    static int sGetFontCount();                 ///< doesn't count characters that users have drawn
    static const char* sGetFontName(int index); ///< here the first font has the number 1, elsewhere 0
    static const char* sGetDefaultFont();       ///< null: there are no fonts
    static void sGetDefaultFont(const char*& name, const char*& variablePitch, const char*& fixedPitch);
    static void sGetFontGeneralInformation(int index, QRTString& name, int& fileKind, QRTString& language);
    static void sGetFontOtherGeneralInformation(int index, QRTString& longName, QRTString& shortName, int& bold,
                                                int& italic, QRTString& family, int& proportional, float& italicAngle,
                                                QRTString& style, QRTString& fullName, QRTString& postScriptName);
    static void sGetFontStyle(int index, int& bold, int& italic);
    /// Tells where the file of a font lies, for the next time that it is loaded.
    static void sChangeFontPath(const char* name, const char* path);
    static void sUnloadFont(const char* name);
    static void sResetEnvironment();                                             ///< ends all fonts for good
    static void sSendErrorMessage(const char* className, const QRTError* error); ///< writes the error to standard error
    /// Reports a font that can't be read, but only once.
    static void sReportDamage(int index, const QRTError& error);
    static int sFindFontIndex(const char* name); ///< capitals don't matter. -1: there is no such font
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
