/*
 * Writes an image to a stream as one record and reads it back, older layouts included. Stream puts
 * out the tag and the head, then the pixels as row codes, PNG, JPEG or raw bytes. UnStream goes
 * the same way: ReadStart settles byte order and kind, ReadRest takes the remaining head, and a
 * reader chosen by kind fetches the pixels. Sizes are checked against the bytes in the stream
 * before buffers for pixel data are allocated. Until a reader accepts its data, the image stays
 * invalid.
 */
#include "images/QRTPixelImage.h"

#include "images/PixelRows.h"
#include "images/QRTMemoryImages.h"
#include "streams/QRTStreamer.h"

#include <utility>

using namespace QRTInternal;

// The record of a pixel image in a scene stream:
//
//   tag, kind (QRTStreamFormat), width, height, data size, pixel format, modifiable      compact integers
//   x pixel size, y pixel size                                                           floats
//   progression of the blocks, 1 as stored                                               only with the second tag
//   row codes, each after its length; or the raw pixels; or a PNG or JPEG file
//
// Older records have no kind, the oldest ones no tag either.

namespace {

// Read as an int, each tag is negative, so it cannot be mistaken for the width that opens a record
// without a tag.
enum Tag : std::uint32_t {
    CurrentTag = 0xFADA0100,
    ProgressionTag = 0xFADA010F,
    OldTag = 0xBADD0100,
    OtherOldTag = 0xFADA01FF
};
constexpr int JPEGQuality = 75;

// A damaged width must not make a huge picture out of nothing. Beyond this one some row has to hold as many pixels as its
// code tells: twelve bits stand for up to 2560. A blank picture has no code at all, but then it may not be that large.
constexpr int WidestWithoutCode = 1 << 18, MostPixelsPerCodeByte = 2560 * 8 / 12 + 1;
constexpr std::int64_t MostBlankPixels = 1 << 29;

// The defaults describe an invalid image. The two flags are no fields of the stream: they tell the
// later steps which fields to expect.
struct Record
{
    int kind = QRTStreamInvalidImage;
    bool hasKind = true, hasProgression = false;
    int width = 0, height = 0, dataSize = 0, format = QRTPixelsNone, modifiable = 0;
    float xPixelSize = 0, yPixelSize = 0;
};

/// A record can come from the other byte order; what follows it reads as before.
class KeptConversion
{
public:
    explicit KeptConversion(QRTStreamer& streamer) : _streamer(streamer), _conversion(streamer.GetConversion()) {}
    ~KeptConversion() { _streamer.SetConversion(_conversion); }
    KeptConversion(const KeptConversion&) = delete;
    KeptConversion& operator=(const KeptConversion&) = delete;

private:
    QRTStreamer& _streamer;
    const unsigned char _conversion;
};

int ReadInt(QRTStreamer& streamer)
{
    int value = 0;
    streamer.ReadInt(value);
    return value;
}

// The width is left to the caller, because in a record without a tag it has already been read in
// place of the tag.
void ReadShape(QRTStreamer& streamer, Record& record)
{
    record.height = ReadInt(streamer);
    record.dataSize = ReadInt(streamer);
    record.format = ReadInt(streamer);
}

// Unknown formats count as raw here; UnStream then accepts only byte formats from such records.
int KindOfOldRecord(int format)
{
    switch (format) {
    case QRTPixelsNone:
        return QRTStreamInvalidImage;
    case QRTPixelsBilevel:
        return QRTStreamBilevel;
    default:
        return QRTStreamRaw;
    }
}

/// As far as the kind; in old records the pixel format tells it.
Record ReadStart(QRTStreamer& streamer)
{
    Record record;
    const auto first = static_cast<std::uint32_t>(ReadInt(streamer));
    // The first number is tried in both byte orders. If it is a tag only when reversed, the
    // conversion is switched on for the numbers that follow.
    std::uint32_t tag = first, reversed = first;
    QRTStreamer::Convert(reversed);
    const auto isTag = [](std::uint32_t value) {
        return value == CurrentTag || value == ProgressionTag || value == OldTag || value == OtherOldTag;
    };
    if (isTag(reversed)) {
        tag = reversed;
        streamer.SetConversion(1);
    }

    if (tag == CurrentTag || tag == ProgressionTag) {
        record.hasProgression = tag == ProgressionTag;
        record.kind = ReadInt(streamer);
        return record;
    }
    // To find the kind of an old record its shape has to be read now, and hasKind tells ReadRest
    // not to read it again.
    record.hasKind = false;
    record.width = isTag(tag) ? ReadInt(streamer) : static_cast<int>(first);
    ReadShape(streamer, record);
    record.kind = KindOfOldRecord(record.format);
    return record;
}

void ReadRest(QRTStreamer& streamer, Record& record)
{
    if (record.hasKind) {
        record.width = ReadInt(streamer);
        ReadShape(streamer, record);
    }
    record.modifiable = ReadInt(streamer);
    streamer.ReadFloat(record.xPixelSize);
    streamer.ReadFloat(record.yPixelSize);
}

/// Bytes of something that cannot be kept: what follows the record stays readable.
void PassOver(QRTStreamer& streamer, int count)
{
    // A damaged head can give a negative count or one beyond the end; neither moves the stream.
    if (count > 0 && streamer.HasBytes(count))
        streamer.Advance(count);
}

} // namespace

