// Files of 100 megapixels, against the plainest loop that calls the same coding library row by row.
#include "Photograph.h"
#include "system/QRTFiles.h"

#include <benchmark/benchmark.h>

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include <jpeglib.h>
#include <png.h>
#include <tiffio.h>

namespace {

using Pixels = std::vector<unsigned char>;
// Three bytes a pixel with no padding between rows. Starting from size_t keeps offsets such as y *
// RowSize out of int arithmetic.
constexpr std::size_t RowSize = std::size_t(3) * Width;

std::string Path(const char* name)
{
    return QRTMakePath(QRTGetTempDirectory(), name);
}

const QRTPixelImage& Photograph()
{
    // Made at the first call and kept, so benchmarks that fetch it before their loop do not time
    // its making.
    static const QRTRef<QRTPixelImage> photograph = MakePhotograph();
    return *photograph;
}

// ---- the plain loops

void WritePNG(const char* path, const unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "wb");
    // The null arguments leave libpng its own error and warning handlers.
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    // Without interlacing one pass over the rows writes the whole picture. Compression and filters
    // stay at the library's defaults.
    png_set_IHDR(png, info, Width, Height, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    for (int y = 0; y < Height; ++y)
        png_write_row(png, pixels + y * RowSize);
    // Writes the closing chunk, so it must come after the last row and before the structures are
    // destroyed.
    png_write_end(png, nullptr);
    png_destroy_write_struct(&png, &info);
    std::fclose(file);
}

// Expects the 8-bit RGB file that WritePNG makes: no conversion is asked for, so a row arrives as
// it was stored and fills RowSize bytes. The buffer must hold Height such rows.
void ReadPNG(const char* path, unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "rb");
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_init_io(png, file);
    png_read_info(png, info);
    for (int y = 0; y < Height; ++y)
        png_read_row(png, pixels + y * RowSize, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
    std::fclose(file);
}

void WriteJPEG(const char* path, const unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "wb");
    jpeg_compress_struct jpeg;
    jpeg_error_mgr errors;
    // The error manager must be in place before the compressor is created, because creation itself
    // can report an error. The standard manager ends the process on a fatal one.
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_compress(&jpeg);
    jpeg_stdio_dest(&jpeg, file);
    jpeg.image_width = Width;
    jpeg.image_height = Height;
    jpeg.input_components = 3;
    // jpeg_set_defaults derives its settings from the input colour space, so this has to be set
    // first.
    jpeg.in_color_space = JCS_RGB;
    jpeg_set_defaults(&jpeg);
    jpeg_start_compress(&jpeg, TRUE);
    for (int y = 0; y < Height; ++y) {
        // libjpeg takes rows through pointers to non-const data, although compression does not
        // write to them.
        auto* row = const_cast<unsigned char*>(pixels + y * RowSize);
        jpeg_write_scanlines(&jpeg, &row, 1);
    }
    // Writes out what is still buffered and the end marker, so the file may be closed only
    // afterwards.
    jpeg_finish_compress(&jpeg);
    jpeg_destroy_compress(&jpeg);
    std::fclose(file);
}

void ReadJPEG(const char* path, unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "rb");
    jpeg_decompress_struct jpeg;
    jpeg_error_mgr errors;
    jpeg.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&jpeg);
    jpeg_stdio_src(&jpeg, file);
    // The sizes and the colour space come from the header, and start_decompress needs them.
    jpeg_read_header(&jpeg, TRUE);
    jpeg_start_decompress(&jpeg);
    for (int y = 0; y < Height; ++y) {
        unsigned char* row = pixels + y * RowSize;
        jpeg_read_scanlines(&jpeg, &row, 1);
    }
    // May be called at any stage; it frees the decompressor's memory but leaves the file to
    // fclose.
    jpeg_destroy_decompress(&jpeg);
    std::fclose(file);
}

void WriteTIFF(const char* path, const unsigned char* pixels)
{
    TIFF* const tiff = TIFFOpen(path, "w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, Width);
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, Height);
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    // The three samples of a pixel lie side by side, as they do in the rows that are passed in.
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    // The default is computed from the length of a row, so width, bits and samples must already be
    // set. No compression is chosen, which leaves the data uncompressed.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, 0));
    for (int y = 0; y < Height; ++y)
        TIFFWriteScanline(tiff, const_cast<unsigned char*>(pixels + y * RowSize), y);
    // Writes the last strip and the directory; before this the file is incomplete.
    TIFFClose(tiff);
}

