// The image files that pixel images are read from and written to, by the names of the format table.
#include "images/QRTPixelImage.h"

#include "images/PixelRows.h"
#include "images/QRTImageCoders.h"
#include "images/QRTImageFormats.h"
#include "images/QRTImageReaders.h"
#include "images/QRTImageWriters.h"

#include <span>

using namespace QRTInternal;

namespace {

// Ties a status number to the key of an error text. Numbers have a meaning only within one table:
// 1 is "FileCreate" for TrueColorKeys, "FileWrite" for GreyKeys and "FileClose" for RGBKeys. So a
// reader or writer must be paired with its own table.
struct StatusKey
{
    int status;
    const char* key;
};

/// Records what a reader's or writer's status means, if it has a meaning; false: none.
bool RecordStatus(int status, std::span<const StatusKey> keys)
{
    // The first match counts. None of the tables lists 0, so a success records nothing and gives
    // false.
    for (const StatusKey& entry : keys)
        if (entry.status == status) {
            QRTStatCleaner::SetError(entry.key);
            return true;
        }
    return false;
}

constexpr StatusKey GenericReaderKeys[] = {{-1, "InvalidFile"}, {-100, "CompNotSupport"}, {-101, "GIFError"}};
// Numbers that are left out, such as 9, make CreateFromFile fall back to "ReadError".
constexpr StatusKey TIFFReaderKeys[] = {{-100, "CompNotSupport"}, {5, "InvalidFile"},    {6, "FileNotSupport"},
                                        {7, "CompNotSupport"},    {8, "FileNotSupport"}, {10, "NoStripTiff"},
                                        {11, "InvalidFile"},      {12, "FileOpen"},      {13, "InvalidFile"},
                                        {14, "TIFFOrientation"},  {15, "InvalidFile"},   {16, "TIFFindexcolormiss"},
                                        {17, "InvalidFile"},      {18, "DecompError"}};

constexpr StatusKey TrueColorKeys[] = {{1, "FileCreate"}, {2, "FileClose"}, {3, "FileWrite"}, {5, "Memory"}};
constexpr StatusKey GreyKeys[] = {{1, "FileWrite"}, {2, "ImageSizeNull"}, {3, "InternalErrorFlag"}, {4, "Memory"}};
constexpr StatusKey RGBKeys[] = {{1, "FileClose"}, {2, "FileWrite"}};
constexpr StatusKey BMPKeys[] = {{1, "FileCreate"}, {2, "FileWrite"}, {3, "FileWrite"},
                                 {4, "FileWrite"},  {5, "FileClose"}, {6, "ImageSizeNull"}};
constexpr StatusKey UsualKeys[] = {{-444, "NoLib"}, {1, "FileCreate"}, {5, "FileClose"}, {6, "ImageSizeNull"}};

/// One writer for each name of the format table.
struct Writer
{
    std::string_view name;
    // A plain function pointer, so settings such as a coding or a quality have to be fixed in the
    // function itself.
    int (*write)(const QRTPixelImage* image, const char* file);
    std::span<const StatusKey> keys;
};

// Makes the coding part of the function's type, which gives one function per coding that fits
// Writer::write. The templates for black and white and for JPEG do the same.
template <CodingFormat Coding>
int WriteTrueColor(const QRTPixelImage* image, const char* file)
{
    return WriteTIFFPixelImage(image, file, Coding);
}
template <CodingFormat Coding>
int WriteBW(const QRTPixelImage* image, const char* file)
{
    return WriteTIFFBWPixelImage(image, file, Coding);
}
template <int Quality>
int WriteJPEG(const QRTPixelImage* image, const char* file)
{
    return WriteJPEGPixelImage(image, file, Quality, 0);
}
int WriteGrey(const QRTPixelImage* image, const char* file)
{
    return WriteTIFFGreyPixelImage(image, file, QRTCodingPackBits);
}
int WriteRGB(const QRTPixelImage* image, const char* file)
{
    return WriteRGBPixelImage(image, file, QRTCodingPlain);
}
int WriteBMP(const QRTPixelImage* image, const char* file)
{
    return WriteBMPPixelImage(image, file, 0);
}

// The names are compared exactly, capitals included. An entry here isn't enough to write a format:
// the format table must also have a row for that name with the direction "W" and the handler
// "DEFAULT".
constexpr Writer Writers[] = {
    {"TIFF", WriteTrueColor<QRTCodingPlain>, TrueColorKeys},
    {"TIFFPB", WriteTrueColor<QRTCodingIndexedPackBits>, TrueColorKeys},
    {"TIFFTCPB", WriteTrueColor<QRTCodingPackBits>, TrueColorKeys},
    {"TIFFINDEX", WriteTrueColor<QRTCodingIndexed>, TrueColorKeys},
    {"TIFFGREY", WriteGrey, GreyKeys},
    {"TIFFBWPB", WriteBW<QRTCodingPackBits>, GreyKeys},
    {"TIFFG4", WriteBW<QRTCodingGroup4>, GreyKeys},
    {"RGB", WriteRGB, RGBKeys},
    {"BMP", WriteBMP, BMPKeys},
    {"JPEG_FAIR", WriteJPEG<50>, UsualKeys},
    {"JPEG", WriteJPEG<75>, UsualKeys},
    {"JPEG_HIGH", WriteJPEG<100>, UsualKeys},
    {"PNG", WritePNGPixelImage, UsualKeys},
    {"CALS", WriteCALSPixelImage, UsualKeys},
    {"IFF", WriteIFFPixelImage, UsualKeys},
    {"IOCA", WriteIOCAPixelImage, UsualKeys},
    {"PCX", WritePCXPixelImage, UsualKeys},
    {"PICT", WritePICTPixelImage, UsualKeys},
    {"PSD", WritePSDPixelImage, UsualKeys},
    {"RAST", WriteRASTPixelImage, UsualKeys},
    {"TGA", WriteTGAPixelImage, UsualKeys},
    {"XPM", WriteXPMPixelImage, UsualKeys},
    {"XWD", WriteXWDPixelImage, UsualKeys},
};

/// The row of the format table for a name and a direction; null: there is none.
const QRTImageFormats::Row* FindRow(const QRTImageFormats* formats, const QRTString& name, const char* direction)
{
    // A table that isn't there counts as one without the row, so callers have one case to check.
    return formats ? formats->Find(name, direction) : nullptr;
}

bool IsOurs(const QRTImageFormats::Row& row)
{
    // Entries of a row may be null; a row without a handler isn't served here.
    const QRTString* const handler = row[QRTImageFormats::Handler];
    return handler && *handler == "DEFAULT";
}

} // namespace

