#pragma once

#include <cstdint>
#include <memory>
#include <string>

/// What the font lists of an application show of an outline font. An empty text is one that nobody has found yet; the
/// numbers start at values that no font has.
struct EnvOutlineFontHeaderType
{
    std::string BaseFamilyName; ///< family without its width word
    std::string FullName, PostScriptName;
    std::string ShortName; ///< shown in lists; sfnt fonts get their kind appended
    std::string LongName;  ///< family as the font gives it
    std::int16_t Proportional = -1;
    std::int32_t StrokeWeight = -1000; ///< Type 1 fonts only
    std::string WeightName;            ///< "Thin" to "Heavy"
    std::int16_t WidthClass = -1000;   ///< -4 ultra-condensed to 4 ultra-expanded
    static constexpr float NoItalicAngle = -1000;
    float ItalicAngle = NoItalicAngle; ///< degrees
    std::int16_t Italic = -1, Bold = -1;
    static constexpr std::uint16_t NoCapHeight = 60000;
    std::uint16_t CapHeight = NoCapHeight;
};

/// A row of the outline fonts' table, `QRTOutlineFont::sEnvOutlineFontGenInfo`.
struct EnvOutlineFontGeneralInformationType
{
    int FontIndex = 0;                                ///< in the registry
    std::unique_ptr<EnvOutlineFontHeaderType> Header; ///< null until a reader needs it
};
