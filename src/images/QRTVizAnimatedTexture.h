#pragma once

#include "basics/list.h"
#include "images/QRTTexturePixelImage.h"

/// A texture whose pictures follow one another. All have its size and format; what is larger is cut at the right and at
/// the top, what is smaller stands at the left and at the top.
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
    void Stream(QRTStreamer&, int, QRTStreamFormat) override {}
    void Stream(QRTStreamer&, int) override {}
    void UnStream(QRTStreamer&) override {}

    void AddFrame(QRTTexturePixelImage* frame);
    QRTTexturePixelImage* GetFrame(unsigned i) const; ///< null past the last
    int GetFramesCount() const { return _frames.Size(); }
    const ::list<QRTTexturePixelImage>& GetFrameList() const { return _frames; }

    float GetFrameDelay() const { return _frameDelay; }
    void SetFrameDelay(float delay) { _frameDelay = delay; }
    float GetTermDelay() const { return _termDelay; }
    void SetTermDelay(float delay) { _termDelay = delay; }
    unsigned GetIterationMax() const { return _iterationMax; }
    void SetIterationMax(unsigned count) { _iterationMax = count; }

private:
    QRTPixelImage* FitToSize(const QRTPixelImage& frame) const; ///< null: it fits

    int _width, _height;
    QRTPixelImageFormat _format;
    float _frameDelay = 0, _termDelay = 0;
    unsigned _iterationMax = 0;
    ::list<QRTTexturePixelImage> _frames; // held by AddReference
};