int QRTPixelImage::WriteToFile(const QRTString& format, const QRTString& path) const
{
    // Blocks are first unpacked into a temporary copy, RGB for QRTPixelsDXT1 and RGBA for the
    // other block formats, which the reference releases on return. The copy holds plain pixels, so
    // the call repeats only once.
    if (HasBlockFormat(_format)) {
        const QRTPixelImageFormat plain = _format == QRTPixelsDXT1 ? QRTPixelsRGB : QRTPixelsRGBA;
        const auto copy = QRTRef<QRTPixelImage>::Take(Duplicate(plain));
        return copy ? copy->WriteToFile(format, path) : -1;
    }
    const QRTImageFormats::Row* const row = FindRow(QRTStatCleaner::GetFormats(), format, "W");
    if (!row)
        return Failure("Format", 100);
    const std::string_view name = format.ConvertToChar();
    const Writer* const writer = std::find_if(std::begin(Writers), std::end(Writers),
                                              [=](const Writer& candidate) { return candidate.name == name; });
    // The name is known to the table, but another handler serves it or there is no writer for it.
    // The answer -1 sets this apart from the 100 for an unknown name.
    if (!IsOurs(*row) || writer == std::end(Writers))
        return Failure("FormatNoSupport", -1);
    const int status = writer->write(this, path);
    // This status means the same for all writers and is checked before their own tables. Any other
    // goes back to the caller as it is, even when no key explains it.
    if (status == QRTImageTooLarge)
        QRTStatCleaner::SetError("ImageSizeLarge");
    else
        RecordStatus(status, writer->keys);
    return status;
}

