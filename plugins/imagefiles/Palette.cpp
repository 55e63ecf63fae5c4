/*
 * Reduces the colours of a picture to at most 256. The constructor first collects the distinct
 * colours in a sorted list; when a 257th turns up it gives that up and cuts the colours into boxes
 * of similar ones, whose means become the palette. GetIndex follows whichever way was taken: a
 * table from cells to boxes, or a binary search that needs the pixel to be one of those given to
 * the constructor.
 */
#include "imagefiles/Palette.h"

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <tuple>

namespace QRTInternal {

namespace {

constexpr std::size_t MostColours = 256;

bool IsBefore(const RGBPixel& a, const RGBPixel& b)
{
    return std::tie(a.red, a.green, a.blue) < std::tie(b.red, b.green, b.blue);
}

/// Pixels of nearly one colour.
struct Cell
{
    std::uint64_t count = 0;
    std::array<std::uint64_t, 3> sums = {};
    unsigned index = 0;

    // Needs a count above 0; CutIntoBoxes removes empty cells before a box sees them.
    std::uint64_t GetMean(int channel) const { return sums[channel] / count; }
};

// A box only views its part of the cells that CutIntoBoxes owns; cutting sorts them in place.
struct Box
{
    std::span<Cell> cells;
    std::uint64_t count = 0;
    int longest = 0; ///< channel with the widest range
    std::uint64_t range = 0;

    explicit Box(std::span<Cell> inside) : cells(inside)
    {
        for (const Cell& cell : cells)
            count += cell.count;
        for (int channel = 0; channel < 3; ++channel) {
            const auto [least, most] =
                std::minmax_element(cells.begin(), cells.end(), [=](const Cell& a, const Cell& b) {
                    return a.GetMean(channel) < b.GetMean(channel);
                });
            const std::uint64_t width = most->GetMean(channel) - least->GetMean(channel);
            if (width > range) {
                range = width;
                longest = channel;
            }
        }
    }

    // 1000 pixels over a range of 20 go before 5000 over a range of 3, 20000 against 15000.
    std::uint64_t GetNeed() const { return cells.size() > 1 ? count * range : 0; } ///< to be cut in two

    Box CutOff() ///< the upper half of the pixels
    {
        std::sort(cells.begin(), cells.end(), [channel = longest](const Cell& a, const Cell& b) {
            return a.GetMean(channel) < b.GetMean(channel);
        });
        std::size_t lower = 0;
        // Counts of 10, 50 and 40 put two cells below, as 10 is short of half of 100 and 60 is
        // not; at least one cell stays for the upper box.
        for (std::uint64_t before = 0; lower + 1 < cells.size() && before < count / 2; ++lower)
            before += cells[lower].count;
        lower = std::max<std::size_t>(lower, 1);
        const std::span<Cell> upper = cells.subspan(lower);
        *this = Box(cells.first(lower));
        return Box(upper);
    }
};

} // namespace

Palette::Palette(std::span<const RGBPixel> pixels)
{
    if (!TakeOwnColours(pixels))
        CutIntoBoxes(pixels);
}

bool Palette::TakeOwnColours(std::span<const RGBPixel> pixels)
{
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        if (i > 0 && pixels[i] == pixels[i - 1])
            continue;
        const auto place = std::lower_bound(_colours.begin(), _colours.end(), pixels[i], IsBefore);
        if (place != _colours.end() && *place == pixels[i])
            continue;
        if (_colours.size() == MostColours)
            return false;
        _colours.insert(place, pixels[i]);
    }
    return true;
}

void Palette::CutIntoBoxes(std::span<const RGBPixel> pixels)
{
    // Five bits of each channel make 32768 cells; red 255, green 128, blue 8 falls into 31 * 1024
    // + 16 * 32 + 1 = 32257.
    std::vector<Cell> cells(std::size_t(1) << 3 * Bits);
    for (const RGBPixel& pixel : pixels) {
        Cell& cell = cells[GetCell(pixel)];
        ++cell.count;
        cell.sums[0] += pixel.red;
        cell.sums[1] += pixel.green;
        cell.sums[2] += pixel.blue;
    }
    _boxOfCell.resize(cells.size());
    // The number has to be kept, since erasing and sorting move the cells.
    for (unsigned i = 0; i < cells.size(); ++i)
        cells[i].index = i;
    std::erase_if(cells, [](const Cell& cell) { return cell.count == 0; });

    std::vector<Box> boxes = {Box(cells)};
    while (boxes.size() < MostColours) {
        const auto next = std::max_element(boxes.begin(), boxes.end(),
                                           [](const Box& a, const Box& b) { return a.GetNeed() < b.GetNeed(); });
        if (next->GetNeed() == 0)
            break;
        const Box upper = next->CutOff();
        // This may move the boxes in memory, so next is not used past here.
        boxes.push_back(upper);
    }

    _colours.clear();
    for (const Box& box : boxes) {
        std::array<std::uint64_t, 3> sums = {};
        for (const Cell& cell : box.cells) {
            _boxOfCell[cell.index] = static_cast<unsigned char>(_colours.size());
            for (int channel = 0; channel < 3; ++channel)
                sums[channel] += cell.sums[channel];
        }
        // Weighted by pixels: the sums are divided by the pixel count of the box and rounded down.
        const auto mean = [&](int channel) { return static_cast<unsigned char>(sums[channel] / box.count); };
        _colours.push_back({mean(0), mean(1), mean(2)});
    }
}

unsigned char Palette::GetIndex(RGBPixel pixel) const
{
    if (!_boxOfCell.empty())
        return _boxOfCell[GetCell(pixel)];
    const auto place = std::lower_bound(_colours.begin(), _colours.end(), pixel, IsBefore);
    return static_cast<unsigned char>(place - _colours.begin());
}

} // namespace QRTInternal
