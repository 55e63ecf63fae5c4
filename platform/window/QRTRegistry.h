#pragma once

#include <string>
#include <string_view>

// Answers to questions for a desktop's registry: font links and private characters are looked up by key. They come from
// a table in memory that starts empty.

enum class QRTRegistryRoot { Machine, User };

bool QRTRegistryOpen(QRTRegistryRoot root, const char16_t* key); ///< false: no such key, callers go on without

/// A value of several texts ends each of them with a null.
bool QRTRegistryRead(QRTRegistryRoot root, const char16_t* key, const char16_t* value, std::u16string& out);
bool QRTRegistryEnumerate(QRTRegistryRoot root, const char16_t* key, unsigned index, std::u16string& value,
                          std::u16string& out);
void QRTRegistrySet(QRTRegistryRoot root, const char16_t* key, const char16_t* value, std::u16string_view content);