void QRTPixelImage::Stream(QRTStreamer& streamer, int option)
{
    Stream(streamer, option, QRTStreamDefault);
}

void QRTPixelImage::Stream(QRTStreamer& streamer, int, QRTStreamFormat format)
{
    // The newer tag goes with the stream version, for every kind of image, although the
    // progression itself follows only for raw blocks.
    const bool hasProgression = streamer.GetCurrentVersion() >= QRTStreamVersion::BlockOrder;
    streamer.WriteInt(static_cast<int>(hasProgression ? ProgressionTag : CurrentTag));
    const auto writeHead = [&](QRTStreamFormat kind, std::size_t dataSize) {
        for (int value : {int(kind), _width, _height, static_cast<int>(dataSize), int(_format), int(_modifiable)})
            streamer.WriteInt(value);
        streamer.WriteFloat(_xPixelSize);
        streamer.WriteFloat(_yPixelSize);
    };

    if (!IsValid()) {
        // An invalid image still gets a head of full length, so that ReadRest finds every field it
        // reads.
        for (int value : {int(QRTStreamInvalidImage), 0, 0, 0, int(QRTPixelsNone), 2})
            streamer.WriteInt(value);
        streamer.WriteFloat(0);
        streamer.WriteFloat(0);
        return;
    }
    if (_format == QRTPixelsBilevel) {
        writeHead(QRTStreamBilevel, 0);
        for (const RowCode& row : _rows) {
            // A row without code is written as length 0 and comes back as a blank row. The lengths
            // stand with the rows, which is why the head above gives a data size of 0.
            const int length = row.code ? std::max(row.length, 0) : 0;
            streamer.WriteInt(length);
            streamer.WriteData(row.code, length);
        }
        return;
    }

    // Neither file format keeps blocks, nor grey with alpha.
    if (format != QRTStreamRaw && HasByteFormat(_format) && _format != QRTPixelsGreyAlpha) {
        // Anything but raw and JPEG, the default included, is written as PNG.
        const bool jpeg = format == QRTStreamJPEG;
        unsigned char* coded = nullptr;
        int count = 0;
        const int status = jpeg ? WriteToMemoryJPEGPixelImage(this, &coded, &count, JPEGQuality, 0)
                                : WriteToMemoryPNGPixelImage(this, &coded, &count, 0);
        // Takes the buffer even if coding failed. The head is written only after a success, since
        // it needs kind and count, so a failure can still fall through to raw pixels.
        const std::unique_ptr<unsigned char[]> owner(coded);
        if (status == 0 && count > 0 && coded) {
            writeHead(jpeg ? QRTStreamJPEG : QRTStreamPNG, count);
            streamer.WriteData(coded, count);
            return;
        }
    }
    const std::size_t size = PixelBufferSize(_width, _height, _format);
    writeHead(QRTStreamRaw, size);
    // UnStream reads this number under the same condition; the two must change together, or the
    // pixels would be read from the wrong place.
    if (hasProgression && HasBlockFormat(_format))
        streamer.WriteInt(_blockProgression == QRTLinesAsStored);
    streamer.WriteData(_pixels.get(), size);
}

void QRTPixelImage::UnStream(QRTStreamer& streamer)
{
    // Comes first, so that each early return below leaves an invalid image and not the old one.
    InitAsInvalid();
    const KeptConversion conversion(streamer);
    Record record = ReadStart(streamer);
    if (record.kind < QRTStreamInvalidImage || record.kind > QRTStreamJPEG)
        return;
    ReadRest(streamer, record);
    if (streamer.IsCorrupted())
        return;
    const auto format = static_cast<QRTPixelImageFormat>(record.format);

    switch (record.kind) {
    case QRTStreamBilevel:
        ReadRows(streamer, record.width, record.height, format);
        break;
    case QRTStreamRaw:
        if (record.hasProgression && HasBlockFormat(format))
            _blockProgression = ReadInt(streamer) == 1 ? QRTLinesAsStored : QRTLinesReversed;
        // Old records hold no progression, so blocks from them are not read.
        if (record.hasKind || HasByteFormat(format))
            ReadPixels(streamer, record.width, record.height, format, record.dataSize);
        break;
    case QRTStreamPNG:
    case QRTStreamJPEG:
        ReadCodedPixels(streamer, record.dataSize, record.kind == QRTStreamJPEG);
        break;
    }
    // The values from the head are set only when there is an image to carry them.
    if (IsValid()) {
        _modifiable = record.modifiable != 0;
        _xPixelSize = record.xPixelSize;
        _yPixelSize = record.yPixelSize;
    }
}

