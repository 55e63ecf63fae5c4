/*
 * The C entry points through which pictures are read from and written to files and memory. For a
 * file, GetFileType tells the kind from its content and Decode hands it to the coder; memory
 * readers know the kind from the function called. Writers share WriteFile, which turns the outcome
 * into a number by a table for the format, and WriteMemory, which lets the coder write a nameless
 * file and copies that out. Decoding and encoding run within WithoutExceptions, so that a coder's
 * exception becomes a failure value instead of crossing into the caller.
 */
#include "imagefiles/Coders.h"
#include "images/QRTImageCoders.h"
#include "system/QRTFileReplacement.h"

#include <string_view>
#include <sys/mman.h>
#include <unistd.h>

using namespace QRTInternal;

// The entries of the image-format library: which kind of file it is, and the way to its coder.

namespace {

// ReadBitmapFileType returns these numbers as they are, so changing one changes the answer its
// callers get.
enum class FileType { Unknown = -1, OtherKnown = 0, BMP = 1, Targa = 3, TIFF = 7, JPEG = 13, PNG = 43 };

FileType GetFileType(ImageInput& input)
{
    using namespace std::string_view_literals;
    struct Mark
    {
        std::string_view text;
        FileType type;
    };
    // The sv literals count zeros: as a plain string, the first TIFF mark would lose its fourth
    // byte and match on three. No mark may be longer than the eight bytes read.
    static constexpr Mark Marks[] = {
        {"\x89PNG\r\n\x1A\n"sv, FileType::PNG},
        {"\xFF\xD8\xFF"sv, FileType::JPEG},
        {"BM"sv, FileType::BMP},
        {"II*\0"sv, FileType::TIFF},
        {"MM\0*"sv, FileType::TIFF},
        {"II+\0"sv, FileType::TIFF},
        {"MM\0+"sv, FileType::TIFF},
        {"GIF8"sv, FileType::OtherKnown},
        {"\x01\xDA"sv, FileType::OtherKnown},
    };
    if (!input)
        return FileType::Unknown;
    char start[8];
    input.Read(start, sizeof start);
    for (const Mark& mark : Marks)
        if (std::string_view(start, sizeof start).starts_with(mark.text)) {
            input.Seek(0);
            return mark.type;
        }
    // Only what bears none of the marks is tried as Targa. The input is wound back afterwards,
    // since callers go on reading from the start.
    const bool targa = IsTarga(input);
    input.Seek(0);
    return targa ? FileType::Targa : FileType::Unknown;
}

QRTPixelImage* Decode(ImageInput& input, FileType type, int page)
{
    // Only TIFF has further pages here; a negative page passes for TIFF and is refused by
    // DecodeTIFF.
    if (!input || (page != 0 && type != FileType::TIFF))
        return nullptr;
    switch (type) {
    case FileType::PNG:
        return DecodePNG(input);
    case FileType::JPEG:
        return DecodeJPEG(input);
    case FileType::BMP:
        return DecodeBMP(input);
    case FileType::Targa:
        return DecodeTarga(input);
    case FileType::TIFF:
        return DecodeTIFF(input, page);
    default:
        return nullptr;
    }
}

QRTPixelImage* DecodeMemory(const void* bytes, int count, FileType type)
{
    // The input is made inside, so that an exception from its constructor is caught as well.
    return WithoutExceptions<QRTPixelImage*>(nullptr, [&] {
        ImageInput input(bytes, count);
        return Decode(input, type, 0);
    });
}

/// What a writer answers, by what went wrong.
struct Statuses
{
    // notWritten stands for a coder that failed or a stream with an error, notClosed for a Finish
    // that failed, noMemory for an exception from the coder.
    int noFile, notWritten, notClosed, emptyImage, noMemory;
};
constexpr Statuses UsualStatuses = {1, 5, 5, 6, 5};
constexpr Statuses BMPStatuses = {1, 2, 5, 6, 2};
constexpr Statuses TrueColorStatuses = {1, 3, 2, 6, 5};
constexpr Statuses GreyStatuses = {1, 1, 1, 2, 4}; // and of black and white
constexpr int BadCoding = 3;

bool IsEmpty(const QRTPixelImage* image)
{
    // Both stay 0 for a null image, which therefore counts as empty.
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    return width < 1 || height < 1;
}

template <class Encode>
int WriteFile(const char* path, const QRTPixelImage* image, const Statuses& statuses, Encode&& encode)
{
    // Asked before the file is opened, so an empty image leaves the path untouched.
    if (IsEmpty(image))
        return statuses.emptyImage;
    QRTFileReplacement file(path);
    if (!file.GetFile())
        return statuses.noFile;
    const int status = WithoutExceptions(statuses.noMemory, [&] {
        const Coding coding = encode(file.GetFile(), *image);
        if (coding == Coding::TooLarge)
            return int(QRTImageTooLarge);
        // EncodePNG ignores what fwrite returns; a full disk may show only in the stream's error
        // flag.
        return coding == Coding::Done && !std::ferror(file.GetFile()) ? 0 : statuses.notWritten;
    });
    // Finish is called only after success; its own failure then replaces the 0.
    return status == 0 && FAILED(file.Finish()) ? statuses.notClosed : status;
}

/// A file without a name, which all coders can write to and go back in.
template <class Encode>
int WriteMemory(unsigned char** bytes, const QRTPixelImage* image, Encode&& encode)
{
    *bytes = nullptr;
    // An empty image gets no descriptor, so file stays null and the answer is 0.
    const int descriptor = IsEmpty(image) ? -1 : memfd_create("image", MFD_CLOEXEC);
    const File file(descriptor < 0 ? nullptr : fdopen(descriptor, "w+b"));
    return WithoutExceptions(0, [&] {
        // The flush has to come before lseek and pread, which go past the stream's buffer and
        // would miss its last bytes.
        if (!file || encode(file.get(), *image) != Coding::Done || std::fflush(file.get()) != 0 ||
            std::ferror(file.get()))
            return 0;
        const off_t size = lseek(descriptor, 0, SEEK_END);
        // The size is returned as an int, where 0 means failure.
        if (size < 1 || size > std::numeric_limits<int>::max())
            return 0;
        // Freed if the read fails; once released it belongs to the caller, who has to use
        // delete[]. On failure the caller's pointer stays null.
        std::unique_ptr<unsigned char[]> copy(new unsigned char[size]);
        if (pread(descriptor, copy.get(), size, 0) != size)
            return 0;
        *bytes = copy.release();
        return static_cast<int>(size);
    });
}

/// Negative: there is no such coding.
int GetTIFFCoding(int number, TIFFCoding& coding)
{
    switch (number) {
    case QRTOldCodingPlain:
    case QRTCodingPlain:
        coding = TIFFCoding::Plain;
        return 0;
    case QRTOldCodingPackBits:
    case QRTCodingPackBits:
        coding = TIFFCoding::PackBits;
        return 0;
    case QRTCodingGroup4:
        coding = TIFFCoding::Group4;
        return 0;
    case QRTOldCodingIndexed:
    case QRTCodingIndexed:
        coding = TIFFCoding::Indexed;
        return 0;
    case QRTOldCodingIndexedPackBits:
    case QRTCodingIndexedPackBits:
        coding = TIFFCoding::IndexedPackBits;
        return 0;
    default:
        return -1;
    }
}

int WriteTIFF(const QRTString& path, const QRTPixelImage* image, int number, const Statuses& statuses)
{
    // Left unset for an unknown number, hence the return before it is used.
    TIFFCoding coding;
    if (GetTIFFCoding(number, coding) < 0)
        return BadCoding;
    return WriteFile(path, image, statuses, [coding](std::FILE* file, const QRTPixelImage& picture) {
        return EncodeTIFF(file, picture, coding);
    });
}

} // namespace

