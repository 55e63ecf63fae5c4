/*
 * Keeps an image either as one buffer of pixels or, if it is bilevel, as one CCITT code for each
 * row; taking one form drops the other. New content comes in through TakePixels or TakeRows, which
 * end in TakeShape, and a failure leaves an image for which IsValid is false. A buffer may be the
 * image's own, belong to someone outside, or be borrowed from another image, the lender. Before
 * pixels are handed out for writing, BeginChange refuses read-only images and gives a borrower a
 * buffer of its own. The content number tells users of the image whether its pixels may have
 * changed.
 */
#include "images/QRTPixelImage.h"

#include "images/CCITT.h"
#include "images/PixelRows.h"

#include <cstdlib>
#include <cstring>
#include <tuple>
#include <utility>

using namespace QRTInternal;

namespace {

/// `pixels` begins the first row; each one lies `rowSize` bytes behind the one before. Without memory for
/// all of them none are left.
template <class RowCodes, class Encode>
void EncodeRows(RowCodes& rows, const unsigned char* pixels, std::size_t rowSize, int width, Encode encode)
{
    const bool whole = HasMemoryFor([&] {
        for (auto& row : rows) {
            row.length = static_cast<int>(encode(row.code, pixels, width));
            pixels += rowSize;
        }
    });
    // IsValid only asks whether there are rows, so a half-coded image would pass as a whole one if
    // they stayed.
    if (!whole)
        rows.clear();
}

} // namespace

// The mode travels with the pointer, so a buffer that moves to another image is still released in
// the right way. With QRTKeepPixels nothing is released.
void QRTPixelImage::PixelRelease::operator()(unsigned char* pixels) const
{
    if (mode == QRTDeletePixels)
        delete[] pixels;
    else if (mode == QRTFreePixels)
        std::free(pixels);
}

// The source is left with null and 0, so that two rows never own the same array.
QRTPixelImage::RowCode::RowCode(RowCode&& other) noexcept
    : code(std::exchange(other.code, nullptr)), length(std::exchange(other.length, 0))
{}

// Swapping hands the old array to `other` instead of losing it, and moving a row onto itself
// changes nothing.
QRTPixelImage::RowCode& QRTPixelImage::RowCode::operator=(RowCode&& other) noexcept
{
    std::swap(code, other.code);
    std::swap(length, other.length);
    return *this;
}

// ---- making and ending

QRTPixelImage::QRTPixelImage()
{
    QRTStatCleaner::InitStatClean();
}

QRTPixelImage::QRTPixelImage(int width, int height, QRTPixelImageFormat format) : QRTPixelImage()
{
    // Bilevel rows start without codes, other pixels start at 0. If the size is bad or memory runs
    // out, the image stays invalid.
    if (format == QRTPixelsBilevel)
        TakeRows(width, height, NewRows(width, height));
    else if (PixelBuffer pixels = NewPixels(width, height, format)) {
        std::memset(pixels.get(), 0, PixelBufferSize(width, height, format));
        TakePixels(width, height, format, std::move(pixels));
    }
}

// Takes over `pixels` without copying, except for bilevel images, whose bits are coded into rows.
// If the size is bad or the coding fails, the buffer isn't released and stays with the caller.
QRTPixelImage::QRTPixelImage(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
                             QRTDeallocatePixels mode)
    : QRTPixelImage()
{
    if (!pixels || width < 1 || height < 1)
        return;
    if (format == QRTPixelsBilevel) {
        TakeRows(width, height, EncodeBits(pixels, width, height));
        // The bits are needed no more once they are coded, so they are released at once in the
        // caller's mode.
        if (IsValid())
            PixelRelease{mode}(pixels);
    } else if (PixelBufferSize(width, height, format) > 0)
        TakePixels(width, height, format, PixelBuffer(pixels, PixelRelease{mode}));
}

QRTPixelImage::QRTPixelImage(const QRTPixelImage& other) : QRTBaseUnknown(other)
{
    QRTStatCleaner::InitStatClean();
    Copy(other, true);
}

QRTPixelImage& QRTPixelImage::operator=(const QRTPixelImage& other)
{
    // Copy first empties this image, so assigning an image to itself would lose its content.
    if (this != &other)
        Copy(other, true);
    return *this;
}

QRTPixelImage::~QRTPixelImage() = default;

bool QRTPixelImage::IsValid() const
{
    return _format != QRTPixelsNone && (_format == QRTPixelsBilevel ? !_rows.empty() : _pixels != nullptr) &&
           _width >= 1 && _height >= 1;
}

// Clears the caller's own pointer as well, as it is passed by reference. A null pointer is
// returned as it is.
QRTPixelImage* QRTPixelImage::DiscardInvalid(QRTPixelImage*& image)
{
    if (image && !image->IsValid()) {
        image->Release();
        image = nullptr;
    }
    return image;
}

