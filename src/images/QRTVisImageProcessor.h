#pragma once

#include "system/QRTResult.h"

class QRTPixelImage;

/// Changes the pixels of images.
class QRTVisImageProcessor
{
public:
    virtual ~QRTVisImageProcessor() = default;

    /// Lets opaque colours grow into clear pixels, by one pixel each time, so that images have no dark borders when they are drawn
    /// smaller. Only for RGBA images. S_FALSE: there was nothing to fill, or only black to fill it with.
    static HRESULT Dilate(QRTPixelImage* image, int iterations);
};
