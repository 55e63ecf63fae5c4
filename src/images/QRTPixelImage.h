#pragma once

#include "images/QRTPixelImageTypes.h"
#include "images/QRTStatCleaner.h"
#include "system/QRTBaseUnknown.h"
#include "system/QRTRef.h"
#include "system/QRTString.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

class QRTStreamer;
template <class T>
class QRTList;

/// The library's raster: pixels of textures, pictures, hidden-line images, bitmaps and image files.
///
/// Rows are stored lowest first, without padding; "first row" below means the first stored one. Colours, sizes and
/// states that an operation cannot serve give its failure result, and GetLastError tells why. New images come with one
/// reference for the caller. An image belongs to one thread at a time.
class QRTPixelImage : public QRTBaseUnknown
{
    QRTDeclareClass(QRTPixelImage, QRTBaseUnknown)

public:
    static constexpr float DefaultPixelSize = 0.278f; ///< mm: about 91 pixels an inch

    QRTPixelImage(); ///< an invalid image
    /// Zeros: black, all white for QRTPixelsBilevel. Impossible sizes give an invalid image.
    QRTPixelImage(int width, int height, QRTPixelImageFormat format);
    /// Takes over the pixels. For QRTPixelsBilevel they are rows of bits (first pixel highest, 1 black), which are coded
    /// and given back at once. When the image comes out invalid the pixels stay the caller's.
    QRTPixelImage(int width, int height, QRTPixelImageFormat format, unsigned char* pixels, QRTDeallocatePixels mode);
    /// A read-only image over borrowed pixels shares them with its copies.
    QRTPixelImage(const QRTPixelImage& other);
    QRTPixelImage& operator=(const QRTPixelImage& other);
    ~QRTPixelImage() override;

    // ---- scene streams
    virtual void Stream(QRTStreamer& streamer, int, QRTStreamFormat format);
    virtual void Stream(QRTStreamer& streamer, int);
    virtual void UnStream(QRTStreamer& streamer);

    // ---- what the image holds
    virtual int GetbytesPerPixel() const; ///< 0 for black and white and for blocks, -1 without pixels
    virtual int GetBitsPerPixel() const;
    virtual void GetSize(int& width, int& height) const;
    virtual QRTPixelImageFormat GetFormat() const;
    virtual const unsigned char* GetPixelsToRead() const; ///< until they change; null for black and white
    virtual unsigned char* GetPixelsToModify();           ///< null also for a read-only image
    /// Black and white as rows of bits, first pixel highest; `pad`: rows of whole 4 bytes. The caller's, delete[].
    virtual unsigned char* CreateUncompressedBitmap(int pad, PhotometricInterpretation interpretation) const;
    /// The row code of a black and white image and its bytes. A code written here comes from new[]; null: a white row.
    virtual unsigned char*& GetPixelsRuns(int row);
    virtual const unsigned char* GetPixelsRuns(int row) const;
    virtual int& GetPixelsRunsLength(int row);
    virtual int GetPixelsRunsLength(int row) const;
    /// Colours in another order, kept until the image changes or another order is asked for.
    virtual const unsigned char* GetSecondaryPixelsToRead(QRTSecondaryPixelImageFormat format,
                                                          QRTLineProgression progression);
    virtual float GetXPixelSize() const; ///< mm
    virtual float GetYPixelSize() const;
    virtual void LockAsReadOnly();

    // ---- copies and changes of the whole
    /// A copy that can be changed. Null: there is no way to this format; GetLastError says nothing then. Blocks give RGB and RGBA only.
    virtual QRTPixelImage* Duplicate(QRTPixelImageFormat format) const;
    virtual QRTPixelImage* Duplicate() const;
    virtual int ChangeFormat(QRTPixelImageFormat format); ///< 0 done, 10 read-only, 20 impossible
    /// Last row first; 0 done, 2 or 5 no pixels, 10 read-only. Blocks stay as they are, with 0: SetDXTnLineProgression tells
    /// their order.
    virtual int InvertLineProgression();
    /// A new image in place of this one; 0 done, 1 bad arguments, 2 impossible (now invalid), 10 read-only.
    virtual int Modify(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
                       QRTDeallocatePixels mode);

    // ---- parts, sizes, turns
    virtual QRTPixelImage* CreateSubImage(int x0, int y0, int x1,
                                          int y1) const; ///< without the column x1 and the row y1
    /// Copies an image in, cut at the edges; its first pixel lands at (x, y). `transparent`: pixels of the colour that
    /// starts its last row stay out. 0 done, 1 no image, 2 the image itself, 10 not modifiable.
    virtual int InsertPixelImage(int x, int y, const QRTPixelImage* source, int transparent);
    /// Quality 1 nearest pixel, 2 mean when it shrinks, 3 also smooth when it grows.
    virtual QRTPixelImage* CreateZoomedImage(float factor, int quality) const;
    virtual QRTPixelImage* CreateZoomedImage(int width, int height, int quality) const;
    virtual QRTPixelImage* CreateRotatedImage(int angle) const; ///< by 90, 180 or 270 degrees
    virtual void SetXPixelSize(float size);
    virtual void SetYPixelSize(float size);

