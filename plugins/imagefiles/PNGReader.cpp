/*
 * Decodes a PNG through libpng in three guarded steps: header, rows, end. Completes gives each
 * step its own jump target, to which Fail returns when libpng reports an error. The header step
 * weighs the claimed size against the data and settles the output format before a picture is
 * allocated, so the rows decode straight into it. Orientation is taken last, because an eXIf chunk
 * may stand behind the pixels.
 */
#include "imagefiles/Coders.h"
#include "imagefiles/Orientation.h"

#include <png.h>

namespace QRTInternal {

namespace {

/// libpng leaves by a jump when something is wrong. Nothing between here and there needs a destructor.
template <class Steps>
bool Completes(png_structp png, const Steps& steps)
{
    if (setjmp(png_jmpbuf(png)))
        return false;
    steps();
    return true;
}

void Fail(png_structp png, png_const_charp)
{
    // libpng requires that its error handler does not return; the jump makes setjmp in Completes
    // answer 1.
    png_longjmp(png, 1);
}
void Ignore(png_structp, png_const_charp) {}

struct PNGFileReader
{
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, Fail, Ignore);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    ~PNGFileReader() { png_destroy_read_struct(&png, &info, nullptr); }
};

/// Asks libpng for pixels as our images keep them.
QRTPixelImageFormat ChooseFormat(png_structp png, png_infop info)
{
    const int colours = png_get_color_type(png, info);
    const bool clearColour = png_get_valid(png, info, PNG_INFO_tRNS) != 0;
    if (colours == PNG_COLOR_TYPE_GRAY && png_get_bit_depth(png, info) == 1 && !clearColour) {
        // PNG has 0 for black; inverted, a set bit is black, as the bilevel pictures keep it.
        png_set_invert_mono(png);
        return QRTPixelsBilevel;
    }
    // Palettes become RGB, short greys grow to 8 bits and a clear colour becomes alpha, which is
    // why clearColour alone leads to RGBA below.
    png_set_expand(png);
    png_set_scale_16(png);
    if (colours == PNG_COLOR_TYPE_GRAY && !clearColour)
        return QRTPixelsGrey;
    png_set_gray_to_rgb(png);
    return clearColour || (colours & PNG_COLOR_MASK_ALPHA) ? QRTPixelsRGBA : QRTPixelsRGB;
}

unsigned GetOrientation(png_structp png, png_infop info)
{
    png_uint_32 size = 0;
    png_bytep notes = nullptr;
    png_get_eXIf_1(png, info, &size, &notes);
    return ReadExifOrientation({reinterpret_cast<const char*>(notes), size});
}

/// Whether the data ends where a chunk should begin, or within the last one, which holds nothing.
bool LacksOnlyItsEnd(png_const_structp png, ImageInput& input)
{
    constexpr png_uint_32 EndChunk = 'I' << 24 | 'E' << 16 | 'N' << 8 | 'D';
    const bool isBetweenChunks = (png_get_io_state(png) & PNG_IO_MASK_LOC) == PNG_IO_CHUNK_HDR;
    // The end of the file must have been met: an error amid existing data is not excused.
    return std::feof(input.GetFile()) && (isBetweenChunks || png_get_io_chunk_type(png) == EndChunk);
}

} // namespace

QRTPixelImage* DecodePNG(ImageInput& input)
{
    constexpr unsigned MostPacked = 1032; // what deflate can do
    static constexpr png_byte UsedChunks[] = "pHYs\0eXIf"; // the size of a pixel, and how the camera was held
    const PNGFileReader reader;
    png_structp const png = reader.png;
    png_infop const info = reader.info;
    if (!info)
        return nullptr;

    QRTPixelImageFormat format = QRTPixelsNone;
    int passes = 1;
    const auto readHeader = [&] {
        png_init_io(png, input.GetFile());
        png_set_user_limits(png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);            // what the data can hold is the limit
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1); // texts and profiles take no memory
        png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_AS_DEFAULT, UsedChunks, 2);
        png_read_info(png, info);
        // Must be taken before ChooseFormat and the update, which change what info tells: 8 bits
        // of RGB make 24 here.
        const unsigned bits = png_get_bit_depth(png, info) * png_get_channels(png, info);
        if (!input.CanHold(png_get_image_width(png, info), png_get_image_height(png, info), bits, MostPacked))
            png_error(png, "more pixels than data");
        format = ChooseFormat(png, info);
        passes = png_set_interlace_handling(png);
        png_read_update_info(png, info);
    };
    if (!Completes(png, readHeader))
        return nullptr;

    NewPicture picture(png_get_image_width(png, info), png_get_image_height(png, info), format);
    // libpng writes png_get_rowbytes bytes for a row, so a smaller row in the picture would be
    // overrun.
    if (!picture || png_get_rowbytes(png, info) != picture.GetRowSize())
        return nullptr;
    const auto readRows = [&] {
        // Interlaced files take seven passes over the same rows, each adding pixels to those
        // already there.
        for (int pass = 0; pass < passes; ++pass)
            for (int y = 0; y < picture.GetHeight(); ++y)
                png_read_row(png, picture.GetRowFromTop(y), nullptr);
    };
    if (!Completes(png, readRows) ||
        (!Completes(png, [&] { png_read_end(png, info); }) && !LacksOnlyItsEnd(png, input)))
        return nullptr;
    // Both are 0 without a pHYs chunk or when it names no unit; 11811 dots a metre give 0.0847 mm.
    const png_uint_32 xDots = png_get_x_pixels_per_meter(png, info), yDots = png_get_y_pixels_per_meter(png, info);
    auto image = QRTRef<QRTPixelImage>::Take(picture.Finish(xDots ? 1000.0 / xDots : 0, yDots ? 1000.0 / yDots : 0));
    return SetUpright(std::move(image), GetOrientation(png, info));
}

} // namespace QRTInternal
