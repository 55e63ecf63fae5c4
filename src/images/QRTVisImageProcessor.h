#pragma once

#include "system/QRTResult.h"

class QRTPixelImage;

/// Works on the pixels of an image in place.
class QRTVisImageProcessor
{
public:
    virtual ~QRTVisImageProcessor() = default;

    /// What is opaque grows into what is clear, by a pixel each time: images that are drawn smaller get no dark edges. RGBA
    /// images only. S_FALSE: there was nothing left to fill but black.
    static HRESULT Dilate(QRTPixelImage* image, int iterations);
};