    // ---- image files
    /// Writes a file. The format is "PNG", "JPEG", "TIFF", "BMP", "TGA" or "RGB". Answers 0 when the file is whole.
    virtual int WriteToFile(const QRTString& format, const QRTString& path) const;
    /// Columns of the first row of that name and direction ("R", "W"). They stay the table's; untouched without a row.
    virtual void GetFileFormatProperties(const QRTString& name, const QRTString& flag, QRTString** extension,
                                         QRTString** handler, QRTString** options, QRTString** description) const;

    // ---- colours
    /// The image's format, or QRTPixelsNone when nothing was read. Null pointers are skipped.
    virtual QRTPixelImageFormat GetColorAtPixel(unsigned x, unsigned y, unsigned* red, unsigned* green, unsigned* blue,
                                                unsigned* alpha) const;
    /// Up to `count` colours, 1 to 4, that each fill more than 1 / (3 * count) of an RGB image: large faces count too, and a
    /// gradient has none. Answers how many there are; below 0: none for such arguments, or below 20 × 20 pixels.
    virtual int GetBgColor(unsigned char* colors, unsigned count) const;
    virtual int ModifyColor(unsigned char oldRed, unsigned char oldGreen, unsigned char oldBlue, unsigned char red,
                            unsigned char green, unsigned char blue);
    /// All pixels of the colours that GetBgColor finds get this one. 0 also when it finds none.
    virtual int ModifyBgColor(unsigned count, unsigned char red, unsigned char green, unsigned char blue);
    virtual int InvertTransparency(); ///< complements every second alpha
    virtual void UpdateAllList();     ///< reads the table of image formats again, for every image
    /// Called after each change of the pixels in place; textures listen here. Whoever goes on writing into those of
    /// GetPixelsToModify once they were drawn calls it himself.
    virtual void SetImagePixelsModification();
    /// No other pixels have it: by it cards know whether they have them. Of borrowed ones nobody tells whether they changed, and
    /// each call answers another.
    std::uint64_t GetContentNumber() const;
    /// The same pixels, of the same size on paper, and as free to change. Never for black and white.
    bool IsLike(const QRTPixelImage& other) const;
    virtual int Sharpen(int percent);
    virtual int Dither(); ///< grey to black and white, the errors spread to the neighbours
    virtual void SetDXTnLineProgression(QRTLineProgression progression); ///< the order of the stored rows of blocks
    virtual QRTLineProgression GetDXTnLineProgression() const;
    virtual int ChangeFormatBilevel(DITHER_MODE mode); ///< as ChangeFormat
    virtual int DitherAverageThreshold();              ///< grey to black and white at the mean

    /// Everything but the keep colour turns into the new one; a channel equal to the keep colour's keeps a pixel.
    void Clear(unsigned char red, unsigned char green, unsigned char blue, unsigned char keepRed,
               unsigned char keepGreen, unsigned char keepBlue);
    int InsertPixelImage(int x, int y, const QRTPixelImage& source, unsigned char red, unsigned char green,
                         unsigned char blue); ///< without pixels of that colour; alpha stays
    int SetTransparency(unsigned char alpha); ///< for pixels equal to the one that starts the last row
    int ChangeTransparencyToColor(unsigned char red, unsigned char green, unsigned char blue); ///< for alpha up to 128
    void* GetHBITMAP() const; ///< a bitmap of the window system, where there is such a thing

    static void GetStreamFormat(QRTStreamer& streamer, QRTStreamFormat& format); ///< looks at the record's head only
    static QRTUnicodeString*
    GetLastError(); ///< text of the last failure, empty the second time; valid until the next call

    /// Pixels of BMP files count as drawn for the screen, 0.278 mm wide, in the folders of `QRTGraphicPath` and everywhere without
    /// that variable. Other files tell their size.
    static QRTPixelImage* CreateFromFile(const QRTString& path, QRTReadOnlyState state, int page);
    static QRTPixelImage* CreateFromFile(const QRTString& format, const QRTString& path, QRTReadOnlyState state,
                                         int page);
    static int GetNumberOfPages(const QRTString& path);
    static int IsValidBitmapFile(const QRTString& path);

    // The table of image formats by column, valid until UpdateAllList. Entries of a row may be null.
    static QRTList<QRTString>& GetFileFormatList();
    static QRTList<QRTString>& GetFileRWList();
    static QRTList<QRTString>& GetFileExtensionList();
    static QRTList<QRTString>& GetFileOptionsList();
    static QRTList<QRTString>& GetFileCommentList();

