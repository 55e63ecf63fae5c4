#pragma once

class QRTPixelImage;

namespace QRTInternal {

/// Decodes an image of blocks of 4 x 4 pixels, the first row of blocks into the first four rows. The new image is RGB
/// when the format knows no alpha, else RGBA; null: these are no blocks, or there is no memory.
QRTPixelImage* UncompressBlocks(const QRTPixelImage& blocks);

} // namespace QRTInternal
