/*
 * Reads and writes images through code that is loaded by name at run time: functions of the
 * image-format library or the raster administrator. Readers hand their result to Hand, which
 * applies the read-only lock last. The two writers that convert an image first check it with
 * CheckImageToWrite and then pass the converted one to the coder. Around raster work, the
 * administrator's favorite engine is set to suit the file format and put back to the usual one
 * afterwards.
 */
#include "images/QRTImageCoders.h"

#include "system/QRTEnvironment.h"
#include "system/QRTFiles.h"

#include <cmath>

using namespace QRTInternal;

bool UsesRasterAdministrator()
{
    // Only the variable's presence counts, not its value: "0" turns the administrator on as well.
    return QRTGetEnv("QRTPRINT_IM") != nullptr;
}

int CheckImageToWrite(const QRTPixelImage* image)
{
    // The format is tested before the size, so an image without pixels counts as a bad argument
    // and not as an empty image.
    if (!image || image->GetFormat() == QRTPixelsNone)
        return QRTImageBadArguments;
    int width, height;
    image->GetSize(width, height);
    // QRTImageWritten is 0, so callers can return at once on a nonzero status. A 0 x 50 image
    // gives QRTImageEmpty, which is 6.
    return width < 1 || height < 1 ? QRTImageEmpty : QRTImageWritten;
}

QRTPixelImage* Hand(QRTPixelImage* image, QRTReadOnlyState state)
{
    // Null passes straight through, so readers can wrap their result without testing it.
    if (image && state == QRTReadOnlyImage)
        image->LockAsReadOnly();
    return image;
}

// ---- the image-format libraries

QRTPixelImage* ReadGenericBitmapPixelImage(const char* file, QRTReadOnlyState state, int page)
{
    if (!file)
        return nullptr;
    using Read = QRTPixelImage*(const QRTString&, int);
    // A typed null makes CallImageLibrary deduce QRTPixelImage* as its result; a bare nullptr
    // would give it a type that the entry's answer can't convert to.
    QRTPixelImage* const none = nullptr;
    return Hand(CallImageLibrary<Read>(ImageFormatLibrary, "ReadGenericBitmap", none, none, QRTString(file), page),
                state);
}

int WriteBilevelLibraryPixelImage(const QRTPixelImage* image, const char* file, const char* entry)
{
    if (const int status = CheckImageToWrite(image))
        return status;
    // The file name is not tested up to here: a null one is found inside the lambda, by
    // WriteLibraryPixelImage.
    return WriteAs(QRTPixelsBilevel, *image, int(QRTImageBadArguments), [=](const QRTPixelImage& coded) {
        return WriteLibraryPixelImage(&coded, file, ImageFormatLibrary, entry);
    });
}

// ---- the raster administrator

QRTMMRasterAdministrator* QRTMMRasterAdministrator::GetInstance()
{
    using Get = QRTMMRasterAdministrator*();
    QRTMMRasterAdministrator* const none = nullptr;
    // Null if the entry can't be found or ends in a QRTInternalError, so callers must test the
    // answer.
    return CallImageLibrary<Get>("QRTMMediaPixelImage", "GetRasterAdministrator", none, none);
}

namespace {

constexpr const char* UsualEngine = "ImageMagick";

/// Some formats come out better with another engine. False: this one goes with the usual.
bool ChooseEngine(QRTMMRasterAdministrator& administrator, std::int32_t format)
{
    // PNG sets "OpenAPI" and answers true; TIFF finds no engine here, changes nothing and answers
    // false. Putting the usual engine back is left to the caller.
    const char* const engine = format == QRTMMJPEG || format == QRTMMPNG ? "OpenAPI"
                               : format == QRTMMBMP                      ? "GDIplus"
                                                                         : nullptr;
    if (engine)
        administrator.SetFavoriteEngine(engine);
    return engine != nullptr;
}

/// `source`: a file's name, or a buffer and its size.
template <class Read, class... Source>
QRTPixelImage* ReadRaster(QRTReadOnlyState state, int page, Read&& read, const Source&... source)
{
    QRTMMRasterAdministrator* const administrator = QRTMMRasterAdministrator::GetInstance();
    if (!administrator)
        return nullptr;
    QRTMMImageProp properties;
    QRTMMImageSize size;
    // The query comes before the read because the format it finds decides the engine. If it fails,
    // the read is still tried, with the engine as it was.
    if (SUCCEEDED(administrator->GetImageInfo(source..., properties, size, page)))
        ChooseEngine(*administrator, properties.format);
    // The callback fills this by reference. If it leaves it null, Hand passes the null on to the
    // caller.
    QRTPixelImage* image = nullptr;
    read(*administrator, image, properties);
    // Done whether or not ChooseEngine changed anything, so that a choice made for this file
    // doesn't carry over to the next one.
    administrator->SetFavoriteEngine(UsualEngine);
    return Hand(image, state);
}

// What the administrator answers beside the usual results.
constexpr HRESULT FileNotCreated = QRTResult(0x80040052), FileNotWritten = QRTResult(0x80040204);

int StatusOf(HRESULT result)
{
    // S_FALSE is a success too. The 1, 3 and 4 have no name in QRTImageWriterStatus, and a result
    // not listed here, such as E_FAIL, becomes 7.
    switch (result) {
    case S_OK:
    case S_FALSE:
        return QRTImageWritten;
    case FileNotCreated:
        return 1;
    case FileNotWritten:
        return 3;
    case E_OUTOFMEMORY:
        return 4;
    case E_INVALIDARG:
        return QRTImageBadArguments;
    default:
        return QRTImageCoderFailed;
    }
}

CodedFormats FormatsOf(std::int32_t fileFormat)
{
    // BMP and JPEG have RGB in the fourth place, where the default has RGBA. JPEG also ends in
    // grey, because it has no bilevel pixels.
    switch (fileFormat) {
    case QRTMMCALS:
    case QRTMMIOCA:
    case QRTMMXPM:
    case QRTMMXWD:
        return {QRTPixelsBilevel, QRTPixelsBilevel, QRTPixelsBilevel, QRTPixelsBilevel, QRTPixelsBilevel};
    case QRTMMBMP:
        return {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsBilevel};
    case QRTMMJPEG:
        return {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsGrey};
    default:
        return {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGBA, QRTPixelsBilevel};
    }
}

} // namespace