// Also makes the image modifiable again, so a read-only state must be set after this call, as Copy
// does.
void QRTPixelImage::InitAsInvalid()
{
    _pixels.reset();
    _rows.clear();
    _lender = nullptr;
    _secondary = nullptr;
    _contentNumber = 0;
    _format = QRTPixelsNone;
    _width = _height = 0;
    _xPixelSize = _yPixelSize = 0;
    _modifiable = true;
}

// The bytes aren't initialised. A size of 0 gives null without an error message; only a failed
// allocation sets one.
QRTPixelImage::PixelBuffer QRTPixelImage::NewPixels(int width, int height, QRTPixelImageFormat format)
{
    const std::size_t size = PixelBufferSize(width, height, format);
    if (size == 0)
        return nullptr;
    PixelBuffer pixels(new (std::nothrow) unsigned char[size], PixelRelease{QRTDeletePixels});
    if (!pixels)
        QRTStatCleaner::SetError("MemoryAllocFail");
    return pixels;
}

// Unlike the constructor with the same arguments, this doesn't clear the pixels, so the caller
// must fill them all. Null: the size is bad or memory ran out.
QRTRef<QRTPixelImage> QRTPixelImage::NewImage(int width, int height, QRTPixelImageFormat format)
{
    const auto image = QRTRef<QRTPixelImage>::Take(new (std::nothrow) QRTPixelImage());
    if (!image)
        return image;
    if (format == QRTPixelsBilevel)
        image->TakeRows(width, height, NewRows(width, height));
    else if (PixelBuffer pixels = NewPixels(width, height, format))
        image->TakePixels(width, height, format, std::move(pixels));
    return image->IsValid() ? image : nullptr;
}

QRTPixelImage::RowCodes QRTPixelImage::NewRows(int width, int height)
{
    RowCodes rows;
    // With a bad size or too little memory the rows stay empty, which TakeRows turns into an
    // invalid image.
    if (width >= 1 && height >= 1)
        HasMemoryFor([&] { rows = RowCodes(height); });
    return rows;
}

// Checks nothing: the buffer must be there and be large enough for the shape.
void QRTPixelImage::TakePixels(int width, int height, QRTPixelImageFormat format, PixelBuffer pixels)
{
    _rows.clear();
    _pixels = std::move(pixels);
    TakeShape(width, height, format);
}

/// No rows: the image becomes invalid.
void QRTPixelImage::TakeRows(int width, int height, RowCodes rows)
{
    if (rows.empty())
        return InitAsInvalid();
    _pixels.reset();
    _rows = std::move(rows);
    TakeShape(width, height, QRTPixelsBilevel);
}

/// An image that had no pixels gets the usual pixel size.
void QRTPixelImage::TakeShape(int width, int height, QRTPixelImageFormat format)
{
    // BeginChange therefore keeps the pixel size when it swaps the buffer, while Modify, which
    // empties the image first, always ends with the default.
    if (_format == QRTPixelsNone)
        _xPixelSize = _yPixelSize = DefaultPixelSize;
    _width = width;
    _height = height;
    _format = format;
    // New content ends the borrowing and the old number. Borrow must therefore set the lender
    // after this, not before.
    _lender = nullptr;
    _contentNumber = 0;
}

QRTPixelImage::RowCodes QRTPixelImage::EncodeBits(const unsigned char* bits, int width, int height)
{
    using Encode = unsigned (*)(unsigned char*&, const unsigned char*, unsigned);
    RowCodes rows = NewRows(width, height);
    // CCITT::encode is overloaded, so the cast picks the version for bits. Each row starts
    // BitRowSize(width) bytes after the last.
    EncodeRows(rows, bits, BitRowSize(width), width, static_cast<Encode>(CCITT::encode));
    return rows;
}

QRTPixelImage::RowCodes QRTPixelImage::EncodeGrey(const unsigned char* grey, int width, int height)
{
    RowCodes rows = NewRows(width, height);
    // Grey rows take one byte a pixel and have no padding, so the width is also the distance
    // between rows.
    EncodeRows(rows, grey, width, width, CCITT::encode_from_grey);
    return rows;
}

