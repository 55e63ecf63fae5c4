#pragma once

#include "images/CodedFormats.h"
#include "images/QRTMMRasterAdministrator.h"
#include "system/QRTError.h"
#include "system/QRTLibraries.h"

#include <string_view>

// Where the readers and writers of image files get their work done: by the image-format libraries, which are loaded by
// name, or by the raster administrator while the variable QRTPRINT_IM is set.

/// What writers answer.
enum QRTImageWriterStatus {
    QRTImageWritten = 0,
    QRTImageBadArguments = -1, ///< also an invalid image
    QRTImageEmpty = 6,
    QRTImageCoderFailed = 7,
    QRTImageTooLarge = 8, ///< too wide or too high for the file format
    QRTImageNoCopy = 9,   ///< no image in a format that the coder takes
    QRTImageNoCoder = -444
};

inline constexpr const char* ImageFormatLibrary = "QRTMMediaImageFormat";
inline constexpr const char* RGBFormatLibrary = "QRTVisImageFormat";

bool UsesRasterAdministrator();

int CheckImageToWrite(const QRTPixelImage* image); ///< 0, or a writer's status
/// Hands an image to the caller of a reader, locked if that was asked for.
QRTPixelImage* Hand(QRTPixelImage* image, QRTReadOnlyState state);

/// Calls a function of a library; Entry is its type. Answers `missing` if no library has it, and `failed` after an internal
/// error.
template <class Entry, class Result, class... Arguments>
Result CallImageLibrary(const char* library, const char* name, Result missing, Result failed, Arguments&&... arguments)
{
    const auto entry = reinterpret_cast<Entry*>(QRTGetFunctionAddress(library, name));
    if (!entry)
        return missing;
    try {
        return entry(arguments...);
    } catch (const QRTInternalError&) {
        return failed;
    }
}

/// Reads an image, also from a DDS file, which only textures use. Null: there is no such file, or nothing here reads it.
QRTPixelImage* ReadTexturePixelImage(const QRTString& path, QRTReadOnlyState state);

// ---- the image-format libraries

QRTPixelImage* ReadGenericBitmapPixelImage(const char* file, QRTReadOnlyState state, int page);

/// Hands the image as it is to a writer's entry. The status is the entry's own.
template <class... Options>
int WriteLibraryPixelImage(const QRTPixelImage* image, const char* file, const char* library, const char* entry,
                           Options... options)
{
    if (!file)
        return QRTImageBadArguments;
    if (const int status = CheckImageToWrite(image))
        return status;
    using Write = int(const QRTString&, const QRTPixelImage*, Options...);
    return CallImageLibrary<Write>(library, entry, int(QRTImageNoCoder), int(QRTImageCoderFailed), QRTString(file),
                                   image, options...);
}
int WriteBilevelLibraryPixelImage(const QRTPixelImage* image, const char* file, const char* entry);

// ---- the raster administrator

constexpr int QRTRasterModeOfFormat = -1; ///< 2 for BMP files, 0 for others

/// A new image or null. `result` tells whether all of it could be read.
QRTPixelImage* ReadRasterPixelImage(const char* file, QRTReadOnlyState state, int page, int mode,
                                    HRESULT* result = nullptr);
QRTPixelImage* ReadRasterPixelImage(const void* buffer, int count, QRTReadOnlyState state);

/// Writes into a file if one is named, otherwise into memory. The image is converted to a format that suits the file's, and its
/// resolution is entered here.
int WriteRasterPixelImage(const QRTPixelImage* image, const char* file, unsigned char** buffer, int* count,
                          QRTMMImageWriteProp properties);
/// Writes the image as it is; answers 0 or 1.
int WriteRasterToMemory(const QRTPixelImage* image, unsigned char** buffer, int* count, QRTMMImageWriteProp properties);
QRTMMImageWriteProp GetTIFFProperties(int coding); ///< `coding` is a CodingFormat
