#pragma once

#include "images/QRTPixelImage.h"
#include "system/QRTEventSubscriber.h"

#include <atomic>
#include <cstdint>

enum QRTMaterialNotificationType : std::int32_t;
enum QRTTexturePixelImageType : std::int32_t { QRTPlainTexture };

/// The picture of a texture. It owns its pixels, knows its file, and has a number by which the graphics card finds it.
///
/// Pictures that were read from an image file are listed by its path, so that each file is read once. Pictures that came with a
/// scene file keep their path too, but have the pixels that were saved, and aren't listed. Each scene has pictures of its own.
/// Equal ones share their pixels, also on the card, until somebody changes one of them.
///
/// Whoever uses a picture holds it by `AddReference`, and lets it go by `SubReference`. Where that answers 0, call `Destroy`. Where
/// it doesn't, leave the picture alone: another thread may end it at once.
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
    /// Writes the picture into the stream the first time, and only its number there from then on.
    void StreamOnce(QRTStreamer& streamer);
    static QRTTexturePixelImage*
    UnStreamOnce(QRTStreamer& streamer); ///< the caller gets a reference; null: the stream is damaged
    int ChangeFormat(QRTPixelImageFormat format) override;
    /// Copies the pixels, and refuses images that are black and white, or whose pixels are only lent.
    int Modify(int width, int height, QRTPixelImageFormat format, unsigned char* pixels,
               QRTDeallocatePixels mode) override;
    int WriteToFile(const QRTString& format, const QRTString& path) const override; ///< also as "dds"
    /// Call it after changes of pixels: the card takes them anew.
    void SetImagePixelsModification() override;

    virtual int Destroy(); ///< 1: it lives on, since somebody holds it
    virtual QRTString GetPathName() const { return _path; }
    virtual void SetPathName(const QRTString& path) { _path = path; }
    virtual void SendMaterialNotification(QRTMaterialNotificationType type);
    /// Sends the events of the picture: subscribe to it to hear of changes.
    QRTEventSubscriber& GetPublisher() { return _publisher; }
    virtual QRTTexturePixelImageType GetTextureType() const { return QRTPlainTexture; }

    /// The picture to show at this time of GetTimeInMilliseconds. Animated textures answer one of their pictures, or null where
    /// they have none; others answer themselves. `until` gets the time at which the next picture comes, or 0 where none does.
    virtual QRTTexturePixelImage* GetPictureAt(std::uint64_t time, std::uint64_t& until);

    int IsTransparent() const; ///< 1: some of its pixels are transparent
    int AddReference() { return ++_users; }
    int SubReference() { return --_users; }
    int GetReferenceNumber() const { return _users; }
    unsigned GetStorageID() const { return GetStored()._storage; }
    void SetStorageID(unsigned number) { GetStored()._storage = number; }
    /// The number by which the card finds the picture for looks that leave out its clear pixels.
    unsigned GetShownStorageID() const { return GetStored()._shownStorage; }
    void SetShownStorageID(unsigned number) { GetStored()._shownStorage = number; }

    // The list of the pictures that were read from files. Adding and removing answer 1 where there was nothing to do
    /// Reads the file if it isn't listed yet; null: there is no picture.
    static QRTTexturePixelImage* GetImage(const QRTString& path, QRTReadOnlyState state);
    static int AddList(QRTTexturePixelImage* image);
    static int RemoveList(QRTTexturePixelImage* image);
    static void EmptyList();
    static QRTTexturePixelImage* GetImageFromList(const QRTString& path);
    static QRTTexturePixelImage* GetImageFromList(int index);
    static const QRTList<QRTTexturePixelImage>& GetListImage();
    static int GetListLength();
    static void SetAllImagePixelsModification(); ///< the card takes the pixels of all textures anew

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
