#pragma once

#include <cstdint>
#include <optional>
#include <string>

/// A registered TrueType or OpenType font, in the table of its kind.
struct EnvSfntFontGeneralInformationType
{
    int OutlineIndex = 0;                  ///< its row in the outline fonts' table
    std::optional<std::string> FamilyName; ///< none until the font's tables are read
};
using EnvOpenTypeFontGeneralInformationType = EnvSfntFontGeneralInformationType;
using EnvTrueTypeFontGeneralInformationType = EnvSfntFontGeneralInformationType;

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
