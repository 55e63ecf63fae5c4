#pragma once

#include "system/QRTResult.h"
#include "system/QRTUnicodeString.h"

#include <string>

class SfntFace;
struct EnvOutlineFontHeaderType;

/// Measures of a TrueType or OpenType font for text, in font units.
struct QRTSfntFontMetrics
{
    std::int32_t Height = 0; ///< ascent and descent together
    std::int32_t Ascent = 0, Descent = 0;
    std::int32_t InternalLeading = 0, ExternalLeading = 0;
    std::int32_t AveCharWidth = 0, MaxCharWidth = 0;
    std::int32_t FirstChar = 0, LastChar = 0, DefaultChar = 0, BreakChar = 0;
    std::int32_t Italic = 0, Underlined = 0, StruckOut = 0; ///< the bits 1, 2 and 16
    std::int32_t Pitch = 0;
    std::int32_t CharSet = 0;
};
using OTFMetricsStruct = QRTSfntFontMetrics;
using TTFMetricsStruct = QRTSfntFontMetrics;
