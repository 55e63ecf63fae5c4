#include "imagefiles/Coders.h"
#include "imagefiles/Orientation.h"

#include <csetjmp>
#include <jpeglib.h>

#include <jerror.h> // its numbers depend on the header before

namespace QRTInternal {

namespace {

/// libjpeg leaves by a jump when something is wrong. Nothing between here and there needs a destructor.
struct Errors : jpeg_error_mgr
{
    Errors()
    {
        jpeg_std_error(this);
        error_exit = Fail;
        emit_message = Check;
        output_message = [](j_common_ptr) {};
    }

    template <class Steps>
    bool Completes(const Steps& steps)
    {
        if (setjmp(_start))
            return false;
        steps();
        return true;
    }

private:
    [[noreturn]] static void Fail(j_common_ptr coder) { std::longjmp(static_cast<Errors*>(coder->err)->_start, 1); }

    /// Damaged data is only a warning to libjpeg, which goes on with grey pixels.
    static void Check(j_common_ptr coder, int level)
    {
        switch (level < 0 ? coder->err->msg_code : 0) {
        case JWRN_HIT_MARKER:
        case JWRN_HUFF_BAD_CODE:
        case JWRN_ARITH_BAD_CODE:
        case JWRN_MUST_RESYNC:
            Fail(coder);
        case JWRN_JPEG_EOF: // does no harm behind the last pixel
            ++coder->err->num_warnings;
        }
    }

