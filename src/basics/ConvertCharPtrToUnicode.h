#pragma once

// Texts from bytes to letters of 16 bits and back, one by one, whatever they mean. The new text is the caller's, for
// delete[]; of a missing one nothing comes.

char16_t* ConvertCharPtrToUnicode(const char* text);
char* ConvertUnicodeToCharPtr(const char16_t* text); ///< keeps the low byte of each
