#pragma once

#include "system/QRTUnicodeString.h"

#include <cstdint>
#include <vector>

// What a font tells about itself and its glyphs, in font units.

struct QRTFontMetrics
{
    std::int32_t WidthClass = 0;  ///< 1 to 9, 5 is normal
    std::int32_t WeightClass = 0; ///< 100 to 900, 400 is normal
    std::int32_t FirstChar = 0, LastChar = 0;
    std::int32_t Ascent = 0, Descent = 0;
    std::int32_t EmAscent = 0; ///< of PostScript fonts the height of capitals
    std::int32_t StemWidth = 0;
    std::vector<std::int32_t> GlyphWidths; ///< an advance for each glyph

    int GetGlyphCount() const { return static_cast<int>(GlyphWidths.size()); }
};

struct QRTFontHorHeader
{
    std::int16_t AdvanceWidthMax = 0, MinLeftSideBearing = 0, MinRightSideBearing = 0, XMaxExtent = 0;
};
struct QRTFontVerHeader
{
    std::int16_t AdvanceHeightMax = 0, MinTopSideBearing = 0, MinBottomSideBearing = 0, YMaxExtent = 0;
};
struct QRTGlyphHorHeader
{
    std::int16_t AdvanceWidth = 0, LeftSideBearing = 0, RightSideBearing = 0, Extent = 0;
};
struct QRTGlyphVerHeader
{
    std::int16_t AdvanceHeight = 0, TopSideBearing = 0, BottomSideBearing = 0, Extent = 0;
};

struct QRTFontNames
{
    QRTUnicodeString FamilyName, SubfamilyName, FullName, PostScriptName, UniqueID, Version, Trademark, LegalNotice;
};
struct QRTFontPanose
{
    std::int32_t Classes[10] = {};
};
struct QRTFontPostScriptInfo
{
    float ItalicAngle = 0; ///< whole degrees
    std::int32_t UnderlinePosition = 0, UnderlineThickness = 0;
    std::uint32_t IsFixedPitch = 0;
};
