#pragma once

#include "fonts/sfnt/FontBytes.h"

#include <array>
#include <memory>
#include <vector>

namespace QRTInternal {

/// A list of byte strings in a CFF table. It keeps nothing but its place there.
class CFFIndex
{
public:
    CFFIndex() = default;
    /// `end`: where the table goes on behind the index. An index that does not fit the table is not valid.
    CFFIndex(FontBytes table, std::uint64_t offset, std::uint64_t& end);

    bool IsValid() const { return _isValid; }
    int GetCount() const { return _count; }
    FontBytes operator[](int position) const; ///< from 0; empty outside and where the offsets make no sense

private:
    std::uint32_t GetOffset(int position) const;

    FontBytes _offsets, _data;
    int _count = 0, _offsetSize = 0;
    bool _isValid = false;
};

/// What charstrings share: widths and local subroutines.
struct CFFFDPrivateStruct
{
    std::int32_t defaultWidthX = 0, nominalWidthX = 0;
    std::int32_t Subrs = 0; ///< from the start of this dictionary
    std::int32_t StdHW = -1, StdVW = -1;
    CFFIndex localSubroutines;
};

/// One font of a CFF table.
struct CFFTopDictStruct
{
    static constexpr std::uint16_t NoString = 0xFFFF;

    std::uint16_t version = NoString, Notice = NoString, Copyright = NoString, FullName = NoString,
                  FamilyName = NoString, Weight = NoString, PostScript = NoString;
    std::uint8_t isFixedPitch = 0;
    float ItalicAngle = 0, UnderlinePosition = -100, UnderlineThickness = 50;
    std::int16_t PaintType = 0, CharstringType = 2;
    std::array<float, 6> FontMatrix = {0.001f, 0, 0, 0.001f, 0, 0};
    std::array<float, 4> FontBBox = {};
    std::int32_t UniqueID = -1, SyntheticBase = -1;
    std::int32_t charset = 0, Encoding = 0, CharStrings = 0; ///< places in the table
    std::int32_t PrivateSize = -1, PrivateOffset = 0;
    std::int32_t FDArray = -1, FDSelect = -1;

    CFFIndex charStrings; ///< by glyph
    /// A plain font has one. A CID-keyed font has one for each of its dictionaries, and `fontDictOfGlyph` tells whose
    /// a glyph is.
    std::vector<CFFFDPrivateStruct> privateDicts;
    std::vector<std::uint8_t> fontDictOfGlyph;
};

/// The "CFF" table of an OpenType font. Its bytes stay where they are and must outlive it.
class CFFFontSet
{
public:
    static std::unique_ptr<CFFFontSet> Read(FontBytes table); ///< null: damaged

    bool IsCIDKeyed() const { return _isCIDKeyed; }
    int GetFontCount() const { return static_cast<int>(_topDicts.size()); }
    const CFFTopDictStruct& GetFont(int position = 0) const { return _topDicts[position]; } ///< texts use the first
    FontBytes GetFontName(int position) const { return _names[position]; }
    const CFFIndex& GetStrings() const { return _strings; }
    const CFFIndex& GetGlobalSubroutines() const { return _globalSubroutines; }

    int GetGlyphCount() const { return GetFont().charStrings.GetCount(); }
    const CFFFDPrivateStruct* GetPrivateDict(int glyph) const; ///< of a glyph in the font; null: the font lacks it
    int GetStandardStemWidth() const;                          ///< StdVW of the first font; -1: not given

private:
    bool ReadPrivateDict(FontBytes table, std::int32_t size, std::int32_t offset, CFFTopDictStruct& font);
    bool ReadFontDicts(FontBytes table, CFFTopDictStruct& font);

    CFFIndex _names, _strings, _globalSubroutines;
    std::vector<CFFTopDictStruct> _topDicts;
    bool _isCIDKeyed = false;
};

} // namespace QRTInternal
