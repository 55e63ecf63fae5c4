#pragma once

#include "images/QRTPixelImage.h"
#include "system/QRTEventSubscriber.h"

#include <atomic>
#include <cstdint>

enum QRTMaterialNotificationType : std::int32_t;
enum QRTTexturePixelImageType : std::int32_t { QRTPlainTexture };

/// The picture of a texture: an image that owns its pixels, knows its file, and has a number under which every rendering
/// context keeps it. Images that were read from a file are listed by its path, so that a file is read once. Those of
/// scenes keep the path, but have the pixels that were saved, and aren't listed. Each scene has its own; those that are alike
/// share their pixels, also on the card, until somebody changes them.
///
/// Those who use one hold it by `AddReference`; they let go with `SubReference`, then `Destroy` if that answers 0: else it
/// may end on another thread at once.
class QRTTexturePixelImage : public QRTPixelImage
{
    QRTDeclareClass(QRTTexturePixelImage, QRTPixelImage)
public:
    QRTTexturePixelImage(int width, int height, QRTPixelImageFormat format);
    QRTTexturePixelImage(int width, int height, QRTPixelImageFormat format,
                         const unsigned char* pixels); ///< copies them
    explicit QRTTexturePixelImage(const QRTPixelImage& image);
    QRTTexturePixelImage(const QRTTexturePixelImage& other);
    QRTTexturePixelImage& operator=(const QRTTexturePixelImage&) = delete;

    void Stream(QRTStreamer& streamer, int withTag, QRTStreamFormat format) override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override;
    /// Whoever has the image: it is written once into a stream, and by its number from then on.
    void StreamOnce(QRTStreamer& streamer);
    static QRTTexturePixelImage*
    UnStreamOnce(QRTStreamer& streamer); ///< with a reference for the caller; null: damaged
    int ChangeFormat(QRTPixelImageFormat format) override;
    int Modify(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
               QRTDeallocatePixels mode) override; ///< copies the pixels; black and white and borrowed ones are refused
    int WriteToFile(const QRTString& format, const QRTString& path) const override; ///< also as "dds"
    void SetImagePixelsModification() override;                                     ///< every context loads them again

    virtual int Destroy(); ///< 1: somebody holds it, it lives on
    virtual QRTString GetPathName() const { return _path; }
    virtual void SetPathName(const QRTString& path) { _path = path; }
    virtual void SendMaterialNotification(QRTMaterialNotificationType type);
    QRTEventSubscriber& GetPublisher() { return _publisher; } ///< whom those subscribe to who want to hear of changes
    virtual QRTTexturePixelImageType GetTextureType() const { return QRTPlainTexture; }

    /// What shows at a time: itself, or the one of its pictures whose turn it is; null: it has none. `until`: when
    /// another one comes; 0: never. The clock is that of GetTimeInMilliseconds.
    virtual QRTTexturePixelImage* GetPictureAt(std::uint64_t time, std::uint64_t& until);

    int IsTransparent() const; ///< some of its pixels are
    int AddReference() { return ++_users; }
    int SubReference() { return --_users; }
    int GetReferenceNumber() const { return _users; }
    unsigned GetStorageID() const { return GetStored()._storage; }
    void SetStorageID(unsigned number) { GetStored()._storage = number; }
    /// The same, for looks that leave out its clear pixels.
    unsigned GetShownStorageID() const { return GetStored()._shownStorage; }
    void SetShownStorageID(unsigned number) { GetStored()._shownStorage = number; }

    // The listed images. Adding and removing answer 1 when there was nothing to do
    static QRTTexturePixelImage* GetImage(const QRTString& path,
                                          QRTReadOnlyState state); ///< reads and lists it; null: no picture there
    static int AddList(QRTTexturePixelImage* image);
    static int RemoveList(QRTTexturePixelImage* image);
    static void EmptyList();
    static QRTTexturePixelImage* GetImageFromList(const QRTString& path);
    static QRTTexturePixelImage* GetImageFromList(int index);
    static const QRTList<QRTTexturePixelImage>& GetListImage();
    static int GetListLength();
    static void SetAllImagePixelsModification(); ///< of every texture image there is

protected:
    ~QRTTexturePixelImage() override;

private:
    enum class Opacity : std::uint8_t { Unknown, Opaque, SeenThrough };

    void CopyPixels(const QRTPixelImage& image);
    Opacity FindOpacity() const;
    QRTTexturePixelImage* GetLender() const { return static_cast<QRTTexturePixelImage*>(QRTPixelImage::GetLender()); }
    const QRTTexturePixelImage& GetStored() const { return GetLender() ? *GetLender() : *this; } ///< by the card
    static QRTTexturePixelImage* ShareRead(QRTTexturePixelImage* image);
    static QRTTexturePixelImage* FindLender(QRTTexturePixelImage* image);
    bool AddReferenceIfUsed();
    bool EndLending() override;
    void StopLending();

    QRTEventSubscriber _publisher;
    std::atomic<int> _users = 0;
    mutable std::atomic<unsigned> _storage = 0, _shownStorage = 0;
    mutable std::atomic<Opacity> _opacity = Opacity::Unknown; // until somebody asks
    std::size_t _lentAs = 0;                                  // a hash of its pixels and path
    QRTString _path;
};
