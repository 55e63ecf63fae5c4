#pragma once

#include "fonts/QRTOutlineFont.h"
#include "fonts/postscript/QRTPostScriptGlyph.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

/// A row of the table of Type 1 and CID-keyed fonts.
struct EnvPostScriptFontGeneralInformationType
{
    enum MetricFileState { NotLookedFor = -1, Missing, Exists };

    int OutlineIndex = 0; ///< its row in the outline fonts' table
    MetricFileState MetricFile = NotLookedFor;
};

/// A TrueType font of the system that looks like a PostScript font, by their names.
struct RelatedTTFFullName
{
    std::string PostScriptName; ///< as registered, with the extension
    std::string TrueTypeFullName;
};

/// The system's face that draws pictures of a PostScript font's glyphs.
struct RelatedTrueTypeFont
{
    int Height = 0, AverageWidth = 0, Weight = 0, Italic = 0, CharacterSet = 0, PitchAndFamily = 0;
    bool IsUnicode = false; ///< else its characters are reached by the codes of the font's own encoding
    std::u16string FaceName;
};

/// Base of the fonts whose glyphs are PostScript programs. Their characters' metrics lie in a file of their own, which
/// tells too which characters there are.
class QRTPostScriptFont : public QRTOutlineFont
{
public:
    ~QRTPostScriptFont() override;

    using QRTFont::Get;
    void Get(int& underlinePosition, int& underlineThickness) const;
    const RelatedTrueTypeFont* GetRelatedTrueTypeFont() const { return _Related ? &*_Related : nullptr; }

    HRESULT GetFontMetrics(QRTFontMetrics& metrics) override;
    /// Fails without a metric file, and for a ".pfb" font also when the ".inf" file with its stem width is missing. What
    /// the files don't say stays as it is.
    static HRESULT GetPSFontMetrics(const std::string& fontPath, QRTFontMetrics& metrics);

    /// What the programs of its glyphs use; `dictionary` is 0 but in CID-keyed fonts.
    virtual PostScriptProgramContext GetProgramContext(int dictionary) const = 0;
    void Grow(const QRTGlyph::GlyphBox& box); ///< by a glyph: top, bottom, advance

    // Names: how those of the font files become those of font lists -------------------------------------------------
    static HRESULT sComputeWidthFromLongTabName(std::string_view name, std::int16_t& width); ///< E_FAIL: a normal one
    /// The word that tells the weight, as the weight's name and as a part of the PostScript name; empty: none.
    static void sFillBoldInformation(const EnvOutlineFontHeaderType& header, std::string_view& weightWord,
                                     std::string_view& nameWord);
    /// Sets the header's flag. The words that say so in the full and in the PostScript name; empty: none.
    static void sFillItalicInformation(EnvOutlineFontHeaderType& header, std::string_view& fullNameWord,
                                       std::string_view& fontNameWord);
    static void sModifyShortTabNameToOurTaste(std::string& name); ///< "Times-BoldItalic" becomes "Times Bold Italic"
    static void sSupressItalicAndBoldStringFromLongTabName(std::string_view italicWord, std::string_view weightWord,
                                                           std::string& name);
    /// All of it: names, styles and width of a header whose other texts are read. A short name that was made for lists
    /// stays as it is.
    static void sFillListNames(EnvOutlineFontHeaderType& header, const std::string& shortName, bool isMadeForLists);

    /// The encryption of Type 1 fonts. `key` goes on, so that a text can come in pieces; `out` may be `in`.
    static void sDecrypt(int& key, const std::uint8_t* in, std::uint8_t* out, int count);
    static constexpr int FileKey = 55665, ProgramKey = 4330;
    /// A program without the bytes that only vary its encryption. A negative number of them: it isn't encrypted.
    static std::vector<std::uint8_t> sDecryptProgram(std::span<const std::uint8_t> bytes, int leadingBytes);

    // The registry's share ------------------------------------------------------------------------------------------
    static void sInitializePostScriptStaticData();
    static void sInitializePostScriptStaticFontInformation(int row); ///< makes the general information to be filled
    static void sResetPostScriptEnvironment();

    static std::vector<EnvPostScriptFontGeneralInformationType> sEnvPostScriptFontGenInfo;
    static std::vector<RelatedTTFFullName> sRelatedTrueTypeFullName;

    bool HasLetterImages() const override { return _Related.has_value(); }
    const void* ShowLetterImages(QRTTextOutput output, const PixmapRenderingInformationType& information,
                                 std::span<QRTInternal::PlacedLetter> letters,
                                 const QRT2DGeomTextAttributeSet& attributes,
                                 const QRT2DGeomTextBoundingBox& frame) override;

protected:
    enum EncodingSchemeType { StandardScheme, FontSpecificScheme };

    /// A character that is reached by its code in the font and by the Unicode characters that its name stands for.
    struct FontSpecificCharacter
    {
        std::string GlyphName;
        char16_t OwnCode = 0, ExtraCode = 0, Unicode = 0, Unicode2 = 0; ///< 0: none
    };

    QRTPostScriptFont();
    explicit QRTPostScriptFont(int index);

    virtual void ReadAfmOtherInformation(); ///< an entry for each character, from the metric file
    void ReadAfmOtherGeneralInformation();  ///< the underline
    static void sReadAfmGeneralInformation(int row);
    static PostScriptProgramContext::Matrix sReadFontMatrix(std::string_view numbers);   ///< of a header
    static void sReadCapHeight(std::string_view text, EnvOutlineFontHeaderType& header); ///< 0 is none
    static std::string_view sGetNameWithoutExtension(const EnvFontGeneralInformationType& font);

    EncodingSchemeType EncodingScheme() const { return _EncodingScheme; }
    const FontSpecificCharacter* DetermineFontSpecificUnicodeCode(std::string_view glyphName) const; ///< null: none
    virtual bool FindCodeOfGlyph(int number, char16_t& code) const; ///< for fonts that number their glyphs
    bool HasMetricFile() const;
    EnvOutlineFontHeaderType& GetHeader() const; ///< its general information

    std::optional<RelatedTrueTypeFont> _Related;
    int _PostScriptRow = 0; ///< in `sEnvPostScriptFontGenInfo`
    std::int16_t _UnderlinePosition = 0, _UnderlineThickness = 0;

private:
    static std::string sFindMetricFile(int row); ///< empty: there is none, which the row then says
    void LinkRelatedTrueTypeFont();
    bool AddEntry(char16_t code, const QRTGlyphEntry& metrics);
    void AddUnicodeEntries();

    EncodingSchemeType _EncodingScheme = StandardScheme;
    std::vector<FontSpecificCharacter> _FontSpecificCharacters; ///< with the font-specific scheme, at most 256
};
