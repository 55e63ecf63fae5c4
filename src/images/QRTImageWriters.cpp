/*
 * Writes pixel images to files and answers with one status number, 0 for success. Apart from
 * WriteRGBPixelImage and WriteFixedSizeHPRTLPixelImage, a writer asks UsesRasterAdministrator and
 * then hands the image either to the administrator, with a format number and properties, or to the
 * image-format library, with the name of an entry. BMP and JPEG images are first converted for the
 * library by a table of formats, while the grey and black-and-white TIFF writers convert on both
 * paths. WriteTIFFPixelImage picks one of the three TIFF writers by the format of the image.
 */
#include "images/QRTImageWriters.h"

#include "images/QRTImageCoders.h"

using namespace QRTInternal;

namespace {

// The null buffer and count stand for writing to a file. The memory writers call
// WriteRasterPixelImage the other way round, with a null name, so a missing name has to end here.
int WriteRaster(const QRTPixelImage* image, const char* file, const QRTMMImageWriteProp& properties)
{
    return file ? WriteRasterPixelImage(image, file, nullptr, nullptr, properties) : int(QRTImageBadArguments);
}

template <class... Options>
int WriteCoded(const CodedFormats& formats, const QRTPixelImage* image, const char* file, const char* entry,
               Options... options)
{
    // This check must come before WriteInFormat, which gets the image by reference. Any status but
    // 0 goes straight back to the caller.
    if (const int status = CheckImageToWrite(image))
        return status;
    return WriteInFormat(formats, *image, int(QRTImageNoCopy), [&](const QRTPixelImage& coded) {
        return WriteLibraryPixelImage(&coded, file, ImageFormatLibrary, entry, options...);
    });
}

// Passes the image on without converting it. `format` and `entry` must name the same file format,
// since only one of them is used in a call. Properties that aren't set here keep their defaults,
// such as coding 1 and quality 80.
int Write(const QRTPixelImage* image, const char* file, QRTMMFormat format, const char* entry)
{
    return UsesRasterAdministrator() ? WriteRaster(image, file, {.format = format})
                                     : WriteLibraryPixelImage(image, file, ImageFormatLibrary, entry);
}

int WriteBilevel(const QRTPixelImage* image, const char* file, QRTMMFormat format, const char* entry)
{
    return UsesRasterAdministrator() ? WriteRaster(image, file, {.format = format})
                                     : WriteBilevelLibraryPixelImage(image, file, entry);
}

} // namespace

int WriteBMPPixelImage(const QRTPixelImage* image, const char* file, int flag)
{
    // The administrator gets coding 3 for any flag but 0, and coding 2 for 0. The library gets the
    // flag itself.
    if (UsesRasterAdministrator())
        return WriteRaster(image, file, {.format = QRTMMBMP, .coding = flag ? 3 : 2});
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsBilevel};
    return WriteCoded(Formats, image, file, "WriteBMP", flag);
}

int WriteJPEGPixelImage(const QRTPixelImage* image, const char* file, int quality, int extra)
{
    // `extra` reaches only the library; the administrator gets the quality alone.
    if (UsesRasterAdministrator())
        return WriteRaster(image, file, {.format = QRTMMJPEG, .quality = quality});
    // Differs from the table for BMP only in the last entry, which is grey instead of bilevel, as
    // JPEG has no one-bit samples.
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsGrey};
    return WriteCoded(Formats, image, file, "WriteJPEG", quality, extra);
}

int WritePNGPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMPNG, "WritePNG");
}
int WriteTGAPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMTGA, "WriteTGA");
}
int WriteIFFPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMIFF, "WriteIFF");
}
int WritePCXPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMPCX, "WritePCX");
}
int WritePICTPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMPICT, "WritePICT");
}
int WritePSDPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMPSD, "WritePSD");
}
int WriteRASTPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMRAST, "WriteRAST");
}
int WriteXPMPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMXPM, "WriteXPM");
}
int WriteXWDPixelImage(const QRTPixelImage* image, const char* file)
{
    return Write(image, file, QRTMMXWD, "WriteXWD");
}
int WriteCALSPixelImage(const QRTPixelImage* image, const char* file)
{
    return WriteBilevel(image, file, QRTMMCALS, "WriteCALS");
}
int WriteIOCAPixelImage(const QRTPixelImage* image, const char* file)
{
    return WriteBilevel(image, file, QRTMMIOCA, "WriteIOCA");
}

