#pragma once

#include "basics/list.h"
#include "images/QRTTexturePixelImage.h"

/// A texture that moves: its pictures follow each other, from the first time that it is drawn. All pictures have the size and
/// format of the texture. Larger ones are cut at the right and at the top, smaller ones stand at the left and at the top. Scene
/// files keep only the first picture.
class QRTVizAnimatedTexture : public QRTTexturePixelImage
{
    QRTDeclareClass(QRTVizAnimatedTexture, QRTTexturePixelImage)
public:
    QRTVizAnimatedTexture(unsigned width, unsigned height, QRTPixelImageFormat format);
    QRTVizAnimatedTexture(const QRTVizAnimatedTexture& other); ///< both textures share the pictures

    void GetSize(int& width, int& height) const override;
    QRTPixelImageFormat GetFormat() const override { return _format; }
    int GetbytesPerPixel() const override;
    int GetBitsPerPixel() const override;
    int ChangeFormat(QRTPixelImageFormat format) override; ///< where it fails, all pictures stay as they were
    QRTPixelImage* Duplicate(QRTPixelImageFormat format) const override;
    QRTPixelImage* Duplicate() const override { return Duplicate(_format); }
    int Destroy() override;
    void Stream(QRTStreamer& streamer, int withTag, QRTStreamFormat format) override;
    void Stream(QRTStreamer& streamer, int withTag) override;
    void UnStream(QRTStreamer& streamer) override; ///< reads a single picture
    QRTTexturePixelImage* GetPictureAt(std::uint64_t time, std::uint64_t& until) override;

    void AddFrame(QRTTexturePixelImage* frame);
    QRTTexturePixelImage* GetFrame(unsigned i) const; ///< null: there is no such picture
    int GetFramesCount() const { return _frames.Size(); }
    const QRTList<QRTTexturePixelImage>& GetFrameList() const { return _frames; }

    // Times in milliseconds: how long each picture is shown, and how much longer the last one is before the first one comes again.
    // As long as no time is set, the first picture stays
    float GetFrameDelay() const { return _frameDelay; }
    void SetFrameDelay(float delay) { _frameDelay = delay; }
    float GetTermDelay() const { return _termDelay; }
    void SetTermDelay(float delay) { _termDelay = delay; }
    unsigned GetIterationMax() const { return _iterationMax; }
    /// How often all pictures are shown, before the last one stays; 0: without end.
    void SetIterationMax(unsigned count) { _iterationMax = count; }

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
