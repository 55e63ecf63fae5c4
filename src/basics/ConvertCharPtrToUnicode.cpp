/*
 * Both functions measure the text, allocate room for it and its final zero, and convert each unit
 * alone.
 */
#include "basics/ConvertCharPtrToUnicode.h"

#include <algorithm>
#include <string>

char16_t* ConvertCharPtrToUnicode(const char* text)
{
    if (!text)
        return nullptr;
    const std::size_t size = std::char_traits<char>::length(text) + 1;
    auto* const letters = new char16_t[size];
    // Without the cast, 0xE9 would become 0xFFE9 where `char` is signed.
    std::transform(text, text + size, letters, [](char byte) { return static_cast<unsigned char>(byte); });
    return letters;
}

char* ConvertUnicodeToCharPtr(const char16_t* text)
{
    if (!text)
        return nullptr;
    const std::size_t size = std::char_traits<char16_t>::length(text) + 1;
    auto* const bytes = new char[size];
    // 0x0141 becomes 0x41.
    std::transform(text, text + size, bytes, [](char16_t letter) { return static_cast<char>(letter); });
    return bytes;
}
