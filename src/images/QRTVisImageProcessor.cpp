/*
 * Fills clear pixels of an RGBA image from their neighbours, a ring one pixel wide in each pass.
 * Dilate lets Fill read the image and write into a copy, so that pixels filled in a pass don't
 * feed others of the same pass. The copy replaces the image only if Fill found a visible colour
 * somewhere; otherwise the work ends there.
 */
#include "images/QRTVisImageProcessor.h"

#include "images/QRTPixelImage.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

namespace {

constexpr std::size_t PixelSize = 4;
constexpr int Alpha = 3;

/// The mean of its opaque neighbours, of which those beside it count twice. False: it has none, or they are as good as black
/// row for row.
bool Fill(const unsigned char* pixel, std::size_t rowSize, unsigned char* filled)
{
    constexpr int Black = 5;
    int sum = 0, colour[3] = {};
    bool isSeen = false;
    for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x) {
            const unsigned char* const neighbour =
                pixel + y * static_cast<std::ptrdiff_t>(rowSize) + x * static_cast<std::ptrdiff_t>(PixelSize);
            const int weight = x == 0 || y == 0 ? 2 : 1;
            // Leaves out the pixel in the middle too, since Dilate calls this for clear pixels
            // only.
            if (neighbour[Alpha] == 0) // as the pixel itself is
                continue;
            sum += weight;
            for (int i = 0; i < 3; ++i)
                colour[i] += weight * neighbour[i];
        }
        isSeen |= colour[0] > Black * sum || colour[1] > Black * sum || colour[2] > 0;
    }
    if (sum == 0)
        return false;
    // With red 200 beside the pixel and red 50 at a corner, this gives (2 * 200 + 50) / 3 = 150.
    for (int i = 0; i < 3; ++i)
        filled[i] = static_cast<unsigned char>(colour[i] / sum);
    filled[Alpha] = 255;
    return isSeen;
}

} // namespace

HRESULT QRTVisImageProcessor::Dilate(QRTPixelImage* image, int iterations)
{
    int width = 0, height = 0;
    if (image)
        image->GetSize(width, height);
    unsigned char* const pixels = image && image->GetFormat() == QRTPixelsRGBA ? image->GetPixelsToModify() : nullptr;
    if (iterations < 1 || !pixels || width < 1 || height < 1)
        return E_INVALIDARG;
    const std::size_t rowSize = PixelSize * static_cast<std::size_t>(width);
    const std::span<unsigned char> all(pixels, rowSize * static_cast<std::size_t>(height));
    for (int i = 0; i < iterations; ++i) {
        std::vector<unsigned char> grown(all.begin(), all.end()); // with the pixels at the border
        bool isFilled = false;
        // Stays off the outermost pixels, since Fill reads all eight neighbours without checking
        // bounds.
        for (int y = 1; y < height - 1; ++y)
            for (int x = 1; x < width - 1; ++x) {
                const std::size_t at = rowSize * static_cast<std::size_t>(y) + PixelSize * static_cast<std::size_t>(x);
                if (pixels[at + Alpha] != 0)
                    grown[at + Alpha] = 255;
                else
                    isFilled |= Fill(pixels + at, rowSize, &grown[at]);
            }
        if (!isFilled)
            return S_FALSE;
        std::ranges::copy(grown, all.begin());
    }
    return S_OK;
}