QRTPixelImage* QRTPixelImage::CreateFromFile(const QRTString& path, QRTReadOnlyState state, int page)
{
    QRTStatCleaner::InitStatClean();
    if (UsesRasterAdministrator()) {
        HRESULT result = S_OK;
        QRTPixelImage* const image = ReadRasterPixelImage(path, state, page, QRTRasterModeOfFormat, &result);
        // A failed result can still come with an image. That one is released here, since the
        // caller gets null and couldn't do it.
        if (image && FAILED(result)) {
            image->Release();
            return nullptr;
        }
        return image;
    }
    // Starts at a number without a key, so a reader that fails without setting it ends in
    // "ReadError".
    int status = 0;
    QRTPixelImage* const image = ReadGenericPixelImage(path, state, page, &status);
    if (!image && !RecordStatus(status, GenericReaderKeys))
        QRTStatCleaner::SetError("ReadError");
    return image;
}

// Picks the reader by name, after the same check of row and handler as for writing, but with the
// direction "R". Only the TIFF reader receives the page and reports a status; for the other
// formats the page is ignored.
QRTPixelImage* QRTPixelImage::CreateFromFile(const QRTString& format, const QRTString& path, QRTReadOnlyState state,
                                             int page)
{
    const QRTImageFormats::Row* const row = FindRow(QRTStatCleaner::GetFormats(), format, "R");
    QRTPixelImage* image = nullptr;
    int status = 0;
    if (row && IsOurs(*row)) {
        if (format == "TIFF")
            image = ReadTIFFPixelImage(path, state, page, &status);
        else if (format == "RGB")
            image = ReadRGBPixelImage(path, state);
        else if (format == "PICTURE")
            image = ReadPicturePixelImage(path, state);
        else if (format == "JPEG" || format == "PNG")
            image = ReadPNGPixelImage(path, state);
        else if (format == "BMP")
            image = ReadBMPPixelImage(path, state);
    }
    // An unknown name, another handler and a reader that gave neither image nor status all arrive
    // here with 0 and get "ReadError".
    if (!image && !RecordStatus(status, TIFFReaderKeys))
        QRTStatCleaner::SetError("ReadError");
    return image;
}

int QRTPixelImage::GetNumberOfPages(const QRTString& path)
{
    QRTStatCleaner::InitStatClean();
    // The colons are needed: without them the name would mean this method, which would call itself
    // without end.
    const int pages = ::GetNumberOfPages(path);
    // A count of 0 or less is a failure and is handed on unchanged, along with the error text.
    return pages > 0 ? pages : Failure("InvalidFile", pages);
}

int QRTPixelImage::IsValidBitmapFile(const QRTString& path)
{
    QRTStatCleaner::InitStatClean();
    if (UsesRasterAdministrator()) {
        QRTMMRasterAdministrator* const administrator = QRTMMRasterAdministrator::GetInstance();
        QRTMMImageProp properties;
        QRTMMImageSize size;
        if (administrator)
            administrator->GetImageInfo(QRTUnicodeString(path), properties, size, 0);
        // The comparison gives 1 or 0. Unlike the way without the administrator, this one records
        // no error text of its own for an unknown format.
        return properties.format != QRTMMUnknown;
    }
    // Without the library every type is unknown, too.
    const bool canTell = QRTGetFunctionAddress(ImageFormatLibrary, "ReadBitmapFileType") != nullptr;
    // The type is asked for only when the function is there; -1 stands for a type that wasn't
    // recognised. Either failure answers 0 with "InvalidFile".
    return canTell && GetBitmapFileType(path) != -1 ? 1 : Failure("InvalidFile", 0);
}
