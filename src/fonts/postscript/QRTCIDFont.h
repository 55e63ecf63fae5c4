#pragma once

#include "fonts/postscript/PostScriptText.h"
#include "fonts/postscript/QRTPostScriptFont.h"
#include "fonts/sfnt/FontBytes.h"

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
    /// The parts of its file. All offsets count from where the data begins.
    struct Parts
    {
        std::string_view header, data;
        bool isHexadecimal = false; ///< the data is
    };

    static Parts sSplitFile(std::string_view file);
    static void sReadCIDSystemInfo(std::string_view header, EnvCIDFontGeneralInformationType& font);

    void SelectCMAP(const CIDFontInformationType& information);
    void ReadCIDFontDictionary(std::string_view header);
    void ReadFontDictionaries(std::string_view text, int count);
    void ReadSubroutines();
    void ChooseDefaultCharacter();
    bool LoadCharacter(char16_t code);
    QRTInternal::FontBytes GetData(std::uint64_t offset,
                                   std::uint64_t count) const; ///< empty: the file doesn't have all of it
    std::vector<std::uint8_t> DecryptProgram(QRTInternal::FontBytes program, const FontDictionary& dictionary) const;
    std::unique_ptr<QRTPostScriptGlyph> LoadGlyph(char16_t code, int cid);
    bool FindGlyphNumber(char16_t code, std::uint16_t& number) const override;
    bool FindCodeOfGlyph(int number, char16_t& code) const override;

    const QRTCMAP* _CMap = nullptr;
    QRTInternal::PostScriptFile _File;
    std::string _DecodedData; ///< of hexadecimal ones
    QRTInternal::FontBytes _Data;
    int _CIDMapOffset = 0, _FDBytes = 0, _GDBytes = 0, _CIDCount = 0;
    std::vector<FontDictionary> _Dictionaries;
};
