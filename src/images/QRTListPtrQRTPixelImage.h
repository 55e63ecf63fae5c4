#pragma once

#include "system/QRTCollection.h"

class QRTPixelImage;

/// A list of pixel images that owns none of them.
class QRTListPtrQRTPixelImage
{
public:
    void Append(QRTPixelImage* image) { _images.Append(image); }
    int Size() const { return _images.Size(); }
    bool operator==(const QRTListPtrQRTPixelImage&) const = default;

private:
    QRTRawCollPV _images;
};
