#pragma once

#include "fonts/QRTFontMetrics.h"
#include "fonts/QRTSfntFontInformation.h"

class SfntFace;
struct EnvOutlineFontHeaderType;

// What the tables that describe a font as a whole say. A missing or short table gives E_FAIL; what was read before it
// stays, the rest is left as it was.

HRESULT ReadSfntNames(const SfntFace& face, QRTFontNames& names); ///< the English ones of the Windows platform

struct SfntStyle
{
    int weightClass = 0, widthClass = 0;
    std::uint32_t unicodeRanges[4] = {};
};
HRESULT ReadSfntStyle(const SfntFace& face, SfntStyle& style);

struct SfntPostScriptInfo
{
    int italicAngle = 0; ///< whole degrees, rounded down
    int underlinePosition = 0, underlineThickness = 0;
    std::uint32_t isFixedPitch = 0;
};
HRESULT ReadSfntPostScriptInfo(const SfntFace& face, SfntPostScriptInfo& info);

/// A font without the table "PCLT" gives E_FAIL too, after everything else is filled. With `verticalToo` the ascent and
/// descent are those of vertical text when the font has them, which it then tells.
HRESULT ReadSfntMetrics(const SfntFace& face, QRTSfntFontMetrics& metrics, bool* verticalToo = nullptr);

// For the font lists: angle and pitch, weight and width, and at last what follows from them and the family name.
HRESULT DescribePitch(const SfntFace& face, EnvOutlineFontHeaderType& header);
HRESULT DescribeWeight(const SfntFace& face, EnvOutlineFontHeaderType& header);
void DescribeFamily(const std::string& family, EnvOutlineFontHeaderType& header);
