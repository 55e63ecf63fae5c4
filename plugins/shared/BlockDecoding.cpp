#include "shared/BlockDecoding.h"

#include "images/QRTPixelImage.h"
#include "system/StoredNumber.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace QRTInternal {

namespace {

constexpr int Side = 4, PixelsPerBlock = Side * Side;

struct Pixel
{
    unsigned char red, green, blue, alpha;
};
using Block = std::array<Pixel, PixelsPerBlock>; // row after row

/// 5 bits red, 6 green, 5 blue. The highest bits repeat below, so that full stays full.
Pixel FromPackedColour(unsigned colour)
{
    const unsigned red = colour >> 11, green = colour >> 5 & 63, blue = colour & 31;
    return {static_cast<unsigned char>(red << 3 | red >> 2), static_cast<unsigned char>(green << 2 | green >> 4),
            static_cast<unsigned char>(blue << 3 | blue >> 2), 255};
}

/// (a x `first` + b x `second`) / (a + b), to the nearest.
unsigned char Mix(unsigned first, unsigned second, unsigned a, unsigned b)
{
    return static_cast<unsigned char>((a * first + b * second + (a + b) / 2) / (a + b));
}
Pixel Mix(Pixel first, Pixel second, unsigned a, unsigned b)
{
    return {Mix(first.red, second.red, a, b), Mix(first.green, second.green, a, b), Mix(first.blue, second.blue, a, b),
            255};
}

/// Two colours, then 2 bits a pixel that choose among them and what lies between. When the first one is not the greater,
/// blocks that know no other alpha have one colour between them and one that is black and clear.
void DecodeColours(const unsigned char* bytes, Block& block, bool alwaysFour)
{
    const auto first = Little16::Read(bytes);
    const auto second = Little16::Read(bytes + 2);
    std::array<Pixel, 4> colours = {FromPackedColour(first), FromPackedColour(second)};
    if (alwaysFour || first > second) {
        colours[2] = Mix(colours[0], colours[1], 2, 1);
        colours[3] = Mix(colours[0], colours[1], 1, 2);
    } else {
        colours[2] = Mix(colours[0], colours[1], 1, 1);
        colours[3] = {0, 0, 0, 0};
    }
    std::uint64_t choices = Little32::Read(bytes + 4);
    for (Pixel& pixel : block) {
        pixel = colours[choices & 3];
        choices >>= 2;
    }
}

/// 4 bits a pixel.
void DecodePlainAlpha(const unsigned char* bytes, Block& block)
{
    std::uint64_t levels = Little64::Read(bytes);
    for (Pixel& pixel : block) {
        pixel.alpha = static_cast<unsigned char>((levels & 15) * 17);
        levels >>= 4;
    }
}

/// Two levels, then 3 bits a pixel that choose among them and what lies between. When the first one is not the greater,
/// the last two choices are 0 and 255.
void DecodeMixedAlpha(const unsigned char* bytes, Block& block)
{
    std::array<unsigned char, 8> levels = {bytes[0], bytes[1]};
    const unsigned between = bytes[0] > bytes[1] ? 6 : 4;
    for (unsigned i = 1; i <= between; ++i)
        levels[i + 1] = Mix(bytes[0], bytes[1], between + 1 - i, i);
    if (between == 4) {
        levels[6] = 0;
        levels[7] = 255;
    }
    std::uint64_t choices = Little64::Read(bytes) >> 16;
    for (Pixel& pixel : block) {
        pixel.alpha = levels[choices & 7];
        choices >>= 3;
    }
}

int DecodeBlock(const unsigned char* bytes, QRTPixelImageFormat format, Block& block) ///< the bytes it took
{
    switch (format) {
    case QRTPixelsDXT3:
        DecodeColours(bytes + 8, block, true);
        DecodePlainAlpha(bytes, block);
        return 16;
    case QRTPixelsDXT5:
        DecodeColours(bytes + 8, block, true);
        DecodeMixedAlpha(bytes, block);
        return 16;
    default:
        DecodeColours(bytes, block, false);
        return 8;
    }
}

} // namespace

QRTPixelImage* UncompressBlocks(const QRTPixelImage& blocks)
{
    const QRTPixelImageFormat format = blocks.GetFormat();
    const unsigned char* bytes = blocks.GetPixelsToRead();
    if (format < QRTPixelsDXT1 || format > QRTPixelsDXT5 || !bytes)
        return nullptr;
    int width, height;
    blocks.GetSize(width, height);
    const bool hasAlpha = format != QRTPixelsDXT1;
    auto plain = QRTMake<QRTPixelImage>(width, height, hasAlpha ? QRTPixelsRGBA : QRTPixelsRGB);
    unsigned char* const pixels = plain->GetPixelsToModify();
    if (!pixels)
        return nullptr;

    const std::size_t pixelSize = hasAlpha ? 4 : 3;
    Block block;
    for (int top = 0; top < height; top += Side)
        for (int left = 0; left < width; left += Side) {
            bytes += DecodeBlock(bytes, format, block);
            for (int y = 0; y < std::min(Side, height - top); ++y) {
                unsigned char* out = pixels + (std::size_t(top + y) * width + left) * pixelSize;
                for (int x = 0; x < std::min(Side, width - left); ++x, out += pixelSize) {
                    const Pixel& pixel = block[y * Side + x];
                    out[0] = pixel.red;
                    out[1] = pixel.green;
                    out[2] = pixel.blue;
                    if (hasAlpha)
                        out[3] = pixel.alpha;
                }
            }
        }
    return plain.Detach();
}

} // namespace QRTInternal
