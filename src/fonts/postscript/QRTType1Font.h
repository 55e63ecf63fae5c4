#pragma once

#include "fonts/postscript/QRTPostScriptFont.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// A row of the table of Type 1 fonts.
struct EnvType1FontGeneralInformationType
{
    int PostScriptIndex = 0; ///< its row in the PostScript fonts' table
    bool IsInfFileSought = false;
    bool HasInfFile = false; ///< an optional file beside the font, with the names that lists show
    std::string MenuName;
};

/// A Type 1 font: binary in segments, or a text whose encrypted part is hexadecimal or binary. Its metric file is
/// required. The font is read whole when it is made; glyphs become outlines when a text needs them.
class QRTType1Font : public QRTPostScriptFont
{
    QRTDeclareClass(QRTType1Font, QRTFont)
public:
    /// Hints and measures of the private dictionary, in the font's units.
    struct PrivateDictionary
    {
        using ZoneList = std::vector<std::pair<std::int16_t, std::int16_t>>;

        ZoneList BlueValues, OtherBlues, FamilyBlues, FamilyOtherBlues;
        double BlueScale = 0.039625;
        std::int16_t BlueShift = 7, BlueFuzz = 1;
        double StdHW = -1, StdVW = -1; ///< -1: none
        std::vector<double> StemSnapH, StemSnapV;
        bool IsEastAsian = false; ///< its LanguageGroup
        int LeadingBytes = 4;     ///< of each program, for its encryption only
    };

    explicit QRTType1Font(int index);
    QRTType1Font();
    ~QRTType1Font() override;

    const PrivateDictionary& GetPrivateDictionary() const { return _Private; }
    double ComputeBaseStemWidth() const; ///< of upright strokes, in thousandths of the em
    PostScriptProgramContext GetProgramContext(int dictionary) const override;

    /// Both 0: nobody knows the name.
    static void sDetermineUnicodeCode(std::string_view glyphName, char16_t& code, char16_t& code2);

    // The registry's share ------------------------------------------------------------------------------------------
    static void sInitializeType1StaticData();
    static void sResetType1Environment(); ///< forgets the related TrueType fonts too
    static void sComputeType1FontGeneralInformation();

    static std::vector<EnvType1FontGeneralInformationType> sEnvType1FontGenInfo;
    static bool sEnvType1FontGenInfoFilled;

private:
    static void sReadInfGeneralInformation(EnvType1FontGeneralInformationType& font);
    static void sReadFileItselfHeaderGeneralInformation(std::string_view header,
                                                        const EnvType1FontGeneralInformationType& font);

    bool ReadFileItselfHeaderOtherInformation(std::string_view header); ///< false: it doesn't say the font's box
    void ReadEncoding(std::string_view header);
    void ReadGlyphs(std::string_view programs);
    std::string_view ReadPrivateDictionary(std::string_view programs); ///< returns what follows it
    std::string_view ReadSubroutines(std::string_view programs);       ///< likewise
    void ReadHints(std::string_view dictionary);
    void AddGlyph(const std::string& name, std::span<const std::uint8_t> program);
    void ChooseDefaultGlyph();
    std::uint8_t FindEncodingByte(const std::string& name) const;
    void UpdateCharacterSet();
    void TesselateWholeFont();

    PostScriptProgramContext::Matrix _Matrix;
    std::vector<std::vector<std::uint8_t>> _Subroutines;
    PrivateDictionary _Private;
    std::map<std::string, std::uint8_t, std::less<>> _Encoding; ///< only for a related face that isn't Unicode
    std::unique_ptr<QRTPostScriptGlyph> _NotDefined;            ///< ".notdef" while the font is read
};
