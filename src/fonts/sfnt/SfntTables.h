#pragma once

#include "fonts/QRTFont.h"
#include "fonts/sfnt/QRTSfntFontInformation.h"

namespace QRTInternal {

class SfntFace;

// What the tables that describe a font as a whole say. A missing or short table gives E_FAIL; what was read before it
// stays, the rest is left as it was.

HRESULT ReadSfntNames(const SfntFace& face, QRTFontNames& names); ///< the English ones of the Windows platform

struct SfntStyle
{
    int weightClass = 0, widthClass = 0;
    std::uint32_t unicodeRanges[4] = {};
};
HRESULT ReadSfntStyle(const SfntFace& face, SfntStyle& style);

/// By the flags that fonts have for it, which count where no angle is told.
bool IsSfntMarkedItalic(const SfntFace& face);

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

// The tables of TrueType and OpenType fonts in the registry, and what they add to the general information of the outline
// fonts.

std::vector<EnvSfntFontGeneralInformationType> ListSfntFonts(QRTFontType kind);

/// Reads names, style and pitch of a font. A file that cannot be read raises a font error.
HRESULT ReadSfntInformation(EnvSfntFontGeneralInformationType& font);

/// Gives a font that is being built what the lists know of it; reads it if nobody did.
void TakeSfntInformation(std::vector<EnvSfntFontGeneralInformationType>& fonts, int fontIndex, QRTFontNames& names,
                         std::int16_t& pitch);

/// Completes the information of all. Fonts that cannot be read are reported and left out.
void CompleteSfntInformation(std::vector<EnvSfntFontGeneralInformationType>& fonts);

} // namespace QRTInternal
