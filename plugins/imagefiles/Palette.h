#pragma once

#include "images/PixelRows.h"

#include <array>
#include <span>
#include <vector>

namespace QRTInternal {

/// Up to 256 colours that stand for all those of a picture: its own ones when there are no more, else the means of boxes
/// that hold about as many pixels each (median cut).
class Palette
{
public:
    explicit Palette(std::span<const RGBPixel> pixels);

    const std::vector<RGBPixel>& GetColours() const { return _colours; }
    unsigned char GetIndex(RGBPixel pixel) const;

private:
    static constexpr int Bits = 5; ///< of each channel that tell boxes apart
    static unsigned GetCell(RGBPixel pixel)
    {
        constexpr int Dropped = 8 - Bits;
        return pixel.red >> Dropped << 2 * Bits | pixel.green >> Dropped << Bits | pixel.blue >> Dropped;
    }
    bool TakeOwnColours(std::span<const RGBPixel> pixels);
    void CutIntoBoxes(std::span<const RGBPixel> pixels);

    std::vector<RGBPixel> _colours;
    std::vector<unsigned char> _boxOfCell; // empty: the colours are exact
};

} // namespace QRTInternal
