/*
 * Reads image files into pixel images, answers questions about such files and turns bilevel
 * rasters into grey images. While UsesRasterAdministrator holds, most readers go straight to the
 * administrator; otherwise the generic reader asks the library for the file's base type and picks
 * the reader by it. The RGB and PICTURE readers use their own library in both cases. Images leave
 * through Hand, so changes to them must be made before that call.
 */
#include "images/QRTImageReaders.h"

#include "images/PixelRows.h"
#include "images/QRTImageCoders.h"
#include "images/QRTImagePaths.h"
#include "system/QRTEnvironment.h"
#include "system/QRTFiles.h"

#include <cstring>
#include <span>

using namespace QRTInternal;

namespace {

constexpr int BMPMode = 2; // in which the raster administrator reads such files

/// "BMP", "GIF", "RGB", "PICTURE", "TIFF_LZW", "INVALID" or anything else. Empty: no image-format library.
std::string_view GetBaseType(const char* file)
{
    using Read = const char*(const QRTString&);
    const char* const none = nullptr;
    const char* const type =
        CallImageLibrary<Read>(ImageFormatLibrary, "ReadBitmapBaseType", none, none, QRTString(file));
    // A string_view must not be built from null, so a missing type becomes an empty one, which the
    // callers test for.
    return type ? type : "";
}

bool EndsWithBMP(std::string_view name)
{
    constexpr std::string_view Ending = ".bmp";
    if (name.size() < Ending.size())
        return false;
    name.remove_prefix(name.size() - Ending.size());
    // Adding 32 turns a capital into its small letter: 'B' is 66 and 'b' 98, so "Plan.BMP" passes
    // too.
    return std::equal(name.begin(), name.end(), Ending.begin(),
                      [](char letter, char wanted) { return letter == wanted || letter + ('a' - 'A') == wanted; });
}

/// Where a bitmap with a bare name is; empty: nowhere.
std::string FindBMP(const char* file)
{
    std::string name = file;
    // A name with a folder in it is returned without looking whether the file exists; the reader
    // finds that out.
    if (name.find_first_of("/\\") != name.npos)
        return name;
    if (!EndsWithBMP(name))
        name += ".bmp";
    // The name as it stands is tried before the folders of QRTGraphicPath. By now "plan" has
    // become "plan.bmp".
    if (QRTFileAccess(name.c_str(), 4) == 0)
        return name;
    const char* const found = QRTGetImagePathName(name.c_str());
    // Returning a string copies the path out of the buffer that the next search overwrites.
    return found ? found : "";
}

/// Bitmaps of the installation count as drawn for the screen, whatever they say themselves.
bool IsGraphicResource(std::string_view file)
{
    const std::vector<std::string> folders = QRTGetFolderList("QRTGraphicPath");
    // Without the variable, each bitmap counts as one of the installation. Otherwise the texts are
    // compared, so the path must begin exactly as the folder is spelled in the variable.
    return !QRTGetEnv("QRTGraphicPath") ||
           std::any_of(folders.begin(), folders.end(), [file](const auto& folder) { return file.starts_with(folder); });
}

} // namespace

QRTPixelImage* ReadGenericPixelImage(const char* file, QRTReadOnlyState state, int page, int* status)
{
    // Mode 0 applies to BMP files as well here, while ReadBMPPixelImage asks for BMPMode. The
    // status is set only on the library's path below.
    if (UsesRasterAdministrator())
        return ReadRasterPixelImage(file, state, page, 0);
    int unused;
    // Lets the code below set a status without asking each time whether the caller wants one.
    int& result = status ? *status : unused;
    result = 0;
    const std::string_view type = GetBaseType(file);
    // Null with status 0 means that no type was found; a file whose type is known but whose reader
    // fails gives -2.
    if (type.empty())
        return nullptr;
    if (type == "INVALID" || type == "GIF") {
        result = type == "GIF" ? -101 : -1;
        return nullptr;
    }
    // Only the last of these readers takes the page; for the other three it has no effect.
    QRTPixelImage* const image = type == "BMP"       ? ReadBMPPixelImage(file, state)
                                 : type == "RGB"     ? ReadRGBPixelImage(file, state)
                                 : type == "PICTURE" ? ReadPicturePixelImage(file, state)
                                                     : ReadGenericBitmapPixelImage(file, state, page);
    if (!image)
        result = -2;
    return image;
}

QRTPixelImage* ReadBMPPixelImage(const char* file, QRTReadOnlyState state)
{
    if (!file)
        return nullptr;
    if (UsesRasterAdministrator())
        return ReadRasterPixelImage(file, state, 0, BMPMode);
    const std::string path = FindBMP(file);
    // Read as modifiable whatever the caller asked for, because the pixel sizes may still be
    // changed below. The lock follows in Hand.
    QRTPixelImage* const image =
        path.empty() ? nullptr : ReadGenericBitmapPixelImage(path.c_str(), QRTModifiableImage, 0);
    if (image && IsGraphicResource(path)) {
        image->SetXPixelSize(QRTPixelImage::DefaultPixelSize);
        image->SetYPixelSize(QRTPixelImage::DefaultPixelSize);
    }
    return Hand(image, state);
}

