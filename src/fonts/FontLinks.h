#pragma once

#include "system/QRTCollection.h"

namespace QRTInternal {

// Where the fonts for characters that a font lacks are named: in the desktop's registry, or in two simulation files that
// travel with a recording, so that a replay finds the same fonts on every machine.
//
// A simulation file is a text: "KeyName", the words of a key, "Data", the words of its value, and so on.

inline constexpr const char FontLinkFile[] = "FontLinkingRegistrySimulation";    ///< by family: the fonts to try next
inline constexpr const char EUDCFontFile[] = "FontLinkingRegistrySimulationTTE"; ///< by family: its users' characters

/// A recording is captured or replayed, or test fonts are asked for.
bool AreFontLinksSimulated();

/// Fonts with end users' own characters for a family: its own one, then the default. File names alone.
void GetEUDCFontsOfFamily(const QRTUnicodeString& family, QRTListValQRTUnicodeString& names);
void GetSimulatedEUDCFontsOfFamily(const QRTUnicodeString& family, QRTListValQRTUnicodeString& names);

/// All such fonts, for the font registry.
void GetAllEUDCFonts(QRTListValQRTUnicodeString& names, QRTListValQRTUnicodeString& paths);
void GetAllSimulatedEUDCFonts(QRTListValQRTUnicodeString& names, QRTListValQRTUnicodeString& paths);

void ReadSimulatedKeyNames(const char* path, QRTListValQRTUnicodeString& keys);
/// Empty: no such key or file. Each word of the value is followed by the character that follows it in the file.
QRTUnicodeString ReadSimulatedRegistryValue(const QRTUnicodeString& key, const char* path);

} // namespace QRTInternal