// Goes to a library of its own even while a raster administrator is in use, and ignores the
// coding.
int WriteRGBPixelImage(const QRTPixelImage* image, const char* file, CodingFormat)
{
    return WriteLibraryPixelImage(image, file, RGBFormatLibrary, "WriteRGB");
}

int WriteFixedSizeHPRTLPixelImage(const QRTPixelImage*, const char*, float, int, float)
{
    return QRTImageBadArguments;
}

// ---- TIFF

namespace {

// Takes the coding twice: `properties` holds it for the administrator, and `coding` goes unchanged
// to the library.
int WriteTIFF(const QRTPixelImage* image, const char* file, const char* entry, std::int32_t coding,
              const QRTMMImageWriteProp& properties)
{
    return UsesRasterAdministrator() ? WriteRaster(image, file, properties)
                                     : WriteLibraryPixelImage(image, file, ImageFormatLibrary, entry, coding);
}

// Converts the image to `format` before either path is chosen, so the administrator gets the
// converted image too.
int WriteTIFFAs(QRTPixelImageFormat format, const QRTPixelImage* image, const char* file, const char* entry,
                std::int32_t coding, const QRTMMImageWriteProp& properties)
{
    if (const int status = CheckImageToWrite(image))
        return status;
    return WriteAs(format, *image, int(QRTImageBadArguments),
                   [&](const QRTPixelImage& coded) { return WriteTIFF(&coded, file, entry, coding, properties); });
}

int WriteTIFFTrueColorPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding)
{
    if (!UsesRasterAdministrator())
        return WriteTIFF(image, file, "WriteTIFFTrueColor", coding, {});
    // Group 4 codes only black and white, so for colours the administrator gets plain coding in
    // its place. Other codings pass as they are.
    return WriteRaster(image, file, GetTIFFProperties(coding == QRTCodingGroup4 ? QRTCodingPlain : coding));
}

} // namespace

int WriteTIFFGreyPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding)
{
    // The old and the new number for PackBits count as the same. Any other coding, Group 4 for
    // instance, becomes plain for the administrator.
    const bool packed = coding == QRTCodingPackBits || coding == QRTOldCodingPackBits;
    return WriteTIFFAs(QRTPixelsGrey, image, file, "WriteTIFFGrey", coding,
                       GetTIFFProperties(packed ? QRTCodingPackBits : QRTCodingPlain));
}

int WriteTIFFBWPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding)
{
    // Here the fallback is Group 4, not plain as for grey: a coding that is neither plain nor
    // PackBits, by old or new number, ends there.
    const bool plain = coding == QRTCodingPlain || coding == QRTOldCodingPlain;
    const bool packed = coding == QRTCodingPackBits || coding == QRTOldCodingPackBits;
    return WriteTIFFAs(QRTPixelsBilevel, image, file, "WriteTIFFBW", coding,
                       GetTIFFProperties(plain    ? QRTCodingPlain
                                         : packed ? QRTCodingPackBits
                                                  : QRTCodingGroup4));
}

int WriteTIFFPixelImage(const QRTPixelImage* image, const char* file, CodingFormat coding)
{
    // A missing image or name is turned into QRTPixelsNone, so it reaches the default branch
    // without the image being dereferenced. Grey with alpha takes the grey path and loses its
    // alpha there; RGBA takes the path that converts nothing.
    switch (image && file ? image->GetFormat() : QRTPixelsNone) {
    case QRTPixelsGrey:
    case QRTPixelsGreyAlpha:
        return WriteTIFFGreyPixelImage(image, file, coding);
    case QRTPixelsRGB:
    case QRTPixelsRGBA:
        return WriteTIFFTrueColorPixelImage(image, file, coding);
    case QRTPixelsBilevel:
        return WriteTIFFBWPixelImage(image, file, coding);
    default:
        return QRTImageBadArguments;
    }
}