QRTPixelImage* ReadPNGPixelImage(const char* file, QRTReadOnlyState state)
{
    return UsesRasterAdministrator() ? ReadRasterPixelImage(file, state, 0, 0)
                                     : ReadGenericBitmapPixelImage(file, state, 0);
}

QRTPixelImage* ReadJPEGPixelImage(const char* file, QRTReadOnlyState state)
{
    // The PNG reader names no format in either of its calls, so it serves JPEG files just as well.
    return ReadPNGPixelImage(file, state);
}

QRTPixelImage* ReadTIFFPixelImage(const char* file, QRTReadOnlyState state, int page, int* status)
{
    if (UsesRasterAdministrator())
        return ReadRasterPixelImage(file, state, page, 0);
    const std::string_view type = GetBaseType(file);
    const bool lzw = type == "TIFF_LZW";
    if (status)
        *status = lzw ? 7 : 0;
    // LZW files are refused with status 7. A file without a type gives null too, but with status
    // 0.
    return lzw || type.empty() ? nullptr : ReadGenericBitmapPixelImage(file, state, page);
}

QRTPixelImage* ReadRGBPixelImage(const char* file, QRTReadOnlyState state)
{
    using Read = QRTPixelImage*(const QRTString&);
    QRTPixelImage* const none = nullptr;
    return file ? Hand(CallImageLibrary<Read>(RGBFormatLibrary, "ReadRGB", none, none, QRTString(file)), state) : none;
}

QRTPixelImage* ReadPicturePixelImage(const char* file, QRTReadOnlyState state)
{
    using ReadHeader = int(const char*, std::int32_t* header, std::int32_t* size);
    using ReadData = int(const char*, std::int32_t header, const std::int32_t* origin, const std::int32_t* size,
                         unsigned char* planes);
    // Looks for the second function before calling the first, so no header is read when the pixels
    // couldn't be.
    if (!file || !QRTGetFunctionAddress(RGBFormatLibrary, "ripicrdt"))
        return nullptr;
    std::int32_t header = 0, size[2] = {100, 100};
    // The -1 for a missing function or an internal error counts as a failure, just like a nonzero
    // answer of the function itself.
    if (CallImageLibrary<ReadHeader>(RGBFormatLibrary, "ripicrhd", -1, -1, file, &header, size) != 0)
        return nullptr;
    const std::size_t bytes = PixelBufferSize(size[0], size[1], QRTPixelsRGB);
    // Zero bytes and a failed allocation both leave this null, so one test below covers them.
    // Without nothrow, a lack of memory would throw instead.
    const std::unique_ptr<unsigned char[]> planes(bytes > 0 ? new (std::nothrow) unsigned char[bytes]() : nullptr);
    const std::int32_t origin[2] = {1, 1};
    if (!planes ||
        CallImageLibrary<ReadData>(RGBFormatLibrary, "ripicrdt", -1, -1, file, header, origin, size, planes.get()) != 0)
        return nullptr;

    auto image = QRTMake<QRTPixelImage>(size[0], size[1], QRTPixelsRGB);
    auto* const pixels = AsPixels<RGBPixel>(image->GetPixelsToModify());
    if (!pixels)
        return nullptr;
    const std::size_t width = size[0], height = size[1], plane = width * height;
    for (std::size_t y = 0; y < height; ++y) { // the file's first row is the highest
        // The buffer holds all red bytes, then all green, then all blue. For 4 x 3 pixels a plane
        // has 12 bytes: y = 0 starts at (3 - 1 - 0) * 4 = 8, and x = 1 takes the bytes 9, 21 and
        // 33.
        const unsigned char* const row = &planes[(height - 1 - y) * width];
        for (std::size_t x = 0; x < width; ++x)
            pixels[y * width + x] = {row[x], row[plane + x], row[2 * plane + x]};
    }
    // Detach gives up ownership; otherwise the image would be released on return.
    return Hand(image.Detach(), state);
}

// ---- questions about files

