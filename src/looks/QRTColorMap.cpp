/*
 * Builds and keeps a table of colours in which the foreground is derived from the background. The
 * constructor lays down grey, ramps, single colours and settings in turn, later steps overwriting
 * earlier ones. Later changes go through SetColor, whose integer form scales its channels and
 * calls the float form; that one refreshes the foreground when the background changes.
 */
#include "looks/QRTColorMap.h"
#include "looks/ColorEntries.h"
#include "settings/QRTVisualizationSettings.h"

namespace {

using enum QRTColorEntry::Entry;

struct Entry
{
    int index;
    float red, green, blue;
};

// The colours that do not belong to a ramp; entries that nobody names stay grey.
constexpr Entry SingleColors[] = {
    {0, 0, 0, 0},
    {1, 0.26f, 0.4f, 0.33f},
    {2, 1, 0.46f, 0},
    {3, 1, 1, 1},
    {4, 1, 0, 0},
    {5, 0, 1, 0},
    {6, 0, 0.4f, 1},
    {7, 0.86f, 0.86f, 0},
    {SelectedEdge, 1, 0, 0},
    {UpdateNeeded, 1, 0, 0},
    {Handles, 0, 1, 0},
    {Cyan, 0, 0.9f, 0.9f},
    {Magenta, 0.9f, 0, 0.9f},
    {Yellow, 0.86f, 0.86f, 0},
    {Blue, 0, 0.4f, 1},
    {Green, 0, 1, 0},
    {Red, 1, 0, 0},
    {White, 1, 1, 1},
    {Black, 0, 0, 0},
    {DirectHighlight, 0.8f, 0, 0},
    {SelectedElement, 1, 0.46f, 0},
    {UnderIntensified, 0.26f, 0.4f, 0.33f},
    {Background, 0.2f, 0.2f, 0.4f},
    {255, 0, 0, 0},
};

constexpr float Brightness[] = {0.06f, 0.13f, 0.2f,  0.26f, 0.33f, 0.4f,  0.46f, 0.53f,
                                0.6f,  0.66f, 0.73f, 0.8f,  0.86f, 0.93f, 1};
constexpr int RampLength = std::size(Brightness), OddStep = 4; // the ramps of full colours repeat a step there

/// Where a ramp starts and which channels it runs through; the others keep one value.
constexpr struct Ramp
{
    // Index of the darkest step. The rows start 15 apart, as long as a ramp is, so a longer ramp
    // would run into the next row.
    int first;
    bool red, green, blue;
    // Also tells the kinds of ramp apart: those with 0 here repeat a step, those with 0.5 don't.
    float others;
} Ramps[] = {
    {8, true, true, true, 0},        {23, true, false, false, 0},     {38, false, true, false, 0},
    {53, false, false, true, 0},     {68, true, true, false, 0},      {83, true, false, true, 0},
    {98, false, true, true, 0},      {113, true, false, false, 0.5f}, {128, false, true, false, 0.5f},
    {143, false, false, true, 0.5f},
};

} // namespace

QRTColorMap::QRTColorMap()
{
    _colors.fill({0.5f, 0.5f, 0.5f});
    for (const Ramp& row : Ramps)
        for (int step = 0; step < RampLength; ++step) {
            // In the red ramp from 23 on, entry 27 repeats the 0.26 of entry 26, whereas entry 117
            // of the paler one takes 0.33.
            const float value = step == OddStep && row.others == 0 ? Brightness[OddStep - 1] : Brightness[step];
            _colors[row.first + step] = {row.red ? value : row.others, row.green ? value : row.others,
                                         row.blue ? value : row.others};
        }
    // Has to follow the loop, which would overwrite it: entry 12 ends as 0.33, 0.26, 0.26.
    _colors[8 + OddStep].red = Brightness[OddStep]; // one grey has a touch of red
    for (const Entry& entry : SingleColors)
        _colors[entry.index] = {entry.red, entry.green, entry.blue};

    constexpr struct
    {
        int index;
        void (*read)(unsigned*, unsigned*, unsigned*);
    } Settings[] = {
        {Background, QRTGetBackgroundRGB},
        {SelectedElement, QRTGetSelectedElementRGB},
        {UnderIntensified, QRTGetUnderIntensifiedRGB},
        {Handles, QRTGetHandlesRGB},
        {UpdateNeeded, QRTGetUpdateNeededRGB},
        {SelectedEdge, QRTGetSelectedEdgeRGB},
    };
    // Needs the single colours in place: setting the background copies Black or White into the
    // foreground, which has no row of its own above.
    for (const auto& setting : Settings) {
        unsigned red = 0, green = 0, blue = 0;
        setting.read(&red, &green, &blue);
        // The casts choose the integer overload; with unsigned values the call would be ambiguous
        // between the two.
        SetColor(setting.index, static_cast<int>(red), static_cast<int>(green), static_cast<int>(blue));
    }
}

QRTColorMap::QRTColorMap(const QRTColorMap& other) : _colors(other._colors)
{
    // Replaces a foreground that was set by hand in the other map. Assignment, in contrast, copies
    // it as it is.
    UpdateForeground();
}

QRTColorMap::~QRTColorMap() = default;

void QRTColorMap::SetColor(int index, int red, int green, int blue)
{
    SetColor(index, static_cast<float>(red) / 255, static_cast<float>(green) / 255, static_cast<float>(blue) / 255);
}

void QRTColorMap::SetColor(int index, float red, float green, float blue)
{
    _colors[index] = {red, green, blue};
    if (index == Background)
        UpdateForeground();
}

void QRTColorMap::GetColor(int index, int* red, int* green, int* blue) const
{
    // Fractions are cut off, not rounded: 0.5 gives 127.
    const Color& color = _colors[index];
    *red = static_cast<int>(color.red * 255);
    *green = static_cast<int>(color.green * 255);
    *blue = static_cast<int>(color.blue * 255);
}

void QRTColorMap::GetColor(int index, float* red, float* green, float* blue) const
{
    const Color& color = _colors[index];
    *red = color.red;
    *green = color.green;
    *blue = color.blue;
}

int QRTColorMap::GetForegroundColor(float red, float green, float blue) const
{
    red *= 255;
    green *= 255;
    blue *= 255;
    const float mean = (red + green + blue) / 3;
    const float luma = 0.3f * red + 0.59f * green + 0.11f * blue;
    // Brightness on a scale to 255, a quarter from the plain mean and the rest from the weighted
    // one. Pure green reaches about 134 and gets Black; pure red stays near 79 and gets White.
    return (25 * mean + 75 * luma) / 100 >= 100 ? Black : White;
}

void QRTColorMap::UpdateForeground()
{
    const Color& background = _colors[Background];
    // Copies the colour, not the index, so a later change to the Black or White entry doesn't
    // reach the foreground until the background is set again.
    _colors[Foreground] = _colors[GetForegroundColor(background.red, background.green, background.blue)];
}
