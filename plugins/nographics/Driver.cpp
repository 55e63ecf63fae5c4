#include "shared/BlockDecoding.h"

#include "images/QRTPixelImage.h"

using namespace QRTInternal;

// The graphics driver for programs without graphics.

extern "C" {

std::int32_t Driver_UncompressDXTNPixelImage(const QRTPixelImage* blocks, QRTPixelImage** plain)
{
    *plain = blocks ? UncompressBlocks(*blocks) : nullptr;
    return *plain ? 1 : 0;
}
}