extern "C" {

// ---- reading files

int ReadBitmapFileType(const QRTString& path)
{
    ImageInput input(path);
    return static_cast<int>(GetFileType(input));
}

const char* ReadBitmapBaseType(const QRTString& path)
{
    ImageInput input(path);
    const FileType type = GetFileType(input);
    if (type == FileType::OtherKnown) {
        // GetFileType has gone back to the start, so this is the first byte of the mark: G for
        // GIF8, otherwise \x01.
        char first = 0;
        input.Read(&first, 1);
        return first == 'G' ? "GIF" : "RGB";
    }
    if (type == FileType::TIFF)
        return HasTIFFLZW(input) ? "TIFF_LZW" : "GENERIC";
    return type == FileType::Unknown ? "INVALID" : type == FileType::BMP ? "BMP" : "GENERIC";
}

int ReadNumberOfPages(const QRTString& path)
{
    ImageInput input(path);
    const FileType type = GetFileType(input);
    // Pages are counted for TIFF alone; another known kind has one, an unknown kind none.
    return type == FileType::Unknown ? 0 : type == FileType::TIFF ? CountTIFFPages(input) : 1;
}

QRTPixelImage* ReadGenericBitmap(const QRTString& path, int page)
{
    return WithoutExceptions<QRTPixelImage*>(nullptr, [&] {
        ImageInput input(path);
        return Decode(input, GetFileType(input), page);
    });
}

// ---- reading memory

QRTPixelImage* ReadMemBMP(void* bytes, int count)
{
    return DecodeMemory(bytes, count, FileType::BMP);
}
QRTPixelImage* ReadMemTGA(void* bytes, int count)
{
    return DecodeMemory(bytes, count, FileType::Targa);
}
QRTPixelImage* ReadMemTIFF(void* bytes, int count)
{
    return DecodeMemory(bytes, count, FileType::TIFF);
}
QRTPixelImage* ReadMemJPEG(const void* bytes, int count)
{
    return DecodeMemory(bytes, count, FileType::JPEG);
}
QRTPixelImage* ReadMemPNG(void* bytes, int count)
{
    return DecodeMemory(bytes, count, FileType::PNG);
}

// ---- writing files

int WritePNG(const QRTString& path, const QRTPixelImage* image)
{
    return WriteFile(path, image, UsualStatuses, EncodePNG);
}
int WriteTGA(const QRTString& path, const QRTPixelImage* image)
{
    return WriteFile(path, image, UsualStatuses, EncodeTarga);
}
int WriteJPEG(const QRTString& path, const QRTPixelImage* image, int quality, int)
{
    return WriteFile(path, image, UsualStatuses, [quality](std::FILE* file, const QRTPixelImage& picture) {
        return EncodeJPEG(file, picture, quality);
    });
}
int WriteBMP(const QRTString& path, const QRTPixelImage* image, int)
{
    return WriteFile(path, image, BMPStatuses, EncodeBMP);
}
int WriteTIFFTrueColor(const QRTString& path, const QRTPixelImage* image, std::int32_t coding)
{
    return WriteTIFF(path, image, coding, TrueColorStatuses);
}
int WriteTIFFGrey(const QRTString& path, const QRTPixelImage* image, std::int32_t coding)
{
    return WriteTIFF(path, image, coding, GreyStatuses);
}
int WriteTIFFBW(const QRTString& path, const QRTPixelImage* image, std::int32_t coding)
{
    return WriteTIFF(path, image, coding, GreyStatuses);
}

// ---- writing memory

int WriteMemPNG(unsigned char** bytes, const QRTPixelImage* image, int)
{
    return WriteMemory(bytes, image, EncodePNG);
}
int WriteMemBMP(unsigned char** bytes, const QRTPixelImage* image, int)
{
    return WriteMemory(bytes, image, EncodeBMP);
}
int WriteMemTGA(unsigned char** bytes, const QRTPixelImage* image, int)
{
    return WriteMemory(bytes, image, EncodeTarga);
}
int WriteMemJPEG(unsigned char** bytes, const QRTPixelImage* image, int quality, int)
{
    return WriteMemory(bytes, image, [quality](std::FILE* file, const QRTPixelImage& picture) {
        return EncodeJPEG(file, picture, quality);
    });
}
int WriteMemTIFF(unsigned char** bytes, const QRTPixelImage* image, int number, int)
{
    TIFFCoding coding;
    // Unlike WriteTIFF, which answers BadCoding, an unknown number means plain here, as the only
    // answer for failure is 0.
    if (GetTIFFCoding(number, coding) < 0)
        coding = TIFFCoding::Plain;
    return WriteMemory(bytes, image, [coding](std::FILE* file, const QRTPixelImage& picture) {
        return EncodeTIFF(file, picture, coding);
    });
}
}