namespace {

/// Types as the image-format library numbers them, by the raster administrator's formats.
int TypeOf(const QRTMMImageProp& properties)
{
    // Indexed by the administrator's format: 3 gives 29, unless a row of Kinds matches first. The
    // table covers 0 to 57, so adding or dropping an entry in the middle shifts the ones behind
    // it.
    static constexpr std::int8_t Types[] = {
        -1, 38, 1,  29, 18, 5,  80, 27, 72, 31, 62, 11, 48, 55, 14, 54, 4,   22, 25, 26, // 0 to 19
        28, 42, 24, 49, 71, 77, 56, 13, 70, 23, 19, 21, 61, 30, 65, 57, 76,  2,  59, 39, // to 39
        41, 15, 43, 37, 60, 3,  32, 0,  68, 58, 6,  5,  20, 35, 36, 55, 100, 101};
    struct Kind
    {
        std::int32_t format, kind;
        int type;
    };
    static constexpr Kind Kinds[] = {{QRTMMBMP, 3, 12},   {QRTMMGIF, 13, 44},  {QRTMMTIFF, 4, 7},   {QRTMMTIFF, 6, 8},
                                     {QRTMMTIFF, 7, 10},  {QRTMMTIFF, 8, 9},   {QRTMMTIFF, 9, 16},  {QRTMMTIFF, 10, 40},
                                     {QRTMMTIFF, 12, 66}, {QRTMMTIFF, 14, 46}, {QRTMMTIFF, 15, 47}, {QRTMMTIFF, 16, 17},
                                     {QRTMMTIFF, 17, 73}};
    // Comes before the table because one format can have several types: TIFF is 10 with kind 7 but
    // 9 with kind 8. A kind not listed falls back to the table.
    for (const Kind& kind : Kinds)
        if (kind.format == properties.format && kind.kind == properties.kind)
            return kind.type;
    const bool listed = properties.format >= 0 && properties.format < std::ssize(Types);
    // A format outside the table is answered unchanged, and the test for negative values keeps it
    // from being used as an index.
    return listed ? Types[properties.format] : properties.format;
}

/// The administrator, when it knows such files; the image in it is readable then.
QRTMMRasterAdministrator* GetAdministratorOf(const QRTUnicodeString& file)
{
    QRTMMRasterAdministrator* const administrator = QRTMMRasterAdministrator::GetInstance();
    // Goes by the extension alone, so "plan.tif.3" is looked up as "tif". Whether the file itself
    // can be read is left to IsReadable.
    const QRTMMFormatInfo* const info = administrator ? administrator->GetInfoFromExt(GetFileExtension(file)) : nullptr;
    return info && info->known ? administrator : nullptr;
}

bool IsReadable(QRTMMRasterAdministrator& administrator, const QRTUnicodeString& file)
{
    QRTPixelImage* image = nullptr;
    const HRESULT result = administrator.Read(file, image, 0, 0);
    // The image was needed only for the trial. It is released whatever the result says, so one
    // that comes with a failure doesn't leak.
    if (image)
        image->Release();
    return SUCCEEDED(result);
}

} // namespace

int GetBitmapFileType(const char* file)
{
    if (UsesRasterAdministrator()) {
        const QRTUnicodeString name(file);
        QRTMMRasterAdministrator* const administrator = GetAdministratorOf(name);
        QRTMMImageProp properties;
        QRTMMImageSize size;
        // For an unknown extension or an unreadable file the query is skipped, and TypeOf works on
        // the properties as they were constructed.
        if (administrator && IsReadable(*administrator, name))
            administrator->GetImageInfo(name, properties, size, 0);
        return TypeOf(properties);
    }
    using Read = int(const QRTString&);
    return CallImageLibrary<Read>(ImageFormatLibrary, "ReadBitmapFileType", 0, 0, QRTString(file));
}

int GetNumberOfPages(const char* file)
{
    if (UsesRasterAdministrator()) {
        const QRTUnicodeString name(file);
        QRTMMRasterAdministrator* const administrator = GetAdministratorOf(name);
        // The order matters: IsReadable needs an administrator. An unknown or unreadable file has
        // 0 pages, the same answer as when the library is missing.
        return administrator && IsReadable(*administrator, name) ? administrator->GetNumberOfPages(name) : 0;
    }
    using Read = int(const QRTString&);
    return CallImageLibrary<Read>(ImageFormatLibrary, "ReadNumberOfPages", 0, 0, QRTString(file));
}

// ---- rasters

QRTPixelImage* CreatePixelImageFromRaster(unsigned char* raster, int width, int height, QRTReadOnlyState state)
{
    auto image = QRTMake<QRTPixelImage>(width, height, QRTPixelsGrey);
    // A null raster ends in the same test as an image without pixels; the new image is then
    // released by its holder.
    unsigned char* const pixels = raster ? image->GetPixelsToModify() : nullptr;
    if (!pixels)
        return nullptr;
    const unsigned end = width;
    for (int y = 0; y < height; ++y) {
        const unsigned char* const bits = raster + y * BitRowSize(width);
        unsigned char* const row = pixels + static_cast<std::size_t>(y) * width; // black so far
        // A 0 bit is white and a 1 bit black, and only white is written. For the bits 00011100,
        // three pixels become 255, three are skipped and the last two become 255. While x is below
        // end one of the two runs has a length, so the loop moves on.
        for (unsigned x = 0; x < end;) {
            const unsigned white = CCITT::find_zero_run(bits, x, end);
            std::memset(row + x, 255, white);
            x += white;
            x += CCITT::find_one_run(bits, x, end);
        }
    }
    return Hand(image.Detach(), state);
}

int rastopix(unsigned char* raster, std::int32_t* width, std::int32_t* height, QRTPixelImage** image, int* status)
{
    if (!width || !height || !image)
        return 0;
    *image = CreatePixelImageFromRaster(raster, *width, *height, QRTModifiableImage);
    // The return value is 0 in every case, so success shows only in the image and in this status,
    // where 100 means no image. With a null width, height or image, nothing is written at all.
    if (status)
        *status = *image ? 0 : 100;
    return 0;
}
