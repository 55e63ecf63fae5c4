#pragma once

#include "fonts/QRTPostScriptFont.h"

#include <cstdint>
#include <cstdio>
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
    struct FontDictionary
    {
        PostScriptProgramContext::Matrix Matrix;
        int LeadingBytes = 4; ///< of each program; negative: programs aren't encrypted
        std::uint32_t SubrMapOffset = 0;
        int SDBytes = 3; ///< of an offset in the map of subroutines
        int SubrCount = 0;
        std::vector<std::vector<std::uint8_t>> Subroutines;
    };
    struct ProgramPlace
    {
        int dictionary;
        std::uint64_t offset, length;
    };

    static std::string sReadCIDFontHeader(const std::string& path, std::uint64_t& dataStart);
    static void sReadCIDSystemInfo(std::string_view header, int row);
    static const CIDFontInformationType& sReadInformation(int row, std::string& header, std::uint64_t& dataStart);

    void SelectCMAP(const CIDFontInformationType& information);
    void ReadCIDFontDictionary(std::string_view header);
    void ReadFontDictionaries(std::string_view text, int count);
    void ReadSubroutines();
    void ChooseDefaultCharacter();
    bool FindGlyphNumber(char16_t code, std::uint16_t& number) const override;
    bool FindCodeOfGlyph(int number, char16_t& code) const override;
    bool ReadData(std::FILE* file, std::uint64_t offset, std::uint64_t count, std::vector<std::uint8_t>& bytes) const;
    std::optional<ProgramPlace> FindProgram(std::FILE* file, int cid) const;

    const QRTCMAP* _CMap = nullptr;
    std::uint64_t _DataStart = 0; ///< all offsets count from there
    int _CIDMapOffset = -1, _FDBytes = -1, _GDBytes = -1, _CIDCount = -1;
    std::vector<FontDictionary> _Dictionaries;
};
