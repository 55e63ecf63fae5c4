#pragma once

#include "basics/list.h"
#include "images/QRTTexturePixelImage.h"

/// A texture whose pictures follow one another, from when it is first drawn. All have its size and format; what is larger
/// is cut at the right and at the top, what is smaller stands at the left and at the top. Scene files keep the first one.
class QRTVizAnimatedTexture : public QRTTexturePixelImage
{
    QRTDeclareClass(QRTVizAnimatedTexture, QRTTexturePixelImage)
public:
    QRTVizAnimatedTexture(unsigned width, unsigned height, QRTPixelImageFormat format);
    QRTVizAnimatedTexture(const QRTVizAnimatedTexture& other); ///< shares the pictures

    void GetSize(int& width, int& height) const override;
    QRTPixelImageFormat GetFormat() const override { return _format; }
    int GetbytesPerPixel() const override;
    int GetBitsPerPixel() const override;
    int ChangeFormat(QRTPixelImageFormat format) override; ///< a failure leaves all pictures as they were
    QRTPixelImage* Duplicate(QRTPixelImageFormat format) const override;
    QRTPixelImage* Duplicate() const override { return Duplicate(_format); }
    int Destroy() override;
    void Stream(QRTStreamer& streamer, int withTag, QRTStreamFormat format) override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< as its only picture
    QRTTexturePixelImage* GetPictureAt(std::uint64_t time, std::uint64_t& until) override;

    void AddFrame(QRTTexturePixelImage* frame);
    QRTTexturePixelImage* GetFrame(unsigned i) const; ///< null past the last
    int GetFramesCount() const { return _frames.Size(); }
    const QRTList<QRTTexturePixelImage>& GetFrameList() const { return _frames; }

    // How long each picture shows, and the last one beyond that before all begin anew, in milliseconds. As long as a
    // picture has no time the first one stays
    float GetFrameDelay() const { return _frameDelay; }
    void SetFrameDelay(float delay) { _frameDelay = delay; }
    float GetTermDelay() const { return _termDelay; }
    void SetTermDelay(float delay) { _termDelay = delay; }
    unsigned GetIterationMax() const { return _iterationMax; }
    void SetIterationMax(unsigned count) { _iterationMax = count; } ///< then the last one stays; 0: for ever

private:
    QRTPixelImage* FitToSize(const QRTPixelImage& frame) const; ///< null: it fits
    QRTTexturePixelImage& GetFirst();                           ///< itself: it has none, and is a grey pixel

    int _width, _height;
    QRTPixelImageFormat _format;
    float _frameDelay = 0, _termDelay = 0;
    unsigned _iterationMax = 0;
    std::atomic<std::uint64_t> _start = 0; // when it was first drawn
    QRTList<QRTTexturePixelImage> _frames; // held by AddReference
};