    std::jmp_buf _start;
};

struct JPEGReader : jpeg_decompress_struct
{
    Errors errors;
    JPEGReader() : jpeg_decompress_struct() { err = &errors; }
    ~JPEGReader() { jpeg_destroy_decompress(this); }
};

struct Writer : jpeg_compress_struct
{
    Errors errors;
    Writer() : jpeg_compress_struct() { err = &errors; }
    ~Writer() { jpeg_destroy_compress(this); }
};

/// Progressive files may say the same pixels again and again.
void LimitScans(j_common_ptr coder)
{
    constexpr int MostScans = 100;
    if (reinterpret_cast<j_decompress_ptr>(coder)->input_scan_number > MostScans)
        ERREXIT(coder, JERR_BAD_PROGRESSION);
}

/// Whether a file without an end mark was whole: scans bring one colour after the other, and progressive ones bit by bit.
/// Within a scan a missing bit is an error of its own, but not in arithmetic codes.
bool HasAllScans(const jpeg_decompress_struct& reader)
{
    for (int i = 0; i < reader.num_components; ++i) {
        const int* const missingBits = reader.coef_bits ? reader.coef_bits[i] : nullptr; // of each coefficient
        if (!reader.comp_info[i].quant_table ||
            (missingBits && std::any_of(missingBits, missingBits + DCTSIZE2, [](int bits) { return bits != 0; })))
            return false;
    }
    return !reader.arith_code;
}

unsigned GetOrientation(const jpeg_decompress_struct& reader)
{
    constexpr std::string_view Mark("Exif\0\0", 6);
    unsigned orientation = Upright;
    for (const jpeg_marker_struct* marker = reader.marker_list; marker && orientation == Upright;
         marker = marker->next) {
        const std::string_view data(reinterpret_cast<const char*>(marker->data), marker->data_length);
        if (data.starts_with(Mark))
            orientation = ReadExifOrientation(data.substr(Mark.size()));
    }
    return orientation;
}

/// mm; 0 unknown. A density of 1 is half of a ratio, 1 : 1 in most files, whatever unit stands beside it.
double PixelSize(int unit, unsigned density)
{
    return density <= 1 ? 0 : unit == 1 ? 25.4 / density : unit == 2 ? 10.0 / density : 0;
}

} // namespace

QRTPixelImage* DecodeJPEG(ImageInput& input)
{
    constexpr unsigned MostPacked = 512;       // a block of 64 pixels takes a bit or more
    constexpr long MostMemory = 2'000'000'000; // beside the picture; progressive files need 2 bytes a value
    constexpr int ExifMarker = JPEG_APP0 + 1;
    constexpr unsigned MostMarkerSize = 0xFFFF;
    JPEGReader reader;
    jpeg_progress_mgr progress = {};
    progress.progress_monitor = LimitScans;
    const auto readHeader = [&] {
        jpeg_create_decompress(&reader);
        reader.progress = &progress;
        reader.mem->max_memory_to_use = MostMemory;
        jpeg_stdio_src(&reader, input.GetFile());
        jpeg_save_markers(&reader, ExifMarker, MostMarkerSize);
        jpeg_read_header(&reader, TRUE);
        if (!input.CanHold(reader.image_width, reader.image_height, 8, MostPacked))
            ERREXIT(&reader, JERR_IMAGE_TOO_BIG);
        const bool inks = reader.num_components == 4;
        reader.out_color_space = inks ? JCS_CMYK : reader.num_components == 1 ? JCS_GRAYSCALE : JCS_RGB;
        jpeg_start_decompress(&reader);
    };
    if (!reader.errors.Completes(readHeader))
        return nullptr;

    NewPicture picture(reader.output_width, reader.output_height,
                       reader.output_components == 1 ? QRTPixelsGrey : QRTPixelsRGB);
    if (!picture)
        return nullptr;
    const bool inks = reader.output_components == 4;
    std::vector<unsigned char> inkRow(inks ? std::size_t(4) * reader.output_width : 0);
    const auto readRows = [&] {
        while (reader.output_scanline < reader.output_height) {
            unsigned char* const row = picture.GetRowFromTop(static_cast<int>(reader.output_scanline));
            unsigned char* target = inks ? inkRow.data() : row;
            jpeg_read_scanlines(&reader, &target, 1);
            if (inks)
                InksToColours(target, row, picture.GetWidth(), reader.saw_Adobe_marker);
        }
    };
    if (!reader.errors.Completes(readRows) || (reader.errors.num_warnings > 0 && !HasAllScans(reader)))
        return nullptr;
    auto image = QRTRef<QRTPixelImage>::Take(picture.Finish(PixelSize(reader.density_unit, reader.X_density),
                                                            PixelSize(reader.density_unit, reader.Y_density)));
    return SetUpright(std::move(image), GetOrientation(reader));
}

Coding EncodeJPEG(std::FILE* file, const QRTPixelImage& image, int quality)
{
    constexpr CodedFormats Formats = {QRTPixelsGrey, QRTPixelsGrey, QRTPixelsRGB, QRTPixelsRGB, QRTPixelsGrey};
    return WriteInFormat(Formats, image, Coding::Failed, [&](const QRTPixelImage& coded) {
        const PictureRows rows(coded);
        if (std::max(rows.GetWidth(), rows.GetHeight()) > JPEG_MAX_DIMENSION)
            return Coding::TooLarge;
        Writer writer;
        const bool isDone = rows && writer.errors.Completes([&] {
            constexpr int FullColour = 90; // from this quality on every pixel keeps its own colour
            const bool grey = coded.GetFormat() == QRTPixelsGrey;
            jpeg_create_compress(&writer);
            jpeg_stdio_dest(&writer, file);
            writer.image_width = rows.GetWidth();
            writer.image_height = rows.GetHeight();
            writer.input_components = grey ? 1 : 3;
            writer.in_color_space = grey ? JCS_GRAYSCALE : JCS_RGB;
            jpeg_set_defaults(&writer);
            jpeg_set_quality(&writer, quality, TRUE);
            if (quality >= FullColour)
                writer.comp_info[0].h_samp_factor = writer.comp_info[0].v_samp_factor = 1;
            writer.density_unit = 1;
            writer.X_density = static_cast<UINT16>(WholeDotsPer(25.4, image.GetXPixelSize(), 65535));
            writer.Y_density = static_cast<UINT16>(WholeDotsPer(25.4, image.GetYPixelSize(), 65535));
            jpeg_start_compress(&writer, TRUE);
            while (writer.next_scanline < writer.image_height) {
                auto* row = const_cast<unsigned char*>(rows.GetRowFromTop(static_cast<int>(writer.next_scanline)));
                jpeg_write_scanlines(&writer, &row, 1);
            }
            jpeg_finish_compress(&writer);
        });
        return isDone ? Coding::Done : Coding::Failed;
    });
}

} // namespace QRTInternal