void ReadTIFF(const char* path, unsigned char* pixels)
{
    TIFF* const tiff = TIFFOpen(path, "r");
    for (int y = 0; y < Height; ++y)
        TIFFReadScanline(tiff, pixels + y * RowSize, y);
    TIFFClose(tiff);
}

// Merely the bytes of the pixels with no header, as a lower bound for a format without
// compression. Only ReadRaw can make sense of such a file.
void WriteRaw(const char* path, const unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "wb");
    std::fwrite(pixels, RowSize, Height, file);
    std::fclose(file);
}

void ReadRaw(const char* path, unsigned char* pixels)
{
    std::FILE* const file = std::fopen(path, "rb");
    benchmark::DoNotOptimize(std::fread(pixels, RowSize, Height, file));
    std::fclose(file);
}

// The plain pair of functions for a format. The name also selects the format when the library
// writes.
struct Format
{
    const char* name;
    void (*write)(const char* path, const unsigned char* pixels);
    void (*read)(const char* path, unsigned char* pixels);
};
// BMP has no coding library here, so its plain side is one fwrite or fread of the whole block.
constexpr Format Formats[] = {{"PNG", WritePNG, ReadPNG},
                              {"JPEG", WriteJPEG, ReadJPEG},
                              {"TIFF", WriteTIFF, ReadTIFF},
                              {"BMP", WriteRaw, ReadRaw}};

// ---- each format as the library does it, then plainly

void Write(benchmark::State& state, const Format& format, bool plain)
{
    // Fetched before the loop, so that a first call, which makes the photograph, stays out of the
    // times.
    const QRTPixelImage& photograph = Photograph();
    const std::string path = Path("photograph");
    for (auto _ : state) {
        // Each iteration writes over the same file, which is deleted after the loop.
        if (plain)
            format.write(path.c_str(), photograph.GetPixelsToRead());
        else if (photograph.WriteToFile(format.name, path.c_str()) != 0)
            state.SkipWithError("not written");
    }
    QRTDeleteFile(path.c_str());
}

void Read(benchmark::State& state, const Format& format, bool plain)
{
    const std::string path = Path("photograph");
    // The side that reads also writes the file. For BMP this matters: the raw bytes have no header
    // from which the library could learn a size.
    if (plain)
        format.write(path.c_str(), Photograph().GetPixelsToRead());
    else
        Photograph().WriteToFile(format.name, path.c_str());
    for (auto _ : state) {
        if (plain) {
            // Allocated anew in each iteration, as the library makes a new image each time.
            // Without parentheses after the brackets the bytes are not zeroed first, which would
            // cost time.
            const std::unique_ptr<unsigned char[]> pixels(new unsigned char[RowSize * Height]);
            format.read(path.c_str(), pixels.get());
            benchmark::DoNotOptimize(pixels.get());
        } else if (QRTPixelImage* const image = QRTPixelImage::CreateFromFile(path.c_str(), QRTModifiableImage, 0))
            image->Release();
        else
            state.SkipWithError("not read");
    }
    QRTDeleteFile(path.c_str());
}

/// A photograph is read, halved and written again.
void Halve(benchmark::State& state)
{
    const std::string path = Path("photograph"), smaller = Path("smaller");
    Photograph().WriteToFile("JPEG", path.c_str());
    for (auto _ : state) {
        // Reading, halving and writing are all timed, and so is the release of both images at the
        // end of the iteration.
        const auto image =
            QRTRef<QRTPixelImage>::Take(QRTPixelImage::CreateFromFile(path.c_str(), QRTReadOnlyImage, 0));
        const auto half = QRTRef<QRTPixelImage>::Take(image->CreateZoomedImage(0.5f, 3));
        half->WriteToFile("JPEG", smaller.c_str());
    }
    QRTDeleteFile(path.c_str());
    QRTDeleteFile(smaller.c_str());
}
BENCHMARK(Halve)->Unit(benchmark::kMillisecond);

// Runs before main, so the benchmarks exist when the library starts them. Four formats, two sides
// and two directions make 16, with names such as WritePNG and WritePNG/plain.
const bool registered = [] {
    for (const Format& format : Formats)
        for (const bool plain : {false, true}) {
            const std::string name = std::string(format.name) + (plain ? "/plain" : "");
            benchmark::RegisterBenchmark(("Write" + name).c_str(), Write, format, plain)->Unit(benchmark::kMillisecond);
            benchmark::RegisterBenchmark(("Read" + name).c_str(), Read, format, plain)->Unit(benchmark::kMillisecond);
        }
    return true;
}();

} // namespace