// With `shareBorrowed` the copy may point to the same outside pixels, which must then outlive it
// too. Without it the copy gets a buffer of its own.
void QRTPixelImage::Copy(const QRTPixelImage& other, bool shareBorrowed)
{
    InitAsInvalid();
    if (!other.IsValid())
        return;
    if (other._format == QRTPixelsBilevel) {
        RowCodes rows;
        // The codes are collected in a local list, so if memory runs out the partial copy is
        // dropped and the image stays invalid.
        const bool whole = HasMemoryFor([&] {
            rows.reserve(other._rows.size());
            for (const RowCode& row : other._rows)
                rows.push_back(row.Copy());
        });
        if (!whole)
            return;
        TakeRows(other._width, other._height, std::move(rows));
    } else {
        PixelBuffer pixels;
        // Only read-only pixels that belong to someone outside are shared. Pixels from a lender
        // are copied, because the copy doesn't hold the lender and couldn't keep them alive.
        if (shareBorrowed && !other._modifiable && !other._lender && other._pixels.get_deleter().mode == QRTKeepPixels)
            pixels = PixelBuffer(other._pixels.get(), PixelRelease{QRTKeepPixels});
        else if ((pixels = NewPixels(other._width, other._height, other._format)))
            std::memcpy(pixels.get(), other._pixels.get(), PixelBufferSize(other._width, other._height, other._format));
        else
            return;
        TakePixels(other._width, other._height, other._format, std::move(pixels));
    }
    // Must come last: InitAsInvalid has made the image modifiable, and TakeShape has set the
    // default pixel size.
    CopyTraits(other);
}

void QRTPixelImage::CopyTraits(const QRTPixelImage& other)
{
    _modifiable = other._modifiable;
    _xPixelSize = other._xPixelSize;
    _yPixelSize = other._yPixelSize;
    _blockProgression = other._blockProgression;
}

// `lender` must not be null. The buffer is taken in the mode that releases nothing, and the shared
// pointer keeps its owner alive.
void QRTPixelImage::Borrow(std::shared_ptr<QRTPixelImage> lender)
{
    TakePixels(lender->_width, lender->_height, lender->_format,
               PixelBuffer(lender->_pixels.get(), PixelRelease{QRTKeepPixels}));
    CopyTraits(*lender);
    _lender = std::move(lender);
}

// False means that the image is read-only or memory ran out; the pixels are then as before.
bool QRTPixelImage::BeginChange()
{
    if (!_modifiable) {
        QRTStatCleaner::SetError("ReadOnly");
        return false;
    }
    if (!_lender)
        return true;
    PixelBuffer own;
    // If the lender gives up its buffer, it moves here together with its way of release, and
    // nothing is copied. Otherwise the pixels are copied while the lender still holds them.
    if (_lender->EndLending())
        own = std::move(_lender->_pixels);
    else if ((own = NewPixels(_width, _height, _format)))
        std::memcpy(own.get(), _pixels.get(), PixelBufferSize(_width, _height, _format));
    else
        return false;
    TakePixels(_width, _height, _format, std::move(own));
    return true;
}

QRTPixelImage::RowCode QRTPixelImage::RowCode::Copy() const
{
    RowCode copy;
    // A row without a code stays null with length 0. The allocation may throw, which Copy handles
    // around its loop.
    if (code && length > 0) {
        copy.code = new unsigned char[length];
        copy.length = length;
        std::memcpy(copy.code, code, length);
    }
    return copy;
}

void QRTPixelImage::RowCode::Encode(const std::vector<unsigned>& runs)
{
    // The pointer is null before the new coding starts, so if that throws, the old array isn't
    // deleted twice.
    delete[] std::exchange(code, nullptr);
    length = static_cast<int>(CCITT::encode(code, runs));
}

QRTPixelImage* QRTPixelImage::Duplicate() const
{
    QRTPixelImage* copy = new (std::nothrow) QRTPixelImage();
    if (copy) {
        copy->Copy(*this, false); // whoever changes a duplicate changes no pixels of others
        // The copy has taken over the read-only state, which must not bind a duplicate.
        copy->_modifiable = true;
    }
    return DiscardInvalid(copy);
}

// Answers 0: done, 1: bad arguments, 2: the new content couldn't be taken, 10: read-only. With 1
// and 10 the image is unchanged; with 2 its old content is gone. `pixels` must not be the image's
// own buffer, which is released before the new one is read.
int QRTPixelImage::Modify(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
                          QRTDeallocatePixels mode)
{
    if (!_modifiable)
        return Failure("ReadOnly", 10);
    if (width < 1 || height < 1 || format == QRTPixelsNone || !pixels)
        return 1;
    InitAsInvalid();
    if (format == QRTPixelsBilevel) {
        TakeRows(width, height, EncodeBits(pixels, width, height));
        if (IsValid())
            PixelRelease{mode}(pixels);
    } else
        TakePixels(width, height, format, PixelBuffer(pixels, PixelRelease{mode}));
    SetImagePixelsModification();
    return IsValid() ? 0 : 2;
}

// Drops `_secondary` too, whereas SetImagePixelsModification resets only the number.
void QRTPixelImage::PixelsChanged()
{
    _secondary = nullptr;
    SetImagePixelsModification();
}

void QRTPixelImage::SetImagePixelsModification()
{
    // 0 means that no number is given; GetContentNumber draws a new one when next asked.
    _contentNumber = 0;
}