    static QRTStatCleaner StatClean;

protected:
    /// Has the pixels of another one until they change here. Nobody changes the lender, nor keeps it for anything else.
    void Borrow(std::shared_ptr<QRTPixelImage> lender);
    QRTPixelImage* GetLender() const { return _lender.get(); } ///< null: the pixels are its own

private:
    /// Asked by its borrower before that changes the pixels. True: there is no other, and won't be, so it may have them.
    virtual bool EndLending() { return false; }

    struct PixelRelease
    {
        QRTDeallocatePixels mode;
        void operator()(unsigned char* pixels) const;
    };
    using PixelBuffer = std::unique_ptr<unsigned char[], PixelRelease>;

    struct RowCode // no code: a white row
    {
        unsigned char* code = nullptr;
        int length = 0;

        RowCode() = default;
        RowCode(RowCode&& other) noexcept;
        RowCode& operator=(RowCode&& other) noexcept;
        ~RowCode() { delete[] code; }
        RowCode Copy() const;
        void Encode(const std::vector<unsigned>& runs); ///< in place of the old code
    };
    using RowCodes = std::vector<RowCode>;

    bool IsValid() const;
    static QRTPixelImage* DiscardInvalid(QRTPixelImage*& image); ///< releases an image that came out invalid
    void InitAsInvalid();
    void Copy(const QRTPixelImage& other, bool shareBorrowed);
    void CopyTraits(const QRTPixelImage& other);
    bool BeginChange(); ///< of pixels in place. False: they are read-only, or there is no memory for its own
    void PixelsChanged();

    static PixelBuffer NewPixels(int width, int height, QRTPixelImageFormat format); ///< not filled; null: impossible
    static QRTRef<QRTPixelImage> NewImage(int width, int height, QRTPixelImageFormat format); ///< the same, as an image
    static RowCodes NewRows(int width, int height); ///< white; empty: impossible
    static RowCodes EncodeBits(const unsigned char* bits, int width, int height);
    static RowCodes EncodeGrey(const unsigned char* grey, int width, int height);
    void TakePixels(int width, int height, QRTPixelImageFormat format, PixelBuffer pixels);
    void TakeRows(int width, int height, RowCodes rows);
    void TakeShape(int width, int height, QRTPixelImageFormat format);

    // The pixels in another format that keeps them as bytes; null: impossible.
    PixelBuffer CreateBitmap(QRTPixelImageFormat format) const;
    PixelBuffer CreateBitmapFromRows(QRTPixelImageFormat format) const;
    PixelBuffer CreateBitmapFromBlocks(QRTPixelImageFormat format) const;
    RowCodes EncodeBlackAndWhite(DITHER_MODE mode) const; ///< empty: impossible

    // What a record of a scene stream holds; the image stays invalid when it makes none.
    void ReadRows(QRTStreamer& streamer, int width, int height, QRTPixelImageFormat format);
    void ReadPixels(QRTStreamer& streamer, int width, int height, QRTPixelImageFormat format, int dataSize);
    void ReadCodedPixels(QRTStreamer& streamer, int dataSize, bool jpeg);

    QRTPixelImage* ZoomQuality1(int width, int height) const;
    QRTPixelImage* ZoomQuality2(int width, int height) const;
    QRTPixelImage* ZoomQuality3(int width, int height) const;
    QRTPixelImage* ZoomBILEVEL(int width, int height, int quality) const;
    /// The image itself, or a copy, which `copy` holds; null: impossible.
    const QRTPixelImage* InFormat(QRTPixelImageFormat format, QRTRef<QRTPixelImage>& copy) const;
    int FlipBitmap();
    int FlipBiLevel();
    bool TurnRowsRound(RowCodes& target) const;
    bool TurnRows(RowCodes& target, bool backwards) const;

    int _width = 0, _height = 0;
    QRTPixelImageFormat _format = QRTPixelsNone;
    PixelBuffer _pixels; // every format but QRTPixelsBilevel
    RowCodes _rows;      // QRTPixelsBilevel
    std::shared_ptr<QRTPixelImage> _lender;
    bool _modifiable = true;
    float _xPixelSize = 0, _yPixelSize = 0;
    QRTLineProgression _blockProgression = QRTLinesAsStored;

    mutable std::atomic<std::uint64_t> _contentNumber = 0; // 0: nobody asked since it changed
    QRTRef<QRTPixelImage> _secondary;                      // what GetSecondaryPixelsToRead gave last
    QRTSecondaryPixelImageFormat _secondaryFormat = QRTSecondaryRGB;
    QRTLineProgression _secondaryProgression = QRTLinesAsStored;
};