void QRTPixelImage::ReadRows(QRTStreamer& streamer, int width, int height, QRTPixelImageFormat format)
{
    // This also bounds the height by the bytes that are left, before NewRows takes memory for that
    // many rows.
    if (height < 1 || !streamer.HasBytes(height)) // the length of a row takes a byte
        return;
    RowCodes rows = format == QRTPixelsBilevel ? NewRows(width, height) : RowCodes();
    // Without usable rows the loop still runs to its end, so that the stream stands behind the
    // record afterwards.
    bool complete = !rows.empty();
    std::int64_t longest = 0; // of the codes
    for (int y = 0; y < height; ++y) {
        const int length = ReadInt(streamer);
        if (length < 1)
            continue;
        if (!streamer.HasBytes(length))
            return;
        longest = std::max<std::int64_t>(longest, length);
        unsigned char* const code = complete ? new (std::nothrow) unsigned char[length] : nullptr;
        if (code) {
            rows[y].code = code;
            rows[y].length = length;
            streamer.ReadData(code, length);
        } else {
            // The error is set at the first failure only; later rows find `complete` false and are
            // just passed over.
            if (complete)
                QRTStatCleaner::SetError("MemoryAllocFail");
            complete = false;
            PassOver(streamer, length);
        }
    }
    // The longest code bounds the width: 200 bytes allow 200 * 1707 = 341400 pixels, while 100
    // bytes give 170700 and the general limit of 262144 applies. With no code at all, a height of
    // 1000 allows 536870.
    const std::int64_t widest = longest > 0 ? longest * MostPixelsPerCodeByte : MostBlankPixels / height;
    if (complete && width <= std::max<std::int64_t>(widest, WidestWithoutCode) && !streamer.IsCorrupted())
        TakeRows(width, height, std::move(rows));
}

void QRTPixelImage::ReadPixels(QRTStreamer& streamer, int width, int height, QRTPixelImageFormat format, int dataSize)
{
    // The size follows from the shape, not from the head's data size, which serves only to pass
    // over pixels that cannot be kept.
    const std::size_t size = PixelBufferSize(width, height, format);
    if (size == 0)
        return PassOver(streamer, dataSize);
    if (!streamer.HasBytes(size))
        return;
    PixelBuffer pixels = NewPixels(width, height, format);
    if (!pixels)
        return PassOver(streamer, dataSize);
    streamer.ReadData(pixels.get(), size);
    TakePixels(width, height, format, std::move(pixels));
}

void QRTPixelImage::ReadCodedPixels(QRTStreamer& streamer, int dataSize, bool jpeg)
{
    if (dataSize < 1 || !streamer.HasBytes(dataSize))
        return;
    const auto data = NewWorkMemory<unsigned char>(dataSize);
    if (!data)
        return PassOver(streamer, dataSize);
    // All the data is read before decoding, so a file that cannot be decoded still leaves the
    // stream behind the record.
    streamer.ReadData(data.get(), dataSize);
    const auto image =
        QRTRef<QRTPixelImage>::Take(jpeg ? ReadMemoryJPEGPixelImage(data.get(), dataSize, QRTModifiableImage)
                                         : ReadMemoryPNGPixelImage(data.get(), dataSize, QRTModifiableImage));
    if (!image || !image->IsValid())
        return;
    // Size and format come from the decoded file, not from the head. Its rows or pixels are moved,
    // not copied, as `image` is dropped right after.
    if (image->_format == QRTPixelsBilevel)
        TakeRows(image->_width, image->_height, std::move(image->_rows));
    else
        TakePixels(image->_width, image->_height, image->_format, std::move(image->_pixels));
}

// Reads only as far as the kind and does not go back: the conversion is restored, the position is
// not. A kind out of range is reported as an invalid image.
void QRTPixelImage::GetStreamFormat(QRTStreamer& streamer, QRTStreamFormat& format)
{
    const KeptConversion conversion(streamer);
    const int kind = ReadStart(streamer).kind;
    format = kind >= QRTStreamInvalidImage && kind <= QRTStreamJPEG ? static_cast<QRTStreamFormat>(kind)
                                                                    : QRTStreamInvalidImage;
}