QRTPixelImage* ReadRasterPixelImage(const char* file, QRTReadOnlyState state, int page, int mode, HRESULT* result)
{
    if (!file)
        return nullptr;
    const QRTUnicodeString name(file);
    const auto read = [&](QRTMMRasterAdministrator& administrator, QRTPixelImage*& image,
                          const QRTMMImageProp& properties) {
        // Worked out in the callback because the format is known only after the query in
        // ReadRaster. A mode given by the caller wins: with 0, even a BMP file is read in mode 0.
        const int usual = properties.format == QRTMMBMP ? 2 : 0;
        const HRESULT done = administrator.Read(name, image, page, mode == QRTRasterModeOfFormat ? usual : mode);
        // Set only when a read took place; without a file name or an administrator the caller's
        // value stays as it was.
        if (result)
            *result = done;
    };
    return ReadRaster(state, page, read, name);
}

QRTPixelImage* ReadRasterPixelImage(const void* buffer, int count, QRTReadOnlyState state)
{
    if (!UsesRasterAdministrator() || !buffer || count < 1)
        return nullptr;
    const auto read = [=](QRTMMRasterAdministrator& administrator, QRTPixelImage*& image, const QRTMMImageProp&) {
        administrator.Read(buffer, count, image, 0);
    };
    // Buffer and count travel together as the source, so the query gets both of them, and then
    // page 0.
    return ReadRaster(state, 0, read, buffer, count);
}

int WriteRasterPixelImage(const QRTPixelImage* image, const char* file, unsigned char** buffer, int* count,
                          QRTMMImageWriteProp properties)
{
    // A file name is enough by itself; without one, both buffer and count are needed. If all are
    // given, the file wins.
    if (!UsesRasterAdministrator() || (!file && (!buffer || !count)))
        return QRTImageBadArguments;
    if (const int status = CheckImageToWrite(image))
        return status;
    const float pixelSize = image->GetXPixelSize();
    constexpr float Inch = 25.4f;
    // Millimetres per inch divided by the pixel size, cut to a whole number: 0.25 gives 101.6 and
    // so 101. A size of zero or less is replaced first, as it can't give a resolution.
    properties.resolution = std::trunc(Inch / (pixelSize > 0 ? pixelSize : QRTPixelImage::DefaultPixelSize));
    return WriteInFormat(FormatsOf(properties.format), *image, int(QRTImageNoCopy), [&](const QRTPixelImage& coded) {
        QRTMMRasterAdministrator* const administrator = QRTMMRasterAdministrator::GetInstance();
        if (!administrator)
            return int(QRTImageCoderFailed);
        const bool chosen = ChooseEngine(*administrator, properties.format);
        const HRESULT result = file ? administrator->Write(&coded, QRTUnicodeString(file), properties)
                                    : administrator->Write(&coded, *buffer, *count, properties);
        if (chosen)
            administrator->SetFavoriteEngine(UsualEngine);
        return StatusOf(result);
    });
}

int WriteRasterToMemory(const QRTPixelImage* image, unsigned char** buffer, int* count, QRTMMImageWriteProp properties)
{
    // Each unmet condition ends as a null administrator and so as the one answer 1. The image's
    // size and format aren't checked here.
    QRTMMRasterAdministrator* const administrator =
        UsesRasterAdministrator() && image && buffer && count ? QRTMMRasterAdministrator::GetInstance() : nullptr;
    if (!administrator)
        return 1;
    constexpr int ToMemory = 130;
    // The properties are a copy, so the caller's own stay unchanged.
    properties.toMemory = ToMemory;
    ChooseEngine(*administrator, properties.format);
    const HRESULT result = administrator->Write(image, *buffer, *count, properties);
    administrator->SetFavoriteEngine(UsualEngine);
    return FAILED(result) ? 1 : 0;
}

QRTMMImageWriteProp GetTIFFProperties(int coding)
{
    constexpr std::int32_t Plain = 2, Group4 = 7, PackBits = 9, IndexedSize = 128;
    QRTMMImageWriteProp properties = {.format = QRTMMTIFF, .coding = Plain};
    // Size and coding are set separately: the indexed PackBits codings take size 128 and fall
    // through to coding 9, while the plain indexed ones take 128 and keep coding 2. A value not
    // listed gives a plain TIFF.
    switch (coding) {
    case QRTOldCodingIndexedPackBits:
    case QRTCodingIndexedPackBits:
        properties.size = IndexedSize;
        [[fallthrough]];
    case QRTOldCodingPackBits:
    case QRTCodingPackBits:
        properties.coding = PackBits;
        break;
    case QRTOldCodingIndexed:
    case QRTCodingIndexed:
        properties.size = IndexedSize;
        break;
    case QRTCodingGroup4:
        properties.coding = Group4;
        break;
    }
    return properties;
}
