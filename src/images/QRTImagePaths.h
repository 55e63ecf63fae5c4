#pragma once

#include "system/QRTUnicodeString.h"

extern "C" {

/// The full path of an image file in one of the variable's folders, or in "normal" or "small" inside it; null when it is in
/// none. The text is good until the thread's next call.
const char* QRTGetPathNameFromEnv(const char* variable, const char* file);
const char* QRTGetImagePathName(const char* file); ///< in the folders of QRTGraphicPath

#ifdef __clang__ // no C program calls it
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wreturn-type-c-linkage"
#endif
/// The extension of a file's name, without the dot. For numbered copies ("plan.tif.3") it is the one before the number.
QRTUnicodeString GetFileExtension(const QRTUnicodeString& file);
#ifdef __clang__
#pragma clang diagnostic pop
#endif
}
