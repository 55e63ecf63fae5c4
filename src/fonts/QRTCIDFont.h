#pragma once

#include "fonts/QRTPostScriptFont.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class QRTCMAP;

/// What a CID-keyed font says about itself.
struct CIDFontInformationType
{
    std::string CIDFontName;
    std::string Registry, Ordering; ///< the character collection, which chooses the character map
};

/// A row of the table of CID-keyed fonts.
struct EnvCIDFontGeneralInformationType
{
    int PostScriptIndex = 0; ///< its row in the PostScript fonts' table
    std::optional<CIDFontInformationType> Information;
};

/// A font for large character sets. Its glyphs have numbers, to which a character map leads; they are drawn by Type 1
/// charstrings, which stay in the file until a text needs them.
class QRTCIDFont : public QRTPostScriptFont
{
public:
    explicit QRTCIDFont(int index);
    ~QRTCIDFont() override;

    void LoadDescriptionList(int count, const char16_t* codes) override; ///< codes that have an entry
    PostScriptProgramContext GetProgramContext(int dictionary) const override;

    // The registry's share ------------------------------------------------------------------------------------------
    static void sInitializeCIDStaticData();
    static void sResetCIDEnvironment();
    static void sComputeCIDFontGeneralInformation();

    static std::vector<EnvCIDFontGeneralInformationType> sEnvCIDFontGenInfo;

private:
    /// Measures, matrix and subroutines of a part of the glyphs.
    struct FontDictionary
    {
        PostScriptProgramContext::Matrix Matrix;
        int LeadingBytes = 4; ///< of each program; negative: programs aren't encrypted
        int SubrMapOffset = 0, SDBytes = 3, SubrCount = 0;
        std::vector<std::vector<std::uint8_t>> Subroutines;
    };
    /// The text before the binary data, which all offsets count from.
    struct Header
    {
        std::string text;
        std::uint64_t dataStart = 0;
        bool isHexadecimal = false; ///< the data is
    };
    class Data;

    static Header sReadCIDFontHeader(const std::string& path);
    static void sReadCIDSystemInfo(std::string_view header, EnvCIDFontGeneralInformationType& font);

    void SelectCMAP(const CIDFontInformationType& information);
    void ReadCIDFontDictionary(std::string_view header);
    void ReadFontDictionaries(std::string_view text, int count);
    void ReadSubroutines();
    void ChooseDefaultCharacter();
    bool LoadCharacter(char16_t code);
    std::unique_ptr<QRTPostScriptGlyph> LoadGlyph(const Data& data, char16_t code, int cid);
    bool FindGlyphNumber(char16_t code, std::uint16_t& number) const override;
    bool FindCodeOfGlyph(int number, char16_t& code) const override;

    const QRTCMAP* _CMap = nullptr;
    Header _Header; ///< its text only while the font is read
    std::string _DecodedData;
    int _CIDMapOffset = 0, _FDBytes = 0, _GDBytes = 0, _CIDCount = 0;
    std::vector<FontDictionary> _Dictionaries;
};
