#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class QRTCMAP;

/// A registered character map file.
struct EnvCMAPGeneralInformationType
{
    std::string FileName, Path;
    std::string Registry, Ordering; ///< the collection whose glyphs it numbers; empty: no font chooses it
    std::uint16_t Supplement = NoSupplement;
    std::string Name;              ///< by which other maps use it
    std::unique_ptr<QRTCMAP> CMap; ///< read for the first font that needs it, then shared

    static constexpr std::uint16_t NoSupplement = 0xFFFF;
};

/// Which glyph of a character collection a 16-bit code stands for, and back.
class QRTCMAP
{
public:
    explicit QRTCMAP(int index); ///< of the table below; reads the file, after the one that it uses

    /// 1: found. 0: nothing is written.
    int CodeToCID(char16_t code, int& cid) const;
    int CIDToCode(int cid, char16_t& code) const;

    static void sInitializeCMAPStaticData(); ///< lists the files of the font folders
    static std::vector<EnvCMAPGeneralInformationType> sEnvCMAPGenInfo;

private:
    /// Codes whose first and second byte each lie in a range; they are numbered row by row.
    struct CodeRange
    {
        CodeRange(int low, int high);
        bool IsValid() const { return firstFirst <= lastFirst && firstSecond <= lastSecond; }
        int GetWidth() const { return lastSecond - firstSecond + 1; }
        bool Has(char16_t code) const;

        std::uint8_t firstFirst, lastFirst, firstSecond, lastSecond; // high bytes, low bytes
    };
    struct CIDRange
    {
        CodeRange codes;
        std::int32_t cid; // of the first code
    };
    struct CIDChar
    {
        char16_t code;
        std::int32_t cid;
    };

    void ReadUsedMap(std::string_view name);
    void ReadCMAPData(std::string_view text);

    int _index;
    std::vector<CIDRange> _ranges;
    std::vector<CIDChar> _characters;
};
