#pragma once

/// Converters without state. Neither counts or writes a terminator.
struct QRTSysTSCodePage
{
    /// The character that begins at `place`, which moves to its last unit: that of a pair is the next one.
    static char32_t ReadCharacter(const char16_t* units, int count, int& place);

    static int ConvertUCS2ToUTF8(const char16_t* units, int count, char* out); ///< bytes written, at most 4 a unit
    static int ConvertUTF8ToUCS2(const char* bytes, int count, char16_t* out); ///< units written, at most 1 a byte
};

int QRTGetAnsiCodePage();              ///< 1252 unless the locale's language has another one
void QRTSetAnsiCodePage(int codePage); ///< for tests; 0: the locale's again