/// Several threads may draw it.
std::uint64_t QRTPixelImage::GetContentNumber() const
{
    // The first number drawn is 1, so 0 stays free for "none". All images share the counter, so no
    // two draws are alike.
    static std::atomic<std::uint64_t> last = 0;
    // A borrower shows the same pixels as its lender and so has the same number.
    if (_lender)
        return _lender->GetContentNumber();
    // Pixels kept by someone outside can change without notice, so every call gives a new number.
    if (_pixels && _pixels.get_deleter().mode == QRTKeepPixels)
        return ++last;
    std::uint64_t known = _contentNumber;
    // Two threads may draw 7 and 8 at once. If 7 is stored first, the other exchange fails and
    // loads 7 into `known`, so both answer 7 and 8 is never used.
    if (known == 0)
        if (const std::uint64_t next = ++last; _contentNumber.compare_exchange_strong(known, next))
            known = next;
    return known;
}

bool QRTPixelImage::IsLike(const QRTPixelImage& other) const
{
    const auto shape = [](const QRTPixelImage& image) {
        return std::tie(image._width, image._height, image._format, image._blockProgression, image._modifiable,
                        image._xPixelSize, image._yPixelSize);
    };
    // The shapes are compared first, so that both buffers have the same size for memcmp. Bilevel
    // images have no buffer and are never alike here.
    return _pixels && other._pixels && shape(*this) == shape(other) &&
           (_pixels.get() == other._pixels.get() ||
            std::memcmp(_pixels.get(), other._pixels.get(), PixelBufferSize(_width, _height, _format)) == 0);
}

// ---- what the image holds

int QRTPixelImage::GetbytesPerPixel() const
{
    if (HasByteFormat(_format))
        return static_cast<int>(PixelSize(_format));
    // A pixel of these formats has no whole number of bytes of its own, hence 0. An image without
    // a format is an error and gives -1.
    if (_format == QRTPixelsBilevel || HasBlockFormat(_format))
        return 0;
    return Failure("InternalErrorFormat", -1);
}

int QRTPixelImage::GetBitsPerPixel() const
{
    if (_format == QRTPixelsBilevel)
        return 1;
    const int bytes = GetbytesPerPixel();
    // 3 bytes give 24 bits. The error -1 passes unchanged instead of becoming -8, and block
    // formats give 0.
    return bytes < 0 ? bytes : bytes * 8;
}

void QRTPixelImage::GetSize(int& width, int& height) const
{
    width = _width;
    height = _height;
}

QRTPixelImageFormat QRTPixelImage::GetFormat() const
{
    return _format;
}

const unsigned char* QRTPixelImage::GetPixelsToRead() const
{
    return _pixels.get();
}

// Null for bilevel, read-only or failed images. A borrower may move to a new buffer here, so
// pointers from earlier calls must be fetched again. The number is reset only at this call, not by
// later writes through the pointer.
unsigned char* QRTPixelImage::GetPixelsToModify()
{
    if (_format == QRTPixelsBilevel)
        return nullptr;
    if (!BeginChange())
        return nullptr;
    PixelsChanged();
    return _pixels.get();
}

// The row must exist, as no range is checked. Whoever replaces the code must use an array from
// new[], since Encode ends it by delete[], and must set the length with it. Neither the read-only
// state nor the content number is touched here.
unsigned char*& QRTPixelImage::GetPixelsRuns(int row)
{
    return _rows[row].code;
}

const unsigned char* QRTPixelImage::GetPixelsRuns(int row) const
{
    return _rows[row].code;
}

int& QRTPixelImage::GetPixelsRunsLength(int row)
{
    return _rows[row].length;
}

int QRTPixelImage::GetPixelsRunsLength(int row) const
{
    return _rows[row].length;
}

float QRTPixelImage::GetXPixelSize() const
{
    return _xPixelSize;
}

float QRTPixelImage::GetYPixelSize() const
{
    return _yPixelSize;
}

void QRTPixelImage::SetXPixelSize(float size)
{
    _xPixelSize = size;
}

void QRTPixelImage::SetYPixelSize(float size)
{
    _yPixelSize = size;
}

// From now on Modify and BeginChange refuse; Duplicate still gives a copy that can be changed.
void QRTPixelImage::LockAsReadOnly()
{
    _modifiable = false;
}

void QRTPixelImage::SetDXTnLineProgression(QRTLineProgression progression)
{
    // Any value other than QRTLinesAsStored is kept as QRTLinesReversed, so only these two are
    // ever set here.
    _blockProgression = progression == QRTLinesAsStored ? QRTLinesAsStored : QRTLinesReversed;
}

QRTLineProgression QRTPixelImage::GetDXTnLineProgression() const
{
    return _blockProgression;
}

QRTUnicodeString* QRTPixelImage::GetLastError()
{
    QRTStatCleaner::InitStatClean();
    return QRTStatCleaner::GetLastError();
}
