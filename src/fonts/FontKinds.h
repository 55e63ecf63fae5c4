#pragma once

#include "fonts/QRTFont.h"

#include <initializer_list>
#include <memory>
#include <span>
#include <string_view>

namespace QRTInternal {

/// What a kind of font brings to the registry, which knows the kinds only by this. What is null it doesn't need.
struct FontKind
{
    QRTFontType type = QRTFontTypeNotSet;
    std::initializer_list<const char*> extensions = {}; ///< of its files, as they are written
    const char* addition = "";                          ///< to the short names that lists show
    std::unique_ptr<QRTFont> (*load)(int index) = nullptr;

    // Files with several faces
    int (*countFaces)(const char* path) = nullptr;
    std::uint32_t (*getFaceOffset)(int face, const char* path) = nullptr;

    // Tables beside the registry's own
    void (*buildTables)() = nullptr;
    void (*resetTables)() = nullptr;
    void (*completeInformation)() = nullptr; ///< reads what font lists show
    decltype(&QRTFont::sGetFontOtherGeneralInformation) getInformation = nullptr;
    void (*forgetFont)(const QRTFont* font) = nullptr; ///< before it ends
};

/// Each kind after those on whose tables its own rest.
std::span<const FontKind> GetFontKinds();

/// The kind of the fonts in files of an extension.
const FontKind& GetFontKind(std::string_view extension);

} // namespace QRTInternal
